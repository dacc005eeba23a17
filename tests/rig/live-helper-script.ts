import { join } from "node:path";
import { type LiveHelperScript, writeScript } from "../../platform/live-helper/script";

/** Where the helper of this home plays to, in place of somebody's speakers. */
export function liveCapturePath({ home }: { home: string }) {
  return join(home, "live-capture.raw");
}

/** Tells the stand-in live helper how to misbehave from now on. An empty script heals it. */
export function scriptLiveHelper({ home }: { home: string }, script: LiveHelperScript = {}) {
  writeScript({ capture: liveCapturePath({ home }), midiSources: [], ...script }, home);
}
