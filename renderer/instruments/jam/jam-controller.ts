import type { ElectronApi } from "../../../shared/bridge";
import { clamp } from "../../../shared/clamp";
import {
  JAM_DEFAULT_SETTINGS,
  type JamPresetOverride,
  type JamSettingsBundle,
  type JamSettingsView,
  jamPresetMaximumSlot,
  type MidiInputMode,
} from "../../../shared/instruments/instrument-settings";
import type {
  LiveControls,
  LiveMode,
  LiveModelId,
  LiveTransport,
} from "../../../shared/instruments/live-controls";
import type { JamLiveSession } from "../../../shared/instruments/live-session";
import { errorText } from "../../api/api-client";
import { shiftedOctave } from "../controls/notes";
import type { ActionScope } from "../session/action-scope";
import { DebouncedEmitter } from "../session/emitters";
import { HeldNotes } from "../session/held-notes";
import type { InstrumentTexts, PageEnvironment } from "../session/instrument";
import { InstrumentSession } from "../session/instrument-session";
import { MIDI_ERROR_OWNER, MidiInput, savedMidiSource } from "../session/midi-input";
import { ModelSwitch } from "../session/model-switch";
import { SendChannel } from "../session/send-channel";
import { MergePatchSendQueue } from "../session/send-queues";
import { liveControlsFromSettings } from "../session/stored-controls";
import { factoryPresetPrompts, presetPromptsWithOverrides } from "./jam-presets";
import { cleanJamPrompt, JamPrompt } from "./jam-prompt";

export type JamControls = Omit<LiveControls, "muted">;
export type JamState = ReturnType<JamController["describe"]>;

export interface JamViewProps {
  state: JamState;
  actions: JamController;
}

const SETTINGS_PATH = "/api/instruments/jam/settings";

const TEXTS: InstrumentTexts = {
  couldNotStart: "Jam couldn’t start.",
  startNotConfirmed: "Jam did not return a live session.",
  otherInstrument: "Another realtime instrument is already active.",
  ended: "The realtime Jam session ended.",
  statusUnavailable: "Jam status is unavailable.",
  couldNotChangeTransport: "Couldn’t change playback.",
  couldNotReset: "Couldn’t reset Jam.",
  midiSessionEnded: "The realtime Jam session ended while restoring MIDI.",
  midiNotConfirmed: "The MIDI input selection was not confirmed.",
  couldNotReconnectMidi: "Couldn’t reconnect the MIDI input.",
  couldNotSwitch: "Couldn’t switch models.",
  couldNotRestart: "Jam could not restart.",
  replacementNotConfirmed: "Jam did not return a live session.",
  restorationNotConfirmed: "Jam did not return the restored live session.",
  modelRestored: "The previous model was restored.",
  sessionRetained: "The previous session is still active.",
};

/** Jam without its view: one prompt, the presets, the controls and the keys. */
export class JamController {
  readonly session: InstrumentSession<JamLiveSession>;
  readonly #bridge: Partial<ElectronApi>;
  readonly #prompt: JamPrompt;
  readonly #notes: HeldNotes<JamLiveSession>;
  readonly #midi: MidiInput<JamLiveSession>;

  #settings: JamSettingsView = JAM_DEFAULT_SETTINGS;
  #overrides: JamPresetOverride[] = [];
  #octaveOffset = 0;
  #isStartingPlayback = false;
  /** Shown while a switch leaves the page without a session. */
  #comingModelId: LiveModelId | null = null;

  readonly #saves = new SendChannel<Partial<JamSettingsView>>({
    timing: DebouncedEmitter,
    intervalMs: 220,
    queue: MergePatchSendQueue,
    send: (patch) => this.session.api.request("PATCH", SETTINGS_PATH, patch),
    onOutcome: (error) => this.session.report(error, "Couldn’t save Jam settings."),
  });
  readonly #controls = new SendChannel<Partial<LiveControls>>({
    timing: DebouncedEmitter,
    intervalMs: 45,
    queue: MergePatchSendQueue,
    send: async (controls) => {
      const live = this.session.target;
      if (live) await this.session.api.update(live.id, { controls });
    },
    onOutcome: (error) => this.session.report(error, "Couldn’t update Jam."),
  });

  constructor(environment: PageEnvironment) {
    this.#bridge = environment.bridge;
    this.session = new InstrumentSession<JamLiveSession>(
      {
        id: "jam",
        texts: TEXTS,
        onFlushRequest: environment.bridge.onJamFlushBeforeClose,
        onCloseAborted: environment.bridge.onJamCloseAborted,
        load: (scope) => this.#load(scope),
        keepModel: (_, selectedModelId) => this.#save({ selectedModelId }),
        startRequest: (modelId) => ({
          instrumentId: "jam",
          modelId,
          prompt: this.#prompt.text ?? this.#prompt.lastValid,
          mode: this.#settings.mode,
          transport: "paused",
          controls: liveControlsFromSettings(this.#settings),
        }),
        adopt: (scope, live) => this.#adopt(scope, live),
        greet: (scope, live) => this.#restoreMidi(scope, live),
        commitDrafts: () => {
          const promptText = this.#textPrompt;
          if (promptText) this.#save({ promptText });
        },
        stopSending: () => {
          this.#notes.stop();
          this.#midi.reset();
          this.#prompt.abandon();
          void this.#controls.cancel();
        },
        flushStores: () => this.#saves.flush(),
        stopSaving: () => void this.#saves.cancel(),
        recover: () => this.#sendStateAgain(),
      },
      environment,
    );
    this.#prompt = new JamPrompt(this.session, {
      read: () => this.#settings.promptText,
      save: (promptText) => this.#save({ promptText }, { soon: true }),
    });
    this.#notes = new HeldNotes(this.session, "Couldn’t update notes.");
    this.#midi = new MidiInput(this.session, () => this.#settings);
    this.session.onPoll(() => this.#followSessionMode());
  }

  describe() {
    const { live } = this.session;
    const { presetIndex, selectedModelId } = this.#settings;
    const presets = this.#presets;
    const draft = this.#prompt.text ?? this.#prompt.draft.trim();
    const { kind = "text", status = "ready", label } = live?.promptTelemetry ?? {};
    return {
      ...this.session.describe(),
      settings: this.#settings,
      modelId: live?.modelId ?? this.#comingModelId ?? selectedModelId,
      promptDraft: this.#prompt.draft,
      promptValidationError: this.#prompt.validationError,
      promptTelemetry: { kind, status, label },
      presetCount: presets.length,
      presetIsDirty: draft !== "" && draft !== presets[presetIndex],
      presetIsOverridden: this.#overrides.some((override) => this.#isOfCurrentSlot(override)),
      activeNotes: this.#notes.active,
      octaveOffset: this.#octaveOffset,
    };
  }

  updateControls(change: Partial<JamControls>) {
    if (!this.session.isOpen || this.session.busyAction === "model") return;
    this.#controls.schedule(change);
    this.#save(change, { soon: true });
  }

  setPromptDraft(text: string) {
    if (this.session.isIdle) this.#prompt.type(text);
  }

  navigatePreset(delta: number) {
    if (!this.session.isIdle) return;
    const { length } = this.#presets;
    this.#applyPreset((this.#settings.presetIndex + delta + length) % length);
  }

  async changeMode(mode: LiveMode) {
    if (mode === this.#settings.mode) return;
    await this.session.run("mode", "Couldn’t change Jam mode.", async (scope) => {
      await scope.wait(this.#prompt.cancelPending());
      await scope.wait(this.#notes.release());
      const [own = ""] = presetPromptsWithOverrides(mode, this.#overrides);
      const [factory = ""] = factoryPresetPrompts(mode);
      const prompt = cleanJamPrompt(own) ?? factory;
      const { live } = this.session;
      if (live) this.session.accept(await scope.api.update(live.id, { mode, prompt }));
      this.#enterMode(mode, prompt);
    });
  }

  async savePreset() {
    if (this.#prompt.draft.trim() === "") return;
    const promptText = this.#prompt.validate();
    if (!promptText) return;
    await this.session.run("preset", "Couldn’t save the preset.", async (scope) => {
      await scope.api.request("PUT", this.#presetPath, { promptText });
      const { mode, presetIndex: slot } = this.#settings;
      this.#overrides = [...this.#otherOverrides, { mode, slot, promptText }];
      this.session.setError(null);
    });
  }

  resetPreset() {
    return this.session.run("preset", "Couldn’t reset the preset.", async (scope) => {
      await scope.api.request("DELETE", this.#presetPath);
      this.#overrides = this.#otherOverrides;
      this.#applyPreset(this.#settings.presetIndex);
      this.session.setError(null);
    });
  }

  readonly setVirtualNote = (source: string, note: number | null) => {
    if (note !== null && !this.session.isIdle) return;
    this.#notes.set(source, note);
    if (note !== null) void this.#playOnFirstNote();
  };

  readonly clearVirtualNotes = (prefix?: string) => {
    this.#notes.release(prefix).catch(() => {});
  };

  readonly shiftOctave = (step: number) => {
    this.#octaveOffset = shiftedOctave(this.#octaveOffset, step);
    this.session.notify();
  };

  async setTransport(transport: LiveTransport) {
    if (transport === this.session.live?.transport) return;
    const prepare = transport === "paused" ? () => this.#notes.release() : undefined;
    await this.session.setTransport(transport, prepare);
  }

  reset() {
    return this.session.reset(() => this.#notes.release());
  }

  async selectAudioPrompt() {
    const { live } = this.session;
    const pick = this.#bridge.selectJamAudioPrompt;
    if (!live || !pick) return;
    await this.session.run("audio-prompt", "Couldn’t load the audio prompt.", async (scope) => {
      await scope.wait(this.#notes.release());
      const selection = await scope.wait(pick(live.id));
      if (!selection) return;
      // The text underneath is what the session returns to.
      await scope.wait(this.#prompt.sendDraft());
      const { selectionToken } = selection;
      this.session.accept(await scope.api.loadAudio(live.id, { selectionToken }));
    });
  }

  async clearAudioPrompt() {
    const { live } = this.session;
    if (!live) return;
    await this.session.run("audio-prompt", "Couldn’t clear the audio prompt.", async (scope) => {
      await scope.wait(this.#notes.release());
      await scope.wait(this.#prompt.cancelPending());
      this.session.accept(await scope.api.clearAudio(live.id));
    });
  }

  setMidiMode(mode: Exclude<MidiInputMode, "midi">) {
    return this.#changeInput(mode, null, "Couldn’t change MIDI input.");
  }

  async setMidiSource(sourceId: string) {
    const isSaved = savedMidiSource(this.#settings) === sourceId;
    if (isSaved && this.session.live?.selectedMidiSourceId === sourceId) return;
    await this.#changeInput("midi", sourceId, "Couldn’t select MIDI input.");
  }

  async switchModel(modelId: LiveModelId) {
    const { session } = this;
    if (modelId === session.live?.modelId) return;
    await session.replace("model", TEXTS.couldNotSwitch, async (scope) => {
      session.setError(null);
      const promptText = this.#prompt.validate();
      if (promptText) this.#save({ promptText });
      await scope.wait(this.#prompt.cancelPending());
      await scope.wait(this.#notes.release());

      const modelSwitch = new ModelSwitch(session, scope);
      const flushes = [this.#controls.flush(), this.#saves.flush()];
      const unsaved = (await scope.wait(Promise.allSettled(flushes))).find((it) => "reason" in it);
      if (unsaved) {
        const fallback = "Some Jam changes could not be saved yet.";
        modelSwitch.warnings.push(errorText(unsaved.reason, fallback));
      }

      const previous = session.live;
      if (!previous) throw new Error("The current Jam session ended before model switching.");
      const outcome = await this.#switchJamModel(modelSwitch, scope, previous, modelId);
      if (outcome === "retained") await this.#stayWithSession(scope);
    });
  }

  manageModels() {
    return this.session.run("models", "Couldn’t open Models.", async () =>
      this.#bridge.showModelsPage?.(),
    );
  }

  get #presets() {
    return presetPromptsWithOverrides(this.#settings.mode, this.#overrides);
  }

  get #presetPath() {
    return `/api/instruments/jam/presets/${this.#settings.mode}/${this.#settings.presetIndex}`;
  }

  get #otherOverrides() {
    return this.#overrides.filter((override) => !this.#isOfCurrentSlot(override));
  }

  #isOfCurrentSlot({ mode, slot }: JamPresetOverride) {
    return mode === this.#settings.mode && slot === this.#settings.presetIndex;
  }

  /** The valid draft, unless reference audio plays in its place. */
  get #textPrompt() {
    return this.session.live?.promptTelemetry.kind === "audio" ? null : this.#prompt.text;
  }

  async #load(scope: ActionScope) {
    const stored = await scope.api.request<JamSettingsBundle>("GET", SETTINGS_PATH);
    this.#settings = { ...JAM_DEFAULT_SETTINGS, ...stored.settings };
    this.#overrides = stored.presetOverrides;
    this.#prompt.show(this.#prompt.lastValid);
    return this.#settings.selectedModelId;
  }

  /** The page shows what is heard. The store keeps its own values. */
  async #adopt(scope: ActionScope, live: JamLiveSession) {
    const { muted: _, ...controls } = liveControlsFromSettings(live.controls);
    this.#settings = {
      ...this.#settings,
      ...controls,
      selectedModelId: live.modelId,
      mode: live.mode,
      promptText: live.prompt,
      presetIndex: clamp(this.#settings.presetIndex, 0, jamPresetMaximumSlot(live.mode)),
    };
    this.#prompt.show(live.prompt);
    await scope.attempt(this.#notes.announce());
    await this.#restoreMidi(scope, live);
  }

  async #restoreMidi(scope: ActionScope, live: JamLiveSession) {
    const restored = await scope.attempt(this.#midi.restore(scope.api, live.id));
    if (!restored.failed) return this.session.take(restored.value);
    const text = errorText(restored.error, "Couldn’t restore the MIDI input.");
    this.session.setError(text, MIDI_ERROR_OWNER);
  }

  #enterMode(mode: LiveMode, promptText: string) {
    this.#prompt.show(promptText);
    this.#save({ mode, promptText, presetIndex: 0 });
  }

  /** A change of mode whose answer was lost, or cut short by a close, has happened all the same. */
  #followSessionMode() {
    const { live } = this.session;
    if (live && live.mode !== this.#settings.mode) this.#enterMode(live.mode, live.prompt);
  }

  #applyPreset(presetIndex: number) {
    this.#prompt.show(this.#presets[presetIndex] ?? "");
    const promptText = this.#prompt.text;
    // With its mode: an adopted session's may not be the stored one, whose list can be shorter.
    this.#save({ mode: this.#settings.mode, presetIndex, ...(promptText && { promptText }) });
    this.#prompt.sendDraft({ persist: false }).catch(() => {});
  }

  async #playOnFirstNote() {
    const live = this.session.target;
    if (!live || live.transport === "playing" || this.#isStartingPlayback) return;
    const isStatusCurrent = this.session.watchStatus();
    this.#isStartingPlayback = true;
    try {
      const answer = await this.session.api.setTransport(live.id, "playing");
      if (isStatusCurrent()) this.session.accept(answer);
    } catch (error) {
      if (isStatusCurrent()) this.session.report(error, "Couldn’t start playback.");
    } finally {
      this.#isStartingPlayback = false;
    }
  }

  #changeInput(midiInputMode: MidiInputMode, sourceId: string | null, fallback: string) {
    return this.session.run("midi", fallback, async (scope) => {
      await scope.wait(this.#notes.release());
      await this.#midi.select(scope, sourceId);
      this.#save({ midiInputMode, selectedMidiSourceId: sourceId });
      await scope.wait(this.#saves.flush());
      this.session.setError(null);
    });
  }

  /** The new model waits for the player. Only the previous one, if it returns, plays on. */
  async #switchJamModel(
    modelSwitch: ModelSwitch<JamLiveSession>,
    scope: ActionScope,
    previous: JamLiveSession,
    modelId: LiveModelId,
  ) {
    this.#comingModelId = modelId;
    try {
      return await modelSwitch.run(previous, modelId, {
        settle: async (started, { playing, restored }) => {
          const midi = this.#midi.restore(scope.api, started.id);
          const live = await modelSwitch.warnOnFailure(
            started,
            midi,
            "MIDI input was not restored.",
          );
          return playing && restored ? modelSwitch.playOrWarn(live) : live;
        },
      });
    } finally {
      this.#comingModelId = null;
    }
  }

  async #stayWithSession(scope: ActionScope) {
    const { live } = this.session;
    if (!live) return;
    this.#prompt.show(live.prompt);
    this.#save({ selectedModelId: live.modelId, promptText: live.prompt });
    const { error } = this.session.describe();
    const save = await scope.attempt(this.#saves.flush());
    if (!save.failed) return;
    const reason = errorText(save.error, "The retained Jam settings could not be saved yet.");
    this.session.setError(`${error} ${reason}`);
  }

  #sendStateAgain() {
    this.#notes.announce().catch(() => {});
    this.#controls.schedule(liveControlsFromSettings(this.#settings));
    this.#controls
      .flush()
      .catch((error) => this.session.report(error, "Couldn’t restore Jam controls."));
    // The prompt's success clears the error, and the reason for staying open should outlast that.
    const prompt = this.#textPrompt
      ? this.#prompt.sendDraft({ persist: false })
      : Promise.resolve();
    prompt.then(() => this.#saves.flush()).catch(() => {});
  }

  #save(patch: Partial<JamSettingsView>, { soon = false } = {}) {
    this.#settings = { ...this.#settings, ...patch };
    if (soon) this.#saves.schedule(patch);
    else this.#saves.sendNow(patch);
    this.session.notify();
  }
}
