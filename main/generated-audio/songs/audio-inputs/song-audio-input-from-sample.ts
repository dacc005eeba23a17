import { closeSync, read } from "node:fs";
import { promisify } from "node:util";
import type { VariationAudio } from "../../../../shared/kinds/generated-audio-views";
import {
  audioInputTooShortMessage,
  SONG_AUDIO_INPUT_MIN_SOURCE_SECONDS,
} from "../../../../shared/kinds/song-audio-inputs";
import { createPcm16WaveHeader } from "../../../../shared/wave-header";
import { openJobAudioFile } from "../../../inference/artifacts/job-audio";
import {
  readPcm16WaveLayoutFromFileDescriptor,
  type WaveLayout,
} from "../../../inference/artifacts/wave-files";
import { ensureLibraryIsReady } from "../../../inference/library-gate";
import { getSampleProject, SAMPLE_KIND } from "../../samples/sample-projects";
import { getVariationAudioJobId } from "../../variation-jobs";
import { SongAudioInputError, wrongAudioInputSize } from "./input-errors";
import { SONG_AUDIO_INPUT_MAX_UPLOAD_BYTES, storeSongAudioInput } from "./song-audio-inputs";

/** Copies the trimmed audio of a sample's variation, so the input outlives the sample. */
export async function importSampleAsSongAudioInput(sampleProjectId: string, variationId: string) {
  const sample = await getSampleProject(sampleProjectId);
  if (!sample) throw notFound("That sample no longer exists.");
  const variation = sample.variations.find(({ id }) => id === variationId.toLowerCase());
  if (!variation) throw notFound("That sample variation no longer exists.");

  const jobId = await getVariationAudioJobId(SAMPLE_KIND, sample.id, variation.id);
  // A drive that is away is told as such, and not as audio that is still to come.
  await ensureLibraryIsReady();
  const file = jobId && (await openJobAudioFile(jobId).catch(() => null));
  if (!file) throw unavailable();
  const wave = await readTrimmedWave(file.fd, variation, sample.title).finally(() =>
    closeSync(file.fd),
  );
  // The store would take a title with a slash for a path.
  return storeSongAudioInput([wave], sample.title.replace(/[/\\]/g, " "));
}

async function readTrimmedWave(fd: number, audio: VariationAudio, title: string) {
  const layout = readPcm16WaveLayoutFromFileDescriptor(fd);
  const { startFrame, endFrame } = audio.trim ?? { startFrame: 0, endFrame: layout.frameCount };
  if (!describes(audio, layout) || endFrame > layout.frameCount) throw unavailable();
  const frameCount = endFrame - startFrame;
  if (frameCount < SONG_AUDIO_INPUT_MIN_SOURCE_SECONDS * layout.sampleRateHz) {
    throw new SongAudioInputError(
      400,
      audioInputTooShortMessage(title),
      "song_audio_input_too_short",
    );
  }

  const header = createPcm16WaveHeader(layout.sampleRateHz, layout.channelCount, frameCount);
  const byteLength = header.byteLength + frameCount * layout.blockAlign;
  if (byteLength > SONG_AUDIO_INPUT_MAX_UPLOAD_BYTES) throw wrongAudioInputSize();
  const wave = new Uint8Array(byteLength);
  wave.set(header);
  let position = layout.dataOffset + startFrame * layout.blockAlign;
  for (let filled = header.byteLength; filled < byteLength; ) {
    const { bytesRead } = await promisify(read)(fd, wave, filled, byteLength - filled, position);
    if (bytesRead === 0) throw unavailable();
    filled += bytesRead;
    position += bytesRead;
  }
  return wave;
}

/** Whether the file is still what was measured. What never was is not compared. */
function describes(audio: VariationAudio, { sampleRateHz, channelCount, frameCount }: WaveLayout) {
  return (
    (audio.sourceSampleRateHz ?? sampleRateHz) === sampleRateHz &&
    (audio.sourceChannelCount ?? channelCount) === channelCount &&
    (audio.sourceFrameCount ?? frameCount) === frameCount
  );
}

function notFound(message: string) {
  return new SongAudioInputError(404, message, "song_audio_input_sample_not_found");
}

function unavailable() {
  return new SongAudioInputError(
    409,
    "That sample's audio is not available yet.",
    "song_audio_input_sample_unavailable",
  );
}
