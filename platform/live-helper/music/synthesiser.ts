import type { HelperControls } from "../../../shared/instruments/helper-contract";
import { beatOfStep } from "../../synthesis/grooves";
import { Band, type Player, type Role } from "./band";
import { Glide, Limiter, Reverb } from "./effects";
import type { MusicState } from "./music-state";
import type { Style } from "./style";
import { QUANTUM_FRAMES, QUANTUM_SECONDS, type Strike, Voice } from "./voice";

const MAX_BAND_VOICES = 72;
const MAX_VOICES = 200;
const MAX_HELD_NOTES = 16;
/** A prompt of less weight takes no part. */
const FAINT_WEIGHT = 0.01;
/** Pausing, and changing the state, fade over this many quanta. */
const FADE_QUANTA = 8;
const ROLE_LEVELS = { drums: 0.2, bass: 0.19, chords: 0.17, tune: 0.15, held: 0.24 };

/** What is asked of the synthesiser. It reads all of it anew for every quantum. */
export interface Performance {
  /** A style is known by its identity: the same object goes on playing. */
  blend: Map<Style, number>;
  controls: HelperControls;
  isSolo: boolean;
  isPlaying: boolean;
  /** Ascending. */
  heldNotes: number[];
}

interface Seat extends Player {
  presence: Glide;
  /** The voices in which this prompt sounds the held notes. */
  held: Map<number, { voice: Voice; struckAt: number }>;
}

/** Turns a performance into samples. From a standstill, the same inputs give the same samples. */
export class Synthesiser {
  readonly #left = new Float32Array(QUANTUM_FRAMES);
  readonly #right = new Float32Array(QUANTUM_FRAMES);
  readonly #quantum = new Int16Array(QUANTUM_FRAMES * 2);
  /** How much of the last quantum has been handed out. */
  #taken = this.#quantum.length;
  #stage: Stage;
  /** Waits for the fade to end. */
  #nextState: MusicState | undefined;
  #fade = 0;
  #lastGain = 0;
  readonly #volume = new Glide(0.12);
  /** For the output, while it changes its device. */
  isSuspended = false;

  constructor(
    state: MusicState,
    private readonly performance: Performance,
  ) {
    this.#stage = new Stage(state);
  }

  state(): MusicState {
    return this.#nextState ?? this.#stage.band.state();
  }

  /** Goes on from this state, without the voices and echoes of before. */
  restore(state: MusicState) {
    this.#nextState = state;
  }

  /** Fills a block of interleaved stereo samples, of any length. */
  render(block: Int16Array) {
    for (let filled = 0; filled < block.length; ) {
      if (this.#taken === this.#quantum.length) this.#renderQuantum();
      const count = Math.min(block.length - filled, this.#quantum.length - this.#taken);
      block.set(this.#quantum.subarray(this.#taken, this.#taken + count), filled);
      this.#taken += count;
      filled += count;
    }
  }

  #renderQuantum() {
    this.#taken = 0;
    const { controls, isPlaying, heldNotes } = this.performance;
    const standsStill = this.#fade === 0;
    if (standsStill && this.#nextState) {
      this.#stage = new Stage(this.#nextState);
      this.#nextState = undefined;
    }
    const isWanted = isPlaying && !this.isSuspended && !this.#nextState;
    if (standsStill && !isWanted) return void this.#quantum.fill(0);
    this.#fade = isWanted ? Math.min(FADE_QUANTA, this.#fade + 1) : this.#fade - 1;

    const [left, right] = [this.#left.fill(0), this.#right.fill(0)];
    this.#stage.render(left, right, this.performance, standsStill);

    const isShut = controls.muted || (controls.midiGateEnabled && heldNotes.length === 0);
    const volume = this.#volume.towards(isShut ? 0 : 10 ** (controls.volumeDb / 20), standsStill);
    const before = this.#lastGain;
    this.#lastGain = (volume * 32_767 * this.#fade) / FADE_QUANTA;
    for (let frame = 0; frame < QUANTUM_FRAMES; frame++) {
      const gain = before + ((this.#lastGain - before) * (frame + 1)) / QUANTUM_FRAMES;
      this.#quantum[2 * frame] = Math.round((left[frame] as number) * gain);
      this.#quantum[2 * frame + 1] = Math.round((right[frame] as number) * gain);
    }
  }
}

/** The band with all that sounds or rings. A restored state gets a new one. */
class Stage {
  readonly band: Band<Seat>;
  readonly #seats = new Map<Style, Seat>();
  readonly #reverb = new Reverb();
  readonly #limiter = new Limiter();
  readonly #tempo = new Glide(0.003);
  readonly #space = new Glide(0.01);
  readonly #levels = { band: new Glide(0.05), drums: new Glide(0.08), held: new Glide(0.08) };
  #voices: { voice: Voice; role: Role | "held"; seat: Seat }[] = [];
  #beatsUntilStep = 0;
  #seconds = 0;
  #strikeCount = 0;

  constructor(state: MusicState) {
    this.band = new Band(state, (role, seat, strike) => {
      if (this.#voices.length < MAX_BAND_VOICES + this.#heldVoiceCount())
        this.#strike(role, seat, strike);
    });
  }

  /** With `atOnce`, whatever has changed takes hold without a glide. */
  render(left: Float32Array, right: Float32Array, performance: Performance, atOnce: boolean) {
    const { controls, isSolo } = performance;
    const players = this.#seatPlayers(performance.blend, atOnce);
    const blended = (read: (style: Style) => number) =>
      players.reduce((sum, { style, weight }) => sum + read(style) * weight, 0) /
      players.reduce((sum, { weight }) => sum + weight, 0);
    const beatSeconds =
      60 /
      this.#tempo.towards(
        blended((style) => style.tempoBpm),
        atOnce,
      );
    if (atOnce) this.band.forgetKey();

    const heldNotes = performance.heldNotes.slice(0, MAX_HELD_NOTES);
    if (this.#beatsUntilStep <= 0) {
      const { step } = this.band;
      const swing = blended((style) => style.groove.swing);
      this.#beatsUntilStep += beatOfStep(step + 1, swing) - beatOfStep(step, swing);
      if (controls.autoStrumEnabled && step % 4 === 0) this.#dampHeldNotes(beatSeconds / 2);
      const direction = { ...controls, promptStrength: controls.cfgMusicCoCa };
      this.band.playStep(players, heldNotes, direction, beatSeconds / 4, () =>
        this.#releaseHarmony(),
      );
    }
    this.#beatsUntilStep -= QUANTUM_SECONDS / beatSeconds;
    this.#seconds += QUANTUM_SECONDS;
    this.#soundHeldNotes(heldNotes);

    const band = this.#levels.band.towards(isSolo ? 0 : 1, atOnce);
    const drums = this.#levels.drums.towards(controls.drumless ? 0 : controls.cfgDrums / 4, atOnce);
    // A chord is louder than one note, but not by the number of its notes.
    const held = this.#levels.held.towards(
      controls.cfgNotes / 2.4 / Math.max(1, heldNotes.length) ** 0.3,
      atOnce,
    );
    let hasEnded = false;
    for (const { voice, role, seat } of this.#voices) {
      const presence = seat.presence.value;
      let gain = band;
      if (role === "held") gain = held * presence;
      else if (role === "chords") gain *= Math.sqrt(presence);
      else if (role === "drums") gain *= drums;
      voice.render(left, right, gain * ROLE_LEVELS[role]);
      hasEnded ||= voice.isOver;
    }
    if (hasEnded) this.#voices = this.#voices.filter(({ voice }) => !voice.isOver);

    this.#reverb.process(
      left,
      right,
      this.#space.towards(
        blended((style) => style.space),
        atOnce,
      ),
    );
    this.#limiter.process(left, right);
  }

  /** Answers those who take part. A prompt that has left keeps its seat until it has faded. */
  #seatPlayers(blend: Performance["blend"], atOnce: boolean) {
    const players: Seat[] = [];
    for (const [style, weight] of blend) {
      if (weight < FAINT_WEIGHT) continue;
      const seat = this.#seats.get(style) ?? {
        style,
        weight,
        presence: new Glide(0.04),
        held: new Map(),
      };
      this.#seats.set(style, seat);
      seat.weight = weight;
      players.push(seat);
    }
    for (const seat of this.#seats.values()) {
      const takesPart = players.includes(seat);
      if (seat.presence.towards(takesPart ? seat.weight : 0, atOnce) > 0 || takesPart) continue;
      this.#seats.delete(seat.style);
      for (const sounding of this.#voices) if (sounding.seat === seat) sounding.voice.release();
    }
    return players;
  }

  #soundHeldNotes(notes: number[]) {
    for (const seat of this.#seats.values()) {
      for (const [note, { voice }] of seat.held) {
        if (notes.includes(note)) continue;
        voice.release();
        seat.held.delete(note);
      }
      let strummed = 0;
      for (const note of notes) {
        if (seat.held.has(note) || this.#voices.length >= MAX_VOICES) continue;
        const { lead } = seat.style;
        const voice = this.#strike("held", seat, {
          // Under a finger even a pad speaks at once, and even a bell goes on.
          patch: {
            ...lead,
            attack: Math.min(lead.attack, 0.02),
            sustain: Math.max(lead.sustain, 0.2),
          },
          note,
          velocity: 1,
          seconds: Infinity,
          delaySeconds: 0.003 * strummed++,
          pan: (note - 64) / 128,
        });
        seat.held.set(note, { voice, struckAt: this.#seconds });
      }
    }
  }

  /** What is damped and still held is struck again. */
  #dampHeldNotes(olderThanSeconds: number) {
    for (const { held } of this.#seats.values()) {
      for (const [note, { voice, struckAt }] of held) {
        if (this.#seconds - struckAt < olderThanSeconds) continue;
        voice.release({ quickly: true });
        held.delete(note);
      }
    }
  }

  #releaseHarmony() {
    for (const { voice, role } of this.#voices)
      if (role === "bass" || role === "chords") voice.release();
  }

  #heldVoiceCount() {
    return this.#voices.filter(({ role }) => role === "held").length;
  }

  #strike(role: Role | "held", seat: Seat, strike: Omit<Strike, "brightness">) {
    const brightness = role === "drums" ? Math.sqrt(seat.style.brightness) : seat.style.brightness;
    const voice = new Voice({ ...strike, brightness }, Math.imul(++this.#strikeCount, 0x9e3779b1));
    this.#voices.push({ voice, role, seat });
    return voice;
  }
}
