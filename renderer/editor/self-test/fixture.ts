/*
 * Fetches the test audio and its precomputed peaks, checks that both are what the test expects,
 * and turns them into a clip for the editor. `fetchFixture` does the whole path once;
 * `decodeFixture` is its second half and can be run again on the kept bytes to get a fresh buffer
 * and geometry without the network. `editorSpikeClip` then combines a fixture with a trim.
 */
import {
  EDITOR_SPIKE_MAX_PEAK_SAMPLES_PER_PIXEL,
  EDITOR_SPIKE_SOURCE_FRAME_COUNT,
  EDITOR_SPIKE_SOURCE_SAMPLE_RATE,
} from "../../../shared/editor-spike";
import type { VariationTrim } from "../../../shared/kinds/generated-audio-views";
import { parseAudiowaveformBinary } from "../../../shared/peaks/audiowaveform";
import type { PeakStore } from "../../../shared/peaks/peak-store";
import { apiFetch } from "../../api/api-client";
import { decodeEditorAudio } from "../../playback/engine/editor-audio-context";
import { buildClip } from "../trim/clip";
import { createTrimGeometry, type TrimGeometry } from "../trim/trim-model";

export const FIXTURE_NAME = "Authenticated fixture";

export interface Fixture {
  /** The file as it was fetched, from which another variation is decoded. */
  bytes: ArrayBuffer;
  audioBuffer: AudioBuffer;
  waveformData: PeakStore;
  geometry: TrimGeometry;
}

/**
 * Rejects on a bad status, an unexpected content type or peaks that don't fit the audio, so a
 * resolved fixture has passed all of these checks.
 */
export async function fetchFixture(): Promise<Fixture> {
  const [audio, peaks] = await Promise.all([
    apiFetch("/api/editor-spike/audio"),
    apiFetch("/api/editor-spike/peaks"),
  ]);
  if (!audio.ok) throw new Error(`Authenticated audio fetch failed (${audio.status})`);
  if (!peaks.ok) throw new Error(`Authenticated peaks fetch failed (${peaks.status})`);
  // A blob carries the content type of its response, which is checked before any decoding.
  const wave = await audio.blob();
  if (wave.type !== "audio/wav") {
    throw new Error(`Authenticated audio response was ${wave.type || "untyped"}`);
  }
  // A prefix is enough here, so parameters after the type are accepted.
  const peaksType = peaks.headers.get("Content-Type") ?? "";
  if (!peaksType.startsWith("application/octet-stream")) {
    throw new Error(`Authenticated peaks response was ${peaksType || "untyped"}`);
  }

  const [decoded, waveformData] = await Promise.all([
    wave.arrayBuffer().then(decodeFixture),
    peaks.arrayBuffer().then(parseAudiowaveformBinary),
  ]);
  // Peaks of other audio could parse without an error and draw a wrong waveform, hence the
  // comparison with the known source.
  if (!describesFixture(waveformData)) {
    throw new Error("Authenticated peaks do not match the audio fixture");
  }
  return { ...decoded, waveformData };
}

export async function decodeFixture(bytes: ArrayBuffer) {
  // Decodes a copy, because Web Audio detaches the buffer it decodes and `bytes` must stay
  // readable for the next variation.
  const audioBuffer = await decodeEditorAudio(bytes.slice(0));
  const source = {
    sourceSampleRateHz: EDITOR_SPIKE_SOURCE_SAMPLE_RATE,
    sourceFrameCount: EDITOR_SPIKE_SOURCE_FRAME_COUNT,
  };
  return { bytes, audioBuffer, geometry: createTrimGeometry(source, audioBuffer) };
}

/**
 * Trims are kept in source frames, while the clip is cut in frames of the decoded buffer; the
 * geometry converts between them.
 */
export function editorSpikeClip(fixture: Fixture, trim: VariationTrim) {
  return buildClip(
    { id: "editor-spike-clip", name: FIXTURE_NAME, ...fixture },
    fixture.geometry.decodedGeometryFromTrim(trim),
  );
}

/**
 * The last peak may cover fewer frames than the others, so the count is rounded up: 1000 frames at
 * 300 per peak need 4 peaks.
 */
function describesFixture(peaks: PeakStore) {
  return (
    peaks.sample_rate === EDITOR_SPIKE_SOURCE_SAMPLE_RATE &&
    peaks.sourceFrameCount === EDITOR_SPIKE_SOURCE_FRAME_COUNT &&
    peaks.channels === 1 &&
    peaks.bits === 8 &&
    peaks.scale > 0 &&
    peaks.scale <= EDITOR_SPIKE_MAX_PEAK_SAMPLES_PER_PIXEL &&
    peaks.length === Math.ceil(EDITOR_SPIKE_SOURCE_FRAME_COUNT / peaks.scale)
  );
}
