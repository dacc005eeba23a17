// The audiogram helper: `render <manifest>` makes the video, `inspect <mp4>` describes one.
import { readFile } from "node:fs/promises";
import {
  AUDIOGRAM_MANIFEST_VERSION,
  type AudiogramManifest,
} from "../../shared/audiogram/manifest";
import { ExitError, runHelperProgram, USAGE_STATUS } from "../ffmpeg/helper-program";
import { inspectVideo } from "./inspect";
import { renderVideo } from "./render";

const PROGRESS_INTERVAL_MS = 100;

await runHelperProgram(async ([command, path, ...rest]) => {
  if (path && rest.length === 0) {
    if (command === "inspect") return print(await inspectVideo(path));
    if (command === "render") return render(JSON.parse(await readFile(path, "utf8")));
  }
  throw new ExitError(USAGE_STATUS, "Usage: tolmira-audiogram-export render|inspect <path>");
});

async function render(manifest: AudiogramManifest) {
  const { schemaVersion, totalFrames } = manifest;
  if (schemaVersion !== AUDIOGRAM_MANIFEST_VERSION) {
    throw new Error(`Unsupported manifest version ${schemaVersion}`);
  }
  let reportedAt = -Infinity;
  await renderVideo(manifest, (completedFrames) => {
    if (performance.now() - reportedAt < PROGRESS_INTERVAL_MS) return;
    reportedAt = performance.now();
    print({ type: "progress", phase: "render", completedFrames, totalFrames });
  });
}

function print(value: object) {
  process.stdout.write(`${JSON.stringify(value)}\n`);
}
