import type { PeakStore } from "../../../shared/peaks/peak-store";
import { editorAudioContext } from "./editor-audio-context";

export interface TimelineTrack {
  id: string;
  name: string;
  muted: boolean;
  soloed: boolean;
  /** Linear gain. */
  volume: number;
  /** From -1, left, to 1, right. */
  pan: number;
  clips: TimelineClip[];
}

/** All sample counts are at the clip's own `sampleRate`. */
export interface TimelineClip {
  id: string;
  name: string;
  audioBuffer?: AudioBuffer;
  /** The peaks of the whole source. Without them a view has to compute its own. */
  waveformData?: PeakStore;
  sampleRate: number;
  sourceDurationSamples: number;
  /** Where the clip begins on the timeline. */
  startSample: number;
  /** Where its audible part begins inside the buffer. */
  offsetSamples: number;
  durationSamples: number;
  gain: number;
}

interface ActiveTimelineSource {
  source: AudioBufferSourceNode;
  gain: GainNode;
  panner: StereoPannerNode;
  clipOffsetTime: number;
  clipStartTime: number;
}

function isTrackAudible(track: TimelineTrack, tracks: readonly TimelineTrack[]) {
  return !track.muted && (track.soloed || !tracks.some(({ soloed }) => soloed));
}

export function createTimelineAudioEngine(context = editorAudioContext()) {
  return new TimelineAudioEngine(context);
}

/**
 * Plays tracks of clips. Times are seconds on the timeline, and the position is read off the
 * context's clock, so it stays right however seldom the page gets to run.
 */
export class TimelineAudioEngine {
  readonly #master: GainNode;
  readonly #sources = new Set<ActiveTimelineSource>();
  #tracks: readonly TimelineTrack[] = [];
  #stoppedAt = 0;
  /** While playing: which moment of the timeline met which of the context, and where it ends. */
  #run: { timelineTime: number; contextTime: number; until: number | undefined } | undefined;
  #loop: { start: number; end: number } | undefined;

  constructor(readonly audioContext: AudioContext) {
    this.#master = audioContext.createGain();
    this.#master.connect(audioContext.destination);
  }

  /** Call it from a play request: browsers may hold a context back until the user has acted. */
  async init() {
    await this.audioContext.resume();
    if (this.audioContext.state !== "running") {
      throw new Error("The generated audio editor output could not start.");
    }
  }

  /** This stops playback. */
  setTracks(tracks: readonly TimelineTrack[]) {
    this.#silence();
    this.#tracks = tracks;
  }

  /** `until` is a time, not a length. */
  play(from: number, until?: number) {
    this.#silence();
    const contextTime = this.audioContext.currentTime;
    this.#stoppedAt = from;
    this.#run = { timelineTime: from, contextTime, until };
    for (const track of this.#tracks) {
      if (!isTrackAudible(track, this.#tracks)) continue;
      for (const clip of track.clips) this.#schedule(track, clip, { from, until, contextTime });
    }
  }

  pause() {
    this.#stoppedAt = this.getCurrentTime();
    this.#silence();
  }

  /** Moves only the stopped position; sound that runs goes on until the next `play`. */
  seek(time: number) {
    this.#stoppedAt = Math.max(0, time);
  }

  getCurrentTime() {
    if (!this.#run) return this.#stoppedAt;
    const { timelineTime, contextTime, until = Infinity } = this.#run;
    const time = timelineTime + Math.max(0, this.audioContext.currentTime - contextTime);
    const loop = this.#loop;
    if (loop && time >= loop.start) {
      return loop.start + ((time - loop.start) % (loop.end - loop.start));
    }
    return Math.min(time, until);
  }

  isPlaying() {
    return this.#run !== undefined;
  }

  setMasterVolume(gain: number) {
    this.#master.gain.value = gain;
  }

  setLoop(enabled: boolean, from: number, to: number) {
    const wasLooping = this.#loop !== undefined;
    const time = this.getCurrentTime();
    const start = Math.max(0, Math.min(from, to));
    const end = Math.max(start, from, to);
    const region = Number.isFinite(end) && end > start ? { start, end } : undefined;
    this.#loop = enabled ? region : undefined;
    if (!this.#run) return;

    // Without a region there is no end to take over: the old one stays.
    const until = this.#loop ? undefined : (region?.end ?? this.#run.until);
    if (wasLooping !== (this.#loop !== undefined)) return this.play(time, until);
    this.#run = { timelineTime: time, contextTime: this.audioContext.currentTime, until };
    for (const active of this.#sources) this.#applyLoop(active);
  }

  /** The shared context stays open. */
  dispose() {
    this.setTracks([]);
    this.#master.disconnect();
  }

  #schedule(
    track: TimelineTrack,
    clip: TimelineClip,
    { from, until = Infinity, contextTime }: { from: number; until?: number; contextTime: number },
  ) {
    const clipStartTime = clip.startSample / clip.sampleRate;
    const clipEndTime = clipStartTime + clip.durationSamples / clip.sampleRate;
    const length = Math.min(until, clipEndTime) - Math.max(from, clipStartTime);
    if (!clip.audioBuffer || length <= 0) return;

    const active: ActiveTimelineSource = {
      source: this.audioContext.createBufferSource(),
      gain: this.audioContext.createGain(),
      panner: this.audioContext.createStereoPanner(),
      clipOffsetTime: clip.offsetSamples / clip.sampleRate,
      clipStartTime,
    };
    const { source, gain, panner } = active;
    source.buffer = clip.audioBuffer;
    gain.gain.value = clip.gain * track.volume;
    panner.pan.value = track.pan;
    source.connect(gain).connect(panner).connect(this.#master);
    source.onended = () => this.#drop(active);
    this.#sources.add(active);
    this.#applyLoop(active);

    const when = contextTime + Math.max(0, clipStartTime - from);
    const offset = active.clipOffsetTime + Math.max(0, from - clipStartTime);
    try {
      if (this.#loop) source.start(when, offset);
      else source.start(when, offset, length);
    } catch (error) {
      this.#drop(active);
      throw error;
    }
  }

  #applyLoop({ source, clipOffsetTime, clipStartTime }: ActiveTimelineSource) {
    source.loop = this.#loop !== undefined;
    if (!this.#loop) return;
    source.loopStart = clipOffsetTime + Math.max(0, this.#loop.start - clipStartTime);
    source.loopEnd = clipOffsetTime + Math.max(0, this.#loop.end - clipStartTime);
  }

  #silence() {
    this.#run = undefined;
    for (const active of this.#sources) {
      active.source.stop();
      this.#drop(active);
    }
  }

  #drop(active: ActiveTimelineSource) {
    this.#sources.delete(active);
    active.source.onended = null;
    for (const node of [active.source, active.gain, active.panner]) node.disconnect();
    // The context keeps a stopped node for a while, and with it minutes of decoded audio.
    active.source.buffer = null;
  }
}
