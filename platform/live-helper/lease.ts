import { createHash } from "node:crypto";
import { once } from "node:events";
import { constants, openSync } from "node:fs";
import { createServer } from "node:net";
import { homedir } from "node:os";
import { Refusal } from "./refusal";

/** Darwin's flag to take a lock while opening. Node has no name for it. */
const O_EXLOCK = 0x20;

let held: Promise<void> | undefined;

/** One helper plays for a home at a time. The kernel frees the lease when its holder dies. */
export function takeLease(): Promise<void> {
  held ??= lock().catch(() => {
    held = undefined;
    throw new Refusal("live_session_busy");
  });
  return held;
}

async function lock() {
  if (process.platform === "darwin") {
    openSync(homedir(), constants.O_RDONLY | constants.O_NONBLOCK | O_EXLOCK);
  } else {
    const name = createHash("sha256").update(homedir()).digest("hex");
    await once(
      createServer((socket) => socket.destroy()).listen(`\0tolmira-live-${name}`),
      "listening",
    );
  }
}
