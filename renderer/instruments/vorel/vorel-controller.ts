/*
 * Holds the mix, the settings, the banks and the octave, and turns the player's actions into
 * requests. An edit changes the local state first and then goes through the channels to the store
 * and, if there is one, to the running session. Other actions run through the session object,
 * which locks the page meanwhile and takes in the host's answers. The session object in turn calls
 * back here to load, start, adopt, flush and recover. Views read the description after a
 * notification, while the mixer's painter reads the surface itself.
 */
import type { ElectronApi } from "../../../shared/bridge";
import {
  type MidiInputMode,
  type PromptSurface,
  VOREL_DEFAULT_SETTINGS,
  type VorelPromptNode,
  type VorelSettingsView,
} from "../../../shared/instruments/instrument-settings";
import type { LiveModelId, VorelMixMode } from "../../../shared/instruments/live-controls";
import { normalizeRealtimePromptText } from "../../../shared/instruments/live-prompts";
import type { LiveSession, VorelLiveSession } from "../../../shared/instruments/live-session";
import {
  BANK_SLOTS,
  type VorelBankActionResult,
  type VorelBankList,
  type VorelBankSlot,
  type VorelBankView,
  type VorelResetResult,
} from "../../../shared/instruments/vorel-banks";
import { shiftedOctave } from "../controls/notes";
import {
  canAddNode,
  describeNode,
  EMPTY_SURFACE,
  rosterMatchesSession,
  surfaceFromStored,
  type TextDraft,
  withNodeChanged,
  withoutLostAudio,
  withoutNode,
} from "../mix/mix-surface";
import type { ActionScope } from "../session/action-scope";
import { HeldNotes } from "../session/held-notes";
import type { InstrumentTexts, PageEnvironment } from "../session/instrument";
import { type ActionStep, InstrumentSession } from "../session/instrument-session";
import { MidiInput } from "../session/midi-input";
import { ModelSwitch } from "../session/model-switch";
import { COULD_NOT_UPDATE, liveSettingsOf, VOREL_PATH, VorelChannels } from "./vorel-channels";
import {
  hasProcessingAudioPrompt,
  suggestedText,
  type VorelSurface,
  withNewPrompt,
  withWeightsByDistance,
} from "./vorel-nodes";

export type VorelState = ReturnType<VorelController["describe"]>;

export interface VorelViewAdapter {
  state: VorelState;
  actions: VorelController;
}

/**
 * Marks the error of a blocked roster edit, so that a later poll can clear this one and no other.
 */
const PROCESSING_BLOCK = "processing-block";
/**
 * A patch of nothing but these goes to the store and not to the session.
 */
const ONLY_STORED_SETTINGS = ["selectedModelId", "midiInputMode", "selectedMidiSourceId"];
/** For the weights of a surface that hasn't been shown, and so not been measured. */
const NOMINAL_SURFACE_SIZE = { width: 640, height: 420 };

const TEXTS: InstrumentTexts = {
  couldNotStart: "Vorel could not start.",
  startNotConfirmed: "Vorel could not start.",
  otherInstrument: "Another realtime instrument currently owns the audio engine.",
  ended: "The realtime Vorel session ended unexpectedly. Try again to restart it.",
  statusUnavailable: "Vorel status is unavailable.",
  couldNotChangeTransport: "Vorel transport failed.",
  couldNotReset: "Vorel reset failed.",
  midiSessionEnded: "Vorel did not confirm the restored MIDI input.",
  midiNotConfirmed: "Vorel did not confirm the restored MIDI input.",
  couldNotReconnectMidi: "Vorel could not reconnect the saved MIDI input.",
  couldNotSwitch: "Vorel could not switch models.",
  couldNotRestart: "Vorel could not restart.",
  stopNotConfirmed: "Vorel did not confirm the previous session stopped.",
  discardNotConfirmed: "Vorel did not confirm replacement shutdown.",
  replacementNotConfirmed: "Vorel did not return the replacement live session.",
  restorationNotConfirmed: "Vorel did not return the restored live session.",
};

/** Vorel without its view: the mix, the settings, the banks and the keys. */
export class VorelController {
  readonly session: InstrumentSession<VorelLiveSession>;
  /**
   * Partial, so a call through it has to allow for a method that isn't there.
   */
  readonly #bridge: Partial<ElectronApi>;
  readonly #channels: VorelChannels;
  readonly #notes: HeldNotes<VorelLiveSession>;
  readonly #midi: MidiInput<VorelLiveSession>;

  #settings: VorelSettingsView = VOREL_DEFAULT_SETTINGS;
  /**
   * Replaced as a whole and not changed in place: the painter and #dropLostAudio tell a change by
   * identity.
   */
  #surface: VorelSurface = EMPTY_SURFACE;
  #banks = BANK_SLOTS.map(emptyBank);
  /**
   * Text still being typed. It isn't part of the surface until #commitDraft puts it there.
   */
  #draft: TextDraft | null = null;
  #octaveOffset = 0;
  /**
   * Only goes up, so a prompt added after a removal gets the next number, not a used one.
   */
  #textsAdded = 0;

  constructor(environment: PageEnvironment) {
    this.#bridge = environment.bridge;
    // Comes first because the channels, the notes and the MIDI input are built on it. The
    // callbacks use those three fields, so they can run only after the constructor has set them.
    this.session = new InstrumentSession<VorelLiveSession>(
      {
        id: "vorel",
        texts: TEXTS,
        waitsForEngine: true,
        onFlushRequest: environment.bridge.onVorelFlushBeforeClose,
        onCloseAborted: environment.bridge.onVorelCloseAborted,
        load: (scope) => this.#load(scope),
        keepModel: (scope, modelId) => this.#keepModel(scope, modelId),
        startRequest: (modelId) => this.#startRequest(modelId),
        adopt: async (scope, { modelId }) => {
          // A running session may have another model than the stored one. Its model is stored, and
          // the banks read again, so that the page shows what really runs.
          if (modelId !== this.#settings.selectedModelId) await this.#keepModel(scope, modelId);
          // A failure to announce the notes doesn't undo the adoption.
          await scope.attempt(this.#notes.announce());
        },
        commitDrafts: () => this.#commitDraft(),
        // Only ends the live side. The stores are stopped separately, so edits can still be saved
        // after live sending has ended.
        stopSending: () => {
          this.#notes.stop();
          this.#midi.reset();
          void this.#channels.cancelLive();
        },
        flushStores: () => this.#channels.flushStores(),
        stopSaving: () => {
          void this.#channels.settingsStore.cancel();
          void this.#channels.layoutStore.cancel();
        },
        recover: () => this.#recover(),
      },
      environment,
    );
    this.#channels = new VorelChannels(this.session);
    this.#notes = new HeldNotes(this.session, COULD_NOT_UPDATE, this.#channels.runLiveMutation);
    this.#midi = new MidiInput(this.session, () => this.#settings);
    this.session.onPoll(() => {
      const { live } = this.session;
      // A failed session ends the phase. Otherwise the message about processing audio goes once no
      // prompt is being processed.
      if (live?.status === "failed") this.session.fail(null, TEXTS.ended);
      else if (!hasProcessingAudioPrompt(live)) this.session.clearErrorOf(PROCESSING_BLOCK);
    });
  }

  /** With weights and positions, which only the mixer follows. */
  get surface() {
    return this.#surface;
  }

  /**
   * Built anew at each call. The page keeps its former description if the new one is deeply equal,
   * so a value that changes with each poll or drag would make it render each time.
   */
  describe() {
    const session = this.session.describe();
    const { live } = this.session;
    // Locks the page outside the ready phase and during an action. The roster is locked for
    // longer, while audio is processed, and whatever needs a session also while there is none.
    const locked = session.phase !== "ready" || session.busyAction !== null;
    return {
      ...session,
      locked,
      rosterLocked: locked || hasProcessingAudioPrompt(live),
      /** For what acts on the running session. */
      sessionLocked: locked || !live,
      settings: this.#settings,
      modelId: live?.modelId ?? this.#settings.selectedModelId,
      nodes: this.#surface.nodes.map(describeNode),
      audioStatuses: Object.fromEntries(
        live?.prompts.filter(({ kind }) => kind === "audio").map((it) => [it.id, it.status]) ?? [],
      ),
      banks: this.#banks,
      activeNotes: this.#notes.active,
      octaveOffset: this.#octaveOffset,
    };
  }

  updateSettings(patch: Partial<VorelSettingsView>) {
    // Once the session has closed, edits are ignored and nothing new is scheduled.
    if (!this.session.isOpen) return;
    this.#settings = { ...this.#settings, ...patch };
    this.#channels.settingsStore.schedule(this.#settings);
    // One heard name is enough: a patch of volumeDb goes live, a patch of midiInputMode alone
    // doesn't. Without a session the change waits in #settings for the next start request.
    const isHeard = Object.keys(patch).some((name) => !ONLY_STORED_SETTINGS.includes(name));
    if (isHeard && this.session.live) this.#channels.liveSettings.schedule(this.#settings);
    this.session.notify();
  }

  /** "semantic" is an edit that may change the roster. */
  updateSurface(surface: VorelSurface, kind: "semantic" | "weights") {
    const { session } = this;
    // A change of weights passes while audio is processed, since it leaves the roster as it is.
    if (!session.isOpen || (kind === "semantic" && this.#isBlockedByProcessing())) return;
    this.#show(surface);
    // #show has already set the surface, which a start request reads. Without a session, only a
    // roster edit that leaves a prompt starts one; a change of weights is just kept.
    if (session.live) this.#channels.liveSurface.schedule(surface);
    else if (kind === "semantic" && surface.nodes.length > 0) void this.#startWithFirstPrompt();
  }

  changeMixMode(mixMode: VorelMixMode) {
    if (mixMode === this.#settings.mixMode) return;
    if (mixMode === "surface" && this.#surface.nodes.length > 0) {
      // Positions are fractions of the plane, so distances need a size: 0.5 across is 320 of the
      // nominal 640. The weights change before the mode, and leaving surface mode keeps them.
      this.updateSurface(withWeightsByDistance(this.#surface, NOMINAL_SURFACE_SIZE), "weights");
    }
    this.updateSettings({ mixMode });
  }

  addTextPrompt() {
    if (!canAddNode(this.#surface.nodes)) return;
    // The first prompt asks for suggestion 0, the second for 1.
    const text = suggestedText(this.#textsAdded++);
    this.updateSurface(withNewPrompt(this.#surface, { kind: "text", text }), "semantic");
  }

  setActiveTextDraft(draft: TextDraft | null) {
    // Notifies nobody, because the draft isn't part of the description.
    this.#draft = draft;
  }

  addAudioPrompt() {
    return this.#changeAudio("audio prompt", async (scope, live) => {
      if (!canAddNode(this.#surface.nodes)) return;
      // The same id goes to the file dialog, the request and the new node, which ties the three
      // together.
      const promptId = crypto.randomUUID();
      const selection = await scope.wait(this.#bridge.selectVorelAudioPrompt?.(live.id, promptId));
      // Without a choice the action ends quietly and the mix stays as it was.
      if (!selection) return;
      const { displayName: label, selectionToken } = selection;
      const loaded = withoutLostAudio(this.#surface, live);
      const target = withNewPrompt(loaded, { kind: "audio", label }, promptId);
      const audio = { promptId, selectionToken };
      // The node is shown only after the host has answered, so a refused file leaves none behind.
      // #show is enough then, as the session already has the new roster.
      this.session.accept(await this.#channels.mix.changeAudio(scope, live, target, audio));
      this.#show(target);
    });
  }

  removeAudioPrompt(promptId: string) {
    return this.#changeAudio("remove audio prompt", async (scope, live) => {
      // If prompts remain and the session doesn't list this one, no request is needed and only the
      // node goes.
      const rest = withoutLostAudio(withoutNode(this.#surface, promptId), live);
      // A session needs a prompt, so it ends with its last one.
      if (rest.nodes.length === 0) await this.#stopSession(scope, live);
      else if (live.prompts.some(({ id }) => id === promptId)) {
        this.session.accept(await this.#channels.mix.changeAudio(scope, live, rest, { promptId }));
      }
      // Reached only if the host went along. After a refusal the prompt stays visible.
      this.#show(rest);
    });
  }

  toggleTransport() {
    const transport = this.session.live?.transport === "playing" ? "paused" : "playing";
    return this.session.setTransport(transport, () => {
      this.session.setError(null);
      // Edits still waiting for their delay are sent before the transport changes. If one is
      // refused, the transport stays as it is, so nothing plays with other settings than those
      // shown.
      return this.#channels.flushLive();
    });
  }

  resetEngine() {
    return this.session.reset(() => {
      this.session.setError(null);
      return this.#notes.release();
    });
  }

  saveBank(slot: VorelBankSlot) {
    return this.#runOnSession(`save bank ${slot + 1}`, async (scope, live) => {
      const { bank } = await post<VorelBankActionResult>(scope, live, `banks/${slot}/save`);
      // Only the saved bank's entry is replaced, with the host's own view of it. Saving leaves the
      // session alone, so no status is read.
      this.#banks = this.#banks.map((entry) => (entry.slot === slot ? bank : entry));
    });
  }

  loadBank(slot: VorelBankSlot) {
    return this.#runOnSession(`load bank ${slot + 1}`, async (scope, live) => {
      const { action } = await post<VorelBankActionResult>(scope, live, `banks/${slot}/load`);
      // An answer that names another action counts as a failure, even though the request itself
      // succeeded.
      if (action !== "loaded") throw new Error("Vorel did not confirm the bank restore");
      // The load changed the running session, so its state is read back instead of waiting for a
      // poll.
      this.session.accept(await scope.api.status());
    });
  }

  factoryReset() {
    return this.#runOnSession("factory reset", async (scope, live) => {
      const { resetTarget } = await post<VorelResetResult>(scope, live, "factory-reset");
      // Checked before the status is read, so an unconfirmed reset isn't shown as done.
      if (resetTarget !== "factory") throw new Error("Vorel did not confirm the factory reset");
      this.session.accept(await scope.api.status());
    });
  }

  prefillAudio() {
    return this.#runOnSession("audio prefill", async (scope, live) => {
      const selection = await scope.wait(this.#bridge.selectVorelPrefillAudio?.(live.id));
      // Closing the dialog without a choice is no error and sends nothing.
      if (!selection) return;
      const { selectionToken } = selection;
      const answer = await post<VorelResetResult>(scope, live, "prefill", { selectionToken });
      if (answer.resetTarget !== "prefill")
        throw new Error("Vorel did not confirm the audio prefill");
      this.session.accept(await scope.api.status());
    });
  }

  setMidiInput(midiInputMode: MidiInputMode, sourceId: string | null) {
    return this.#runVorelAction("MIDI input", async (scope) => {
      // A source counts only in "midi" mode. Any other mode stores null, whatever was passed.
      const selectedMidiSourceId = midiInputMode === "midi" ? sourceId : null;
      // Selected before it is stored, so a source that can't be used doesn't end up in the
      // settings.
      await this.#midi.select(scope, selectedMidiSourceId);
      this.updateSettings({ midiInputMode, selectedMidiSourceId });
      await scope.wait(this.#channels.settingsStore.flush());
    });
  }

  async selectModel(modelId: LiveModelId) {
    const { session } = this;
    if (modelId === this.#settings.selectedModelId) return;
    await session.replace("model switch", "Vorel model switch failed.", async (scope) => {
      session.setError(null);
      // A waiting edit picks its session only when it is sent, so edits and held notes are settled
      // while the old session is still there. If one of these steps fails, the switch doesn't
      // begin.
      await scope.wait(this.#channels.flushLive());
      await scope.wait(this.#channels.layoutStore.flush());
      await scope.wait(this.#notes.release());
      // With a session the switch can return to the old model. Without one, the new model is just
      // stored and started.
      if (session.live) return this.#switchRealtimeModel(scope, session.live, modelId);
      await this.#keepModel(scope, modelId);
      await session.start(scope, modelId);
    });
  }

  /**
   * An arrow function, so a view can pass it on without losing this.
   */
  readonly setVirtualNote = (source: string, note: number | null) => this.#notes.set(source, note);

  /** Always all of them: the piano's note doesn't outlast a change of octave either. */
  readonly clearVirtualNotes = () => {
    // Nobody awaits the release, so its rejection has to end here.
    this.#notes.release().catch(() => {});
  };

  readonly shiftOctave = (step: number) => {
    this.#octaveOffset = shiftedOctave(this.#octaveOffset, step);
    this.session.notify();
  };

  manageModels() {
    // If the bridge lacks the method, the whole chain is skipped, catch included.
    this.#bridge.showModelsPage?.().catch(() => {});
  }

  async #load(scope: ActionScope) {
    const { request } = scope.api;
    // The requests run side by side. If one fails, the settings and the surface below keep their
    // former values.
    const [{ settings }, { surface }] = await Promise.all([
      request<{ settings: VorelSettingsView }>("GET", `${VOREL_PATH}/settings`),
      request<{ surface: PromptSurface<VorelPromptNode> }>("GET", `${VOREL_PATH}/surface`),
      this.#refreshBanks(scope),
    ]);
    this.#settings = settings;
    this.#surface = surfaceFromStored(surface);
    // The session object gets the stored model as the result of loading.
    return settings.selectedModelId;
  }

  /** The host lists the banks of the stored model. */
  async #keepModel(scope: ActionScope, selectedModelId: LiveModelId) {
    this.updateSettings({ selectedModelId });
    await scope.wait(this.#channels.settingsStore.flush());
    await this.#refreshBanks(scope);
  }

  async #refreshBanks(scope: ActionScope) {
    this.#banks = (await scope.api.request<VorelBankList>("GET", `${VOREL_PATH}/banks`)).banks;
  }

  #startRequest(modelId: LiveModelId) {
    // A session needs a prompt, so an empty mix has no start request.
    if (this.#surface.nodes.length === 0) return null;
    return {
      instrumentId: "vorel",
      modelId,
      transport: "paused",
      ...liveSettingsOf(this.#settings),
      ...this.#channels.mix.roster(this.#surface),
    } as const;
  }

  /**
   * Shows and stores a surface without sending it to the session. Callers that need it there do
   * that themselves.
   */
  #show(surface: VorelSurface) {
    this.#surface = surface;
    this.#channels.layoutStore.schedule(surface);
    this.session.notify();
  }

  /** Answers whether any was dropped. */
  #dropLostAudio(live: VorelLiveSession | null) {
    // Relies on withoutLostAudio giving back the same object when nothing was dropped. With null
    // for the session, its audio prompts are all lost.
    const before = this.#surface;
    this.#surface = withoutLostAudio(before, live);
    return this.#surface !== before;
  }

  #commitDraft() {
    // A missing draft or one without text changes nothing, so a prompt keeps its old text instead
    // of becoming blank. " Cellos " is stored as "Cellos".
    const text = this.#draft && normalizeRealtimePromptText(this.#draft.text);
    if (this.#draft && text)
      this.#show(withNodeChanged(this.#surface, this.#draft.nodeId, { text }));
  }

  async #startWithFirstPrompt() {
    const { session } = this;
    const modelId = this.#settings.selectedModelId;
    // An edit that ends because the session did is kept for the player's retry, and starts nothing.
    if (session.phase !== "ready") return;
    // A stored model that isn't among the known ones leads to its own phase, not to a failed
    // start.
    if (!session.models.some(({ id }) => id === modelId)) return session.setPhase("no-models");
    await session.replace("start", TEXTS.couldNotStart, (scope) => {
      session.setPhase("loading");
      return session.start(scope, modelId);
    });
  }

  #isBlockedByProcessing() {
    // More than a question: a true answer has also set the error that the player sees.
    if (!hasProcessingAudioPrompt(this.session.live)) return false;
    this.session.setError(
      "Wait for the audio prompt to finish processing before changing the prompt roster.",
      PROCESSING_BLOCK,
    );
    return true;
  }

  #runVorelAction(name: string, step: ActionStep) {
    return this.session.run(name, `Vorel ${name} failed.`, (scope) => {
      // The former error goes when the new action begins, so what shows afterwards belongs to this
      // one.
      this.session.setError(null);
      return step(scope);
    });
  }

  /** The host runs one operation at a time: a release that came behind a long one would ring on. */
  #runOnSession(name: string, step: SessionStep) {
    return this.#runVorelAction(name, async (scope) => {
      await scope.wait(this.#notes.release());
      // Looked up after the wait, since the session may have ended while the notes were released.
      await step(scope, this.#requireSession());
    });
  }

  async #changeAudio(name: string, step: SessionStep) {
    // Asked before the action begins, because the action would first clear the error.
    if (this.#isBlockedByProcessing()) return;
    await this.#runOnSession(name, async (scope) => {
      // Roster edits still waiting go out first, so the audio request builds on a session that has
      // them. The session is then looked up again, because the flush may have brought a newer one.
      await scope.wait(this.#channels.liveSurface.flush());
      await step(scope, this.#requireSession());
    });
  }

  #requireSession() {
    if (!this.session.live) throw new Error("Vorel session is unavailable");
    return this.session.live;
  }

  async #stopSession(scope: ActionScope, live: VorelLiveSession) {
    const stop = await scope.attempt(scope.api.stop(live.id));
    // A failed stop is forgiven only if a status says there is no session: then it ended and just
    // the answer was lost. Any other outcome throws the error of the stop.
    if (stop.failed && (await scope.attempt(scope.api.status())).value !== null) throw stop.error;
    // A confirmed stop answers with no session. One that comes back is still there.
    if (stop.value) throw new Error("Vorel did not confirm that the live session stopped.");
    this.session.take(null);
  }

  /** A new model that doesn't play on where the previous one played has failed. */
  #switchRealtimeModel(scope: ActionScope, previous: VorelLiveSession, modelId: LiveModelId) {
    const modelSwitch = new ModelSwitch(this.session, scope);
    return modelSwitch.run(previous, modelId, {
      // Audio prompts live in their session, so they go once it has stopped and before the new
      // start request is made from the surface.
      afterStop: () => this.#dropLostAudio(null),
      // Play belongs to the switch itself: if the new model refuses it, the switch returns to the
      // previous model. A paused session is left paused.
      settle: async (started, { playing }) =>
        playing ? modelSwitch.play(started, "Vorel did not confirm resumed playback.") : started,
    });
  }

  #recover() {
    const fallback = "Vorel stayed open, but its live state could not be restored.";
    return this.session.run("reconcile", fallback, async (scope) => {
      // A failure ends in the error phase, and the stores aren't tried again in that case.
      const reconciled = await scope.attempt(this.#reconcileVorelSession(scope));
      if (reconciled.failed) return this.session.fail(reconciled.error, fallback);
      // A store that refused the close is tried again, and says why if it still does.
      this.#channels.flushStores().catch(() => {});
    });
  }

  /**
   * Brings the session back to the local state: find or start it, then restore transport,
   * settings, mix and notes in this order. Each answer is checked before the next step, and the
   * first failure ends the whole.
   */
  async #reconcileVorelSession(scope: ActionScope) {
    const { session } = this;
    const { api } = scope;
    const { selectedModelId } = this.#settings;
    // Read before take replaces the session that this is about.
    const wasPlaying = session.live?.transport === "playing";
    const confirmed = (answer: LiveSession | null, notConfirmed: string) => {
      // An answer without a session of this instrument counts as not confirmed. Otherwise the
      // session is taken at once, so later steps work with the newest one.
      const own = session.own(answer);
      if (!own) throw new Error(notConfirmed);
      session.take(own);
      return own;
    };

    // Nothing old may arrive between the steps below, which send the complete state anyway.
    await scope.wait(this.#channels.cancelLive());
    const running = await session.findRunning(scope, await api.status());
    // Comes before the start, so the request holds no audio prompt that the new session can't
    // have.
    const lostAudio = this.#dropLostAudio(running);
    session.take(running);
    if (!running) await session.start(scope, selectedModelId);

    let { live } = session;
    // Still null after the start when the mix is empty. There is nothing to restore then.
    if (live) {
      // A new session starts paused, so it has to be told to play. One that was still running
      // keeps its transport.
      if (!running && wasPlaying) {
        const playing = await api.setTransport(live.id, "playing");
        live = confirmed(playing, "The realtime Vorel session is no longer available.");
      }
      if (live.modelId !== selectedModelId) {
        throw new Error("The realtime Vorel session is using an unexpected model.");
      }
      const controlled = await api.update(live.id, liveSettingsOf(this.#settings));
      live = confirmed(controlled, "Vorel did not confirm its restored controls.");
      // Processing only stands in the way if the roster differs. With the same roster the weights
      // can still be pushed.
      if (!rosterMatchesSession(this.#surface, live) && hasProcessingAudioPrompt(live)) {
        throw new Error(
          "Wait for the audio prompt to finish processing before restoring the prompt roster.",
        );
      }
      if (this.#surface.nodes.length > 0) {
        const mixed = await this.#channels.mix.push(api, live, this.#surface);
        confirmed(mixed, "Vorel did not confirm its restored prompt state.");
      }
      await scope.wait(this.#notes.announce());
    }
    if (lostAudio) {
      // Set last, so the steps above can't clear it. The recovery has succeeded, and this only
      // explains the missing prompts.
      session.setError(
        "The previous session ended, so its session-only audio prompts were removed.",
      );
    }
  }
}

/**
 * The session is handed in as it was when the step began, so a step needn't check for null.
 */
type SessionStep = (scope: ActionScope, live: VorelLiveSession) => Promise<unknown>;

/**
 * The session's id goes along, so the host can tell which session is meant.
 */
function post<Answer>(scope: ActionScope, live: VorelLiveSession, path: string, more?: object) {
  return scope.api.request<Answer>("POST", `${VOREL_PATH}/${path}`, {
    sessionId: live.id,
    ...more,
  });
}

/**
 * Fills the list until the host's own has been read, so the view has a row for each slot from the
 * start.
 */
function emptyBank(slot: VorelBankSlot): VorelBankView {
  return { slot, occupied: false, invalid: false, byteSize: null, updatedAt: null };
}
