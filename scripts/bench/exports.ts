/*
 * Times a trimmed WAV export and an archive of twenty tracks against plain copies of the same
 * source, then writes the archive once more to see how much it buffers and how long it blocks the
 * event loop. All of it works in a temporary folder, which also becomes the home and the user data
 * folder and is removed at the end. The tracks share one source file, because the library's lookup
 * of audio paths is replaced by one that returns it.
 */
import { createReadStream, createWriteStream, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { pipeline } from "node:stream/promises";
import { app } from "#desktop";
import { EXPORT_LIBRARY } from "../../main/exports/export-source";
import { writePlaylistArchive } from "../../main/exports/playlist-archive";
import { writeGeneratedAudioWaveExportLocked } from "../../main/exports/wave-export";
import { waveBytes } from "../../main/inference/testing/wave-bytes";
import { syncFile } from "../../main/storage/durable-files";
import { initSettings } from "../../main/storage/settings";
import { MIB } from "../../shared/byte-units";
import { compare, printRatio } from "./support/measure";

const FRAME_COUNT = 380 * 44_100;
const TRACK_COUNT = 20;

const folder = mkdtempSync(join(tmpdir(), "tolmira-bench-"));
// Both folders are moved before `initSettings` runs, so that paths it takes from them lie in the
// temporary folder and not in the user's own.
process.env.HOME = folder;
app.setPath("userData", folder);
await initSettings();

const source = join(folder, "take.wav");
/**
 * The trim leaves out a single frame, 16,757,999 of 16,758,000 remaining. So the export is a true
 * cut, yet nearly as large as the copy it is held against.
 */
const audio = {
  title: "Night Drive",
  generationJobId: "",
  sourceSampleRateHz: 44_100,
  sourceChannelCount: 2,
  sourceFrameCount: FRAME_COUNT,
  trim: { startFrame: 1, endFrame: FRAME_COUNT },
};
const destination = { path: join(folder, "export"), mayReplace: true };
const library = { ...EXPORT_LIBRARY, getJobAudioPath: async () => source };
const wave = () => writeGeneratedAudioWaveExportLocked(source, destination, audio, "trimmed");
const archive = () =>
  writePlaylistArchive(destination, "Trip", Array(TRACK_COUNT).fill(audio), library);

try {
  writeFileSync(source, waveBytes(FRAME_COUNT));
  const one = await compare({ copy: () => plainCopy(1), wave }, 5);
  printRatio("A WAV of 380 s, against a copy with a sync", one.wave, one.copy, 1.5);
  const many = await compare({ copy: () => plainCopy(TRACK_COUNT), archive }, 1);
  printRatio("An archive of twenty, against their copy", many.archive, many.copy, 4);

  // Clears away what the comparisons left, which would otherwise count as buffers of the archive.
  gc?.();
  const turns = monitorEventLoopDelay({ resolution: 1 });
  let bufferBytes = 0;
  // The timer fires between turns of the event loop, so a peak within one long turn can be missed.
  const watch = setInterval(() => {
    bufferBytes = Math.max(bufferBytes, process.memoryUsage().arrayBuffers);
  }, 5);
  turns.enable();
  // A run of its own, so that the sampling does not weigh on the times above.
  await archive();
  clearInterval(watch);
  printRatio("Buffers during the archive", bufferBytes / 1e6, 48, 1, "MB");
  printRatio("The longest turn of the event loop", turns.max / 1e6, 50, 1);
} finally {
  rmSync(folder, { recursive: true });
}

async function plainCopy(times: number) {
  const path = join(folder, "copy");
  // The copy is opened for appending, so a file left from an earlier round would go on growing.
  rmSync(path, { force: true });
  for (let count = 0; count < times; count++) {
    const input = createReadStream(source, { highWaterMark: MIB });
    // Each pass adds the source once more, so twenty passes give one file with as many bytes as
    // twenty sources.
    await pipeline(input, createWriteStream(path, { flags: "a" }));
  }
  // Part of the measured time, so that the copy counts as done when it is on the disk and not just
  // in the system's cache.
  await syncFile(path);
}
