// `npm run update-feed`: builds the next patch version and offers it on loopback, until Ctrl+C.
import { execFileSync } from "node:child_process";
import { join, resolve } from "node:path";
import { version } from "../../package.json";
import { archiveBundle, nextPatchVersion } from "./archive";
import { UpdateFeedServer } from "./feed";

const next = nextPatchVersion(version);
const folder = resolve("dist/update-feed");
const archivePath = join(folder, `Tolmira-${next}-arm64.zip`);

execFileSync(process.execPath, ["scripts/build.mjs"], {
  stdio: "inherit",
  env: { ...process.env, TOLMIRA_DIST: folder, TOLMIRA_VERSION: next },
});
await archiveBundle(join(folder, "Tolmira.app"), archivePath);

const feed = await UpdateFeedServer.start();
await feed.publish(next, archivePath, `A trial release: Tolmira ${version} under a new number.`);
feed.onFeedback = (submission) => console.info("Feedback:", submission);

console.info(`\nTolmira ${next} is on offer. Start the application with:\n`);
for (const [name, value] of Object.entries(feed.settings)) console.info(`export ${name}=${value}`);
