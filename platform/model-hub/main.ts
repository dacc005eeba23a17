import { ModelHub } from "./hub";

// Says its address in its first line, and ends when its input closes: a host that is killed leaves
// no orphan behind.
ModelHub.start().then(
  (hub) => {
    console.log(hub.url);
    process.stdin.on("close", () => process.exit()).resume();
  },
  (error) => {
    console.error(error);
    process.exit(1);
  },
);
