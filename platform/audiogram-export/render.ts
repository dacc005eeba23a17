import { rm, writeFile } from "node:fs/promises";
import { type AudiogramManifest, audiogramDurationSeconds } from "../../shared/audiogram/manifest";
import { startFfmpeg } from "../ffmpeg/ffmpeg";
import { AAC_CODEC, PAD_SHORT_AUDIO } from "../ffmpeg/helper-program";
import { paintAudiogram } from "./painting";

/** Converted and tagged alike: a player that assumes BT.709 would else show other colours. */
const TO_BT709 = "scale=out_color_matrix=bt709:flags=accurate_rnd,format=yuv420p";

export function videoEncoding({ videoBitRate }: Pick<AudiogramManifest, "videoBitRate">) {
  return [
    ...["-c:v", "libx264", "-preset", "veryfast", "-crf", "16", "-pix_fmt", "yuv420p"],
    ...["-maxrate", `${videoBitRate}`, "-bufsize", `${videoBitRate * 2}`],
    ...["-colorspace", "bt709", "-color_primaries", "bt709", "-color_trc", "bt709"],
  ];
}

/**
 * Only the strip with bars and clock changes, so only that is piped for each frame; ffmpeg lays it
 * over the still picture. Whole frames would take seven times as long.
 */
export async function renderVideo(
  manifest: AudiogramManifest,
  onProgress: (completedFrames: number) => void,
) {
  const { width, height, framesPerSecond, totalFrames, outputPath } = manifest;
  const { still, strip, paintStrip } = await paintAudiogram(manifest);
  // Raw pixels, because ffmpeg reads a "%d" in the path of an image file as a pattern.
  const stillPath = `${outputPath}.rgba`;
  await writeFile(stillPath, still, { flag: "wx", mode: 0o600 });
  const rawPixels = ["-f", "rawvideo", "-pix_fmt", "rgba", "-framerate", `${framesPerSecond}`];
  const filters = [
    `[0:v]${TO_BT709},loop=loop=${totalFrames - 1}:size=1,setpts=N/${framesPerSecond}/TB[still]`,
    `[1:v]${TO_BT709}[strip]`,
    `[still][strip]overlay=${strip.x}:${strip.y}[video]`,
    `[2:a]${audioFilters(manifest)}[audio]`,
  ];
  const { process: ffmpeg, finished } = startFfmpeg([
    "-xerror",
    ...[...rawPixels, "-s", `${width}x${height}`, "-i", `file:${stillPath}`],
    ...[...rawPixels, "-s", `${strip.width}x${strip.height}`, "-i", "pipe:0"],
    ...["-f", "wav", "-i", `file:${manifest.sourceWavePath}`],
    ...["-filter_complex", filters.join(";"), "-map", "[video]", "-map", "[audio]"],
    ...["-r", `${framesPerSecond}`, ...videoEncoding(manifest)],
    ...[...AAC_CODEC, "-b:a", `${manifest.audioBitRate}`, "-map_metadata", "-1"],
    ...["-movflags", "+faststart", "-f", "mp4", "-n", `file:${outputPath}`],
  ]);

  const durationSeconds = audiogramDurationSeconds(manifest);
  let written = Promise.resolve<unknown>(null);
  for (let frame = 0; frame < totalFrames; frame++) {
    // One frame is painted while the one before it is on its way, and no more than that.
    const pixels = paintStrip(Math.min(1, frame / framesPerSecond / durationSeconds));
    const failure = await written;
    if (failure) break;
    written = new Promise((done) => ffmpeg.stdin.write(pixels, done));
    onProgress(frame);
  }
  ffmpeg.stdin.end();
  await finished.finally(() => rm(stillPath, { force: true }));
}

function audioFilters(manifest: AudiogramManifest) {
  return [
    `atrim=start_sample=${manifest.trimStartFrame}:end_sample=${manifest.trimEndFrame}`,
    "asetpts=PTS-STARTPTS",
    // Left to itself, ffmpeg makes mono quieter by 3 dB when it spreads it.
    ...(manifest.sourceChannelCount === 1 ? ["pan=stereo|c0=c0|c1=c0"] : []),
    PAD_SHORT_AUDIO,
    `aformat=sample_rates=${manifest.audioSampleRate}:channel_layouts=stereo`,
  ].join(",");
}
