/*
 * Runs the audiogram helper process in its two modes and judges what it says. Rendering streams
 * output that is cut into lines, of which only well-formed progress for this very job reaches the
 * caller. Inspection returns one JSON value, which is then compared with the manifest that the
 * render was given.
 */
import {
  type AudiogramInspection,
  type AudiogramManifest,
  audiogramDurationSeconds,
} from "../../../shared/audiogram/manifest";
import { MIB } from "../../../shared/byte-units";
import type { AudiogramExportProgress } from "../../../shared/exports";
import { isIntegerBetween, isRecord } from "../../../shared/guards";
import { AudioHelperError, runAudioHelper } from "../../frame/audio-helpers";

const HELPER_OUTPUT_LIMIT_BYTES = MIB;
const HELPER_TERMINATION_TIMEOUT_MS = 5000;
const MAX_LINE_BYTES = 4096;

const RUN_OPTIONS = {
  unsafeMessage: "Audiogram export helper is not a safe regular file",
  maxOutputBytes: HELPER_OUTPUT_LIMIT_BYTES,
  graceMs: HELPER_TERMINATION_TIMEOUT_MS,
};

/** Settles only when the helper has ended, also after an abort. */
export async function runRenderHelper(
  manifestPath: string,
  totalFrames: number,
  onProgress: (progress: AudiogramExportProgress) => void,
  cancellation: AbortSignal,
) {
  // Kept apart from the caller's signal, so that an overlong line can stop the helper without
  // marking the export as cancelled.
  const runaway = new AbortController();
  // One character for each byte, so that a line's length is its size.
  let unfinishedLine = "";
  function hear(text: string) {
    if (runaway.signal.aborted) return;
    // Either character ends a line. A "\r\n" pair leaves an empty line between, which the parser
    // ignores.
    const lines = (unfinishedLine + text).split(/[\r\n]/);
    // The unfinished last piece is measured too, so output without line breaks cannot pile up.
    if (lines.some(({ length }) => length > MAX_LINE_BYTES)) return runaway.abort();
    // A chunk may end in mid-line. From "A\nB" the line "A" is handled now and "B" waits for the
    // next chunk.
    unfinishedLine = lines.pop() ?? "";
    for (const line of lines) {
      const completedFrames = parseProgressLine(line, totalFrames);
      if (completedFrames !== null) onProgress({ phase: "render", completedFrames, totalFrames });
    }
  }

  try {
    await runAudioHelper("audiogram-export", ["render", manifestPath], {
      ...RUN_OPTIONS,
      signal: AbortSignal.any([cancellation, runaway.signal]),
      onOutput: (chunk) => hear(chunk.toString("latin1")),
    });
  } catch (cause) {
    if (!(cause instanceof AudioHelperError)) throw cause;
    // With empty stderr the && yields an empty string, so no dangling colon is added.
    throw new Error(`Audiogram helper failed${cause.stderr && `: ${cause.stderr}`}`, { cause });
  }
  // Ends a last line that the helper left without a line break, so its progress still counts.
  hear("\n");
}

export async function runInspectHelper(outputPath: string, signal: AbortSignal): Promise<unknown> {
  try {
    const args = ["inspect", outputPath];
    // Output that is not JSON throws a SyntaxError, which passes through the catch unchanged.
    return JSON.parse(await runAudioHelper("audiogram-export", args, { ...RUN_OPTIONS, signal }));
  } catch (cause) {
    if (!(cause instanceof AudioHelperError)) throw cause;
    throw new Error(`Audiogram inspection failed: ${cause.stderr}`, { cause });
  }
}

export function validateInspection(inspection: unknown, manifest: AudiogramManifest) {
  // Anything but a record becomes an empty object, which then fails the comparison below.
  const found = isRecord(inspection) ? inspection : {};
  const required: Partial<AudiogramInspection> = {
    ok: true,
    videoTrackCount: 1,
    audioTrackCount: 1,
    videoCodec: "h264",
    audioCodec: "aac",
    width: manifest.width,
    height: manifest.height,
    audioSampleRate: manifest.audioSampleRate,
    audioChannelCount: 2,
  };
  // One frame plus a millisecond: at 25 frames per second that is 0.041 seconds.
  const oneFrameSeconds = 1 / manifest.framesPerSecond + 0.001;
  const { audioBitRate } = found;
  const isSound =
    Object.entries(required).every(([field, value]) => found[field] === value) &&
    areWithin(0.001, found.audioStartSeconds, 0) &&
    areWithin(oneFrameSeconds, found.durationSeconds, audiogramDurationSeconds(manifest)) &&
    areWithin(oneFrameSeconds, found.videoDurationSeconds, found.audioDurationSeconds) &&
    Number.isFinite(audioBitRate) &&
    Number(audioBitRate) > 0;
  if (!isSound) throw new Error("Completed audiogram failed media validation");
}

function areWithin(tolerance: number, a: unknown, b: unknown) {
  // A NaN on either side makes the comparison false, so it counts as too far apart.
  return typeof a === "number" && typeof b === "number" && Math.abs(a - b) <= tolerance;
}

/** The frames that are done, or null for a line that says anything else. */
function parseProgressLine(line: string, totalFrames: number) {
  try {
    // A line such as "null" is valid JSON but cannot be destructured; that throws and ends in the
    // same null as broken JSON.
    const { type, phase, completedFrames, totalFrames: total } = JSON.parse(line);
    const isOurs = type === "progress" && phase === "render" && total === totalFrames;
    return isOurs && isIntegerBetween(completedFrames, 0, totalFrames) ? completedFrames : null;
  } catch {
    return null;
  }
}
