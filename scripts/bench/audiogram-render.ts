/*
 * Times the making of a 20-second audiogram against ffmpeg encoding a plain red picture with the
 * same sound, and watches this process's memory meanwhile. One manifest describes the video and
 * also gives the plain encoding its size and settings, so that the two differ in the drawing. The
 * wave file must be written before either runs, as both read it. Paths to fonts and the brand
 * picture are relative, so the working directory has to be the root of the repository.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { waveBytes } from "../../main/inference/testing/wave-bytes";
import { renderVideo, videoEncoding } from "../../platform/audiogram-export/render";
import { runFfmpeg } from "../../platform/ffmpeg/ffmpeg";
import { AAC_CODEC } from "../../platform/ffmpeg/helper-program";
import { audiogramLayout } from "../../shared/audiogram/layout";
import type { AudiogramManifest } from "../../shared/audiogram/manifest";
import { MIB } from "../../shared/byte-units";
import { compare, printRatio } from "./support/measure";

const SECONDS = 20;
const FRAME_COUNT = SECONDS * 44_100;

const folder = mkdtempSync(join(tmpdir(), "tolmira-bench-"));
const fonts = JSON.parse(readFileSync("resources/audiogram/font-resources.json", "utf8"));
const layout = audiogramLayout("square", "Night Drive", "Song");
const manifest: AudiogramManifest = {
  schemaVersion: 3,
  sourceWavePath: join(folder, "take.wav"),
  outputPath: join(folder, "video.partial"),
  brandPath: "resources/audiogram/tolmira-mark.png",
  fontPaths: fonts.files.map((file: string) => `node_modules/${fonts.package}/files/${file}`),
  width: layout.width,
  height: layout.height,
  framesPerSecond: 30,
  totalFrames: SECONDS * 30,
  videoBitRate: 8_000_000,
  audioSampleRate: 48_000,
  audioBitRate: 192_000,
  sourceSampleRateHz: 44_100,
  sourceChannelCount: 2,
  sourceFrameCount: FRAME_COUNT,
  trimStartFrame: 0,
  trimEndFrame: FRAME_COUNT,
  title: "Night Drive",
  subtitle: "Made with Tolmira",
  badgeLabel: "Song",
  palette: { start: "#cb30e0", end: "#ff2d55" },
  layout,
  bars: Array.from({ length: layout.barCount }, (_, bar) => Math.abs(Math.sin(bar))),
};
writeFileSync(manifest.sourceWavePath, waveBytes(FRAME_COUNT));

/** The most that the process held during each half of the first render. */
const peakBytes = { early: 0, late: 0 };
/**
 * Memory that one render took may stay with the process, so a later render would raise the early
 * figure and hide a growth. That is why the peaks are of the first alone.
 */
let isFirstRender = true;
try {
  const { plain, audiogram } = await compare({ plain: plainColour, audiogram: render }, 1);
  printRatio("20 s of audiogram, against a plain colour", audiogram, plain, 2);
  const { early, late } = peakBytes;
  // If frames piled up instead of being passed on, the later half would hold clearly more than the
  // earlier one.
  printRatio("Memory in the second half, against the first", late / MIB, early / MIB, 1.2, "MiB");
} finally {
  rmSync(folder, { recursive: true });
}

function plainColour() {
  return runFfmpeg([
    ...["-f", "lavfi", "-i", `color=red:s=${layout.width}x${layout.height}:r=30:d=${SECONDS}`],
    ...["-i", manifest.sourceWavePath, ...videoEncoding(manifest)],
    ...[...AAC_CODEC, "-b:a", "192k", "-ar", "48000", "-y", join(folder, "plain.mp4")],
  ]);
}

async function render() {
  rmSync(manifest.outputPath, { force: true });
  await renderVideo(manifest, (frame) => {
    // Of the 600 frames, 299 still counts as early and 300 as late.
    const half = frame < manifest.totalFrames / 2 ? "early" : "late";
    if (isFirstRender) peakBytes[half] = Math.max(peakBytes[half], process.memoryUsage.rss());
  });
  isFirstRender = false;
}
