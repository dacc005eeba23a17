/*
 * Builds the complete description of a video that the render helper works from, and checks the
 * files it depends on. Peaks are read from the library and matched against the audio's stored
 * metadata before they are reduced to bars. Layout, bars and frame totals are all settled here, so
 * the same manifest can later serve as the yardstick for the finished video.
 */
import { lstat, open } from "node:fs/promises";
import fontResources from "../../../resources/audiogram/font-resources.json";
import { audiogramBars } from "../../../shared/audiogram/bars";
import { audiogramLayout } from "../../../shared/audiogram/layout";
import {
  AUDIOGRAM_FRAME_RATE,
  AUDIOGRAM_MANIFEST_VERSION,
  type AudiogramManifest,
  audiogramFrameCount,
} from "../../../shared/audiogram/manifest";
import type { AudiogramExportRequest } from "../../../shared/exports";
import { parseAudiowaveformBinary } from "../../../shared/peaks/audiowaveform";
import { resourcePath } from "../../frame/application-paths";
import { READ_WITHOUT_FOLLOWING } from "../../storage/file-streams";
import { type GeneratedAudioExportSource, trimmedFrameCount } from "../export-source";

export interface AudiogramAudio extends GeneratedAudioExportSource {
  badgeLabel: string;
}

/** The helper gets a trimmed copy and finished bars, so it never reads the library. */
export async function createAudiogramManifest(
  { aspect, title, subtitle, palette }: AudiogramExportRequest,
  audio: AudiogramAudio,
  paths: { sourceWavePath: string; peaksPath: string; outputPath: string },
): Promise<AudiogramManifest> {
  const { sourceSampleRateHz, sourceChannelCount, badgeLabel } = audio;
  const peaks = await readPeaks(paths.peaksPath, audio);
  const layout = audiogramLayout(aspect, title, badgeLabel);
  // The WAV copy holds just the trim, so this one number is both its length and its trim end. If
  // 96,000 of 480,000 frames are kept, the manifest says 0 to 96,000. The bars still use the full
  // source length and the original trim, because the peaks cover the whole take.
  const frameCount = trimmedFrameCount(audio);
  return {
    schemaVersion: AUDIOGRAM_MANIFEST_VERSION,
    sourceWavePath: paths.sourceWavePath,
    outputPath: paths.outputPath,
    brandPath: brandPath(),
    fontPaths: fontPaths(),
    width: layout.width,
    height: layout.height,
    framesPerSecond: AUDIOGRAM_FRAME_RATE,
    totalFrames: audiogramFrameCount(frameCount, sourceSampleRateHz),
    videoBitRate: 8_000_000,
    audioSampleRate: 48_000,
    audioBitRate: 192_000,
    sourceSampleRateHz,
    sourceChannelCount,
    sourceFrameCount: frameCount,
    trimStartFrame: 0,
    trimEndFrame: frameCount,
    title,
    subtitle,
    badgeLabel,
    palette,
    layout,
    bars: audiogramBars(peaks, audio.sourceFrameCount, audio.trim, layout.barCount),
  };
}

export async function assertAudiogramResources() {
  await assertSafeRegularFile(brandPath(), "Audiogram brand resource");
  // The font checks run side by side, and the first failure rejects them all. Labels count from 1.
  await Promise.all(
    fontPaths().map((path, index) =>
      assertSafeRegularFile(path, `Audiogram font resource ${index + 1}`),
    ),
  );
}

export async function assertSafeRegularFile(path: string, label: string) {
  // Unlike stat, lstat looks at a symbolic link itself, so a link fails here even if it leads to a
  // regular file. A missing path rejects with lstat's own error.
  if (!(await lstat(path)).isFile()) throw new Error(`${label} is not a safe regular file`);
}

const brandPath = () => resourcePath("audiogram", "tolmira-mark.png");
const fontPaths = () => fontResources.files.map((name) => resourcePath("audiogram", "fonts", name));

async function readPeaks(path: string, audio: GeneratedAudioExportSource) {
  const file = await open(path, READ_WITHOUT_FOLLOWING);
  try {
    // Asked of the open handle, so the file that is checked is the one that is read.
    if (!(await file.stat()).isFile()) {
      throw new Error("Audiogram waveform peaks are not a regular file");
    }
    // A Buffer may be a view into a larger block of memory. Copying it gives an ArrayBuffer with
    // exactly the file's bytes.
    const peaks = parseAudiowaveformBinary(new Uint8Array(await file.readFile()).buffer);
    // Each peak covers `scale` frames and the last may be partly filled: 100,000 frames at a scale
    // of 256 give 390.6, so 391 peaks are expected.
    if (
      peaks.sample_rate !== audio.sourceSampleRateHz ||
      peaks.channels !== audio.sourceChannelCount ||
      peaks.length !== Math.ceil(audio.sourceFrameCount / peaks.scale)
    ) {
      throw new Error("Audiogram peaks do not match persisted audio metadata");
    }
    return peaks;
  } finally {
    await file.close();
  }
}
