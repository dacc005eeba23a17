/*
 * Holds the state of one playing instrument and carries out the requests that change it. The
 * constructor checks the request, fills a shared performance object, and then starts synthesiser,
 * output and MIDI on it. Later requests come in through `perform`, which writes into that same
 * object, so a change needs no new synthesiser. Jam keeps a single prompt of its own, while the
 * other instruments go through the roster; both end in a new blend of styles. Musical state is
 * apart from this: it moves between synthesiser, bank files and the checkpoint.
 */
import { INSTRUMENT_IDS, type InstrumentId } from "../../shared/instruments";
import {
  LIVE_MODEL_IDS,
  LIVE_MODES,
  LIVE_TRANSPORTS,
  VOREL_MIX_MODES,
  type VorelMixMode,
} from "../../shared/instruments/live-controls";
import { loadBank, saveBank } from "./bank";
import { listenTo } from "./listening";
import { MidiInputs } from "./midi";
import { factoryState, type MusicState, stateOfSound } from "./music/music-state";
import { type Performance, Synthesiser } from "./music/synthesiser";
import { SAMPLE_RATE_HZ } from "./music/wavetables";
import { Output } from "./output";
import { Refusal } from "./refusal";
import {
  check,
  parseBankPath,
  parseControls,
  parseFile,
  parseNotes,
  type Request,
} from "./requests";
import { Roster, type Source, sourceOfFile, sourceOfWords } from "./roster";

/** The one session of this process. It plays from its construction until the process ends. */
export class Session {
  readonly id: string;
  readonly #instrumentId: InstrumentId;
  readonly #modelId: string;
  /**
   * The synthesiser is given this very object once, so changes must be made to its fields; a copy
   * would not reach it.
   */
  readonly #performance: Performance;
  readonly #synthesiser: Synthesiser;
  readonly #output: Output;
  readonly #midi: MidiInputs;
  readonly #roster = new Roster();
  /** Jam's one prompt. A file plays in place of the words until it is cleared. */
  #jam: { words?: Source; file?: Source; revision: number } = { revision: -1 };
  #mixMode: VorelMixMode = "list";
  /**
   * Starts at -1, so a first snapshot numbered 0 is accepted.
   */
  #pageNotes = { sequence: -1, notes: [] as number[] };
  /** What a reset returns to. */
  #checkpoint = factoryState();

  constructor(request: Request) {
    this.id = check.nonEmptyString("sessionId", request.sessionId);
    this.#instrumentId = check.memberOf("instrumentId", request.instrumentId, INSTRUMENT_IDS);
    this.#modelId = check.memberOf("modelId", request.modelId, LIVE_MODEL_IDS);
    const controls = parseControls(request.controls);
    this.#performance = {
      controls,
      blend: new Map(),
      isSolo: false,
      isPlaying: false,
      heldNotes: [],
    };
    // `#update` skips a prompt that is undefined, so Jam's is demanded here. The others need their
    // roster filled before anything plays.
    if (this.#instrumentId === "jam") check.nonEmptyString("prompt", request.prompt);
    else this.#changeRoster((roster) => roster.replace(request));
    this.#update(request);
    this.#setTransport(request);

    // Must come before the output is made, since it blocks the process while it renders.
    rehearse(this.#performance);
    this.#synthesiser = new Synthesiser(this.#checkpoint, this.#performance);
    // Asked through a function because an update replaces the whole controls object; a number read
    // here would go stale.
    this.#output = new Output(this.#synthesiser, () => this.#performance.controls.bufferFrames);
    this.#midi = new MidiInputs(() => this.#holdNotes());
  }

  status() {
    this.#output.followScript();
    this.#midi.followScript();
    const { controls, isSolo, isPlaying, heldNotes } = this.#performance;
    const mode = isSolo ? "solo" : "jam";
    // Functions, so that only the report of the instrument in use is built.
    const ownFields = {
      jam: () => ({ mode, prompt: this.#jamPrompt() }),
      collider: () => this.#roster.report(),
      vorel: () => ({
        mode,
        mixMode: this.#mixMode,
        midiGateEnabled: controls.midiGateEnabled,
        ...this.#roster.report(),
      }),
    };
    return {
      instrumentId: this.#instrumentId,
      transport: isPlaying ? "playing" : "paused",
      activeNotes: heldNotes,
      midiSources: this.#midi.sources(),
      selectedMidiSourceId: this.#midi.selectedId,
      ...this.#output.report(),
      ...ownFields[this.#instrumentId](),
    };
  }

  /** Answers what the result holds beside the session's id and status. */
  async perform(request: Request): Promise<unknown> {
    const isJam = this.#instrumentId === "jam";
    switch (request.op) {
      case "update":
        return this.#update(request);
      case "set_transport":
        return this.#setTransport(request);
      case "set_notes":
        return this.#setNotes(request);
      case "set_midi_source":
        this.#midi.followScript();
        return this.#midi.select(check.optionalString("midiSourceId", request.midiSourceId));
      case "set_prompts":
        return this.#changeRoster((roster) => roster.replace(request));
      case "set_blend_weights":
        return this.#changeRoster((roster) => roster.reweigh(request));
      case "set_audio_prompt": {
        // Listening takes time, and other requests may be carried out meanwhile. The roster
        // compares revisions only after it, so a file overtaken by a newer change is refused.
        const file = await sourceOfFile(parseFile(request));
        if (!isJam) return this.#changeRoster((roster) => roster.replace(request, file));
        this.#changeJam({ file });
        return { prompt: this.#jamPrompt() };
      }
      case "clear_audio_prompt":
        return isJam
          ? this.#changeJam({})
          : this.#changeRoster((roster) => roster.removeAudio(request));
      case "reset":
        return this.#restore(this.#checkpoint);
      case "save_bank":
      case "load_bank":
      case "factory_reset":
      case "prefill":
        return this.#moveState(request);
      default:
        throw new Refusal("invalid_request", "Unknown operation");
    }
  }

  /**
   * The other instruments are refused before any file is read. All operations but saving end in
   * `#restore`, so what was loaded is also what the next reset returns to.
   */
  async #moveState(request: Request) {
    if (this.#instrumentId !== "vorel") throw new Refusal("unsupported_instrument_operation");
    if (request.op === "factory_reset") return this.#restore(factoryState());
    if (request.op === "prefill")
      return this.#restore(stateOfSound(await listenTo(parseFile(request), "prefill")));

    const path = parseBankPath(request);
    if (request.op === "load_bank")
      return this.#restore(await loadBank(parseFile(request), this.#modelId));
    const state = this.#synthesiser.state();
    await saveBank(path, this.#modelId, state);
    // Reached only when the bank is saved; after a failed save, a reset still returns to the
    // earlier state.
    this.#checkpoint = state;
  }

  /**
   * Sets the checkpoint too. For a reset that changes nothing, as it passes the checkpoint itself.
   */
  #restore(state: MusicState) {
    this.#checkpoint = state;
    this.#synthesiser.restore(state);
  }

  /**
   * A field that is undefined leaves its setting alone.
   */
  #update({ prompt, controls, mode, mixMode }: Request) {
    const performance = this.#performance;
    if (prompt !== undefined) {
      if (this.#instrumentId !== "jam") throw new Refusal("unsupported_instrument_operation");
      const text = check.nonEmptyString("prompt", prompt);
      const { words } = this.#jam;
      // The same words keep their style and are not worked out again. The revision rises even so,
      // and a file in use gives way to the words.
      this.#changeJam({ words: words?.text === text ? words : sourceOfWords(text) });
    }
    if (controls !== undefined) performance.controls = parseControls(controls);
    if (mode !== undefined)
      performance.isSolo = check.memberOf("mode", mode, LIVE_MODES) === "solo";
    if (mixMode !== undefined) this.#mixMode = check.memberOf("mixMode", mixMode, VOREL_MIX_MODES);
  }

  #setTransport({ transport }: Request) {
    this.#performance.isPlaying =
      check.memberOf("transport", transport, LIVE_TRANSPORTS) === "playing";
  }

  #setNotes(request: Request) {
    const snapshot = parseNotes(request);
    // Numbers must rise: after 7, both 7 and 6 are refused, so a late snapshot cannot bring back
    // released notes.
    if (snapshot.sequence <= this.#pageNotes.sequence) throw new Refusal("stale_note_sequence");
    this.#pageNotes = snapshot;
    this.#holdNotes();
  }

  #holdNotes() {
    // A note held on the page and on a MIDI device counts once, and sounds until both let go: 64
    // and 60 with 60 and 67 give 60, 64, 67.
    const notes = new Set([...this.#pageNotes.notes, ...this.#midi.notes]);
    // Without the comparison, numbers would sort as text, with 100 before 60.
    this.#performance.heldNotes = [...notes].sort((a, b) => a - b);
  }

  /**
   * Words left out are kept, but a file left out is removed.
   */
  #changeJam({ words = this.#jam.words, file }: { words?: Source; file?: Source }) {
    this.#jam = { words, file, revision: this.#jam.revision + 1 };
    const source = file ?? words;
    if (source) this.#performance.blend = new Map([[source.style, 1]]);
  }

  #jamPrompt() {
    const { file, revision } = this.#jam;
    return { kind: file?.kind ?? "text", status: "ready", revision, label: file?.label };
  }

  #changeRoster(change: (roster: Roster) => void) {
    if (this.#instrumentId === "jam") throw new Refusal("unsupported_instrument_operation");
    // A refusal is thrown here, before the blend is touched, so the old mix plays on.
    change(this.#roster);
    this.#performance.blend = this.#roster.blend();
    return this.#roster.report();
  }
}

/** Code that has never run is slower than the music, so one second of it is played to nobody. */
function rehearse(performance: Performance) {
  // A copy with a state of its own, so neither the real transport nor the checkpoint is affected.
  const synthesiser = new Synthesiser(factoryState(), { ...performance, isPlaying: true });
  // Two samples, left and right, for each frame of the second.
  synthesiser.render(new Int16Array(2 * SAMPLE_RATE_HZ));
}
