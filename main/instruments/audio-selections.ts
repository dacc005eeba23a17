// The sounds that a player has picked: as an audio prompt, or to prefill Vorel.
import type { BrowserWindow } from "#desktop";
import type { FileSelection } from "../../shared/bridge";
import { isRfcUuid } from "../../shared/guards";
import { INSTRUMENT_WINDOW_TITLES, type InstrumentId } from "../../shared/instruments";
import {
  audioFileRules,
  chooseFile,
  isSelectionToken,
  OneUseTokens,
  revalidateSelectedFile,
  type SelectedFile,
  validateSelectedFile,
} from "../frame/file-selections";
import { ServiceError } from "../frame/service-error";
import { liveEngine } from "../inference/live/live-session";
import type { InstrumentErrorClass } from "./instrument-stores";
import { parseVorelSessionId, VorelError } from "./vorel-errors";

/**
 * The limit covers the time from choosing a file to using its token, and applies to both stores.
 */
const TOKEN_TTL_MS = 60_000;
/**
 * These endings are for the dialog. The path that comes back is still validated before a token is
 * issued for it.
 */
const AUDIO_FILES = {
  name: "Audio",
  extensions: ["wav", "wave", "aif", "aiff", "caf", "mp3", "m4a", "aac", "flac"],
};

class JamAudioPromptSelectionError extends ServiceError {
  override name = "JamAudioPromptSelectionError";
}

/** What a token is good for. Jam has one prompt, and so no prompt id. */
interface AudioPromptTarget {
  instrumentId: InstrumentId;
  /**
   * Both ids are unknown because they are unchecked here; `parseTarget` turns them into UUIDs or
   * throws.
   */
  sessionId: unknown;
  promptId?: unknown;
}

/**
 * A prompt's token is bound to instrument, session and prompt together. Its errors have the Jam
 * class whichever instrument asks.
 */
const audioPrompts = selectionStore<ReturnType<typeof parseTarget>>(
  "Audio prompt selection",
  JamAudioPromptSelectionError,
);
/**
 * Prefills exist for Vorel alone, so the session id is enough of a binding.
 */
const prefills = selectionStore<string>("Vorel prefill selection", VorelError);

export function selectInstrumentAudioPrompt(
  window: BrowserWindow,
  target: AudioPromptTarget,
  picker = PICKER,
) {
  const { instrumentId, promptId = null } = target;
  const title = INSTRUMENT_WINDOW_TITLES[instrumentId];
  return selectDuringSession(target, picker, {
    // These checks run once the session is confirmed and before the dialog opens, so the player
    // isn't asked for a file in vain. They look only at whether a prompt id belongs here; its UUID
    // form is checked when the token is issued.
    choose() {
      if (instrumentId === "jam" && promptId !== null) {
        throw new Error("Jam audio prompt selection must not contain a prompt ID");
      }
      if (instrumentId !== "jam" && typeof promptId !== "string") {
        throw new Error(`${title} audio prompt selection requires a prompt ID`);
      }
      return picker.chooseFile(window, `Choose ${title} audio prompt`, AUDIO_FILES);
    },
    issue: (path) => audioPrompts.issue(parseTarget(target), path),
  });
}

export function selectVorelPrefillAudio(
  window: BrowserWindow,
  sessionId: unknown,
  picker = PICKER,
) {
  return selectDuringSession({ instrumentId: "vorel", sessionId }, picker, {
    choose: () => picker.chooseFile(window, "Choose Vorel prefill audio", AUDIO_FILES),
    issue: (path) => prefills.issue(parseVorelSessionId(sessionId), path),
  });
}

export function consumeInstrumentAudioPromptSelection(target: AudioPromptTarget, token: unknown) {
  // The target is parsed before the token is taken, so a malformed target doesn't spend it. After
  // `take`, every refusal does: the token can't be tried again with another session or prompt.
  const wanted = parseTarget(target);
  const found = audioPrompts.take(token);
  if (!found) throw audioPrompts.notFound("or was already used");
  if (found.expired) throw audioPrompts.expired();
  const { binding, file } = found.entry;
  const isSame = (key: keyof typeof wanted) => binding[key] === wanted[key];
  if (!isSame("instrumentId") || !isSame("sessionId") || !isSame("promptId")) {
    throw audioPrompts.notFound("for this session");
  }
  return audioPrompts.recheck(file);
}

export function consumeVorelPrefillSelection(sessionId: string, token: unknown) {
  const found = prefills.take(token);
  // An unknown token and one from another session get the same answer. This comes before the
  // expiry check, so an old token reveals that it expired only to its own session.
  if (found?.entry.binding !== sessionId) throw prefills.notFound("for this session");
  if (found.expired) throw prefills.expired();
  return prefills.recheck(found.entry.file);
}

export function clearInstrumentAudioPromptSelections(
  instrumentId: InstrumentId,
  sessionId: string,
) {
  // Prompts of one session are dropped whatever their prompt id, and other sessions keep theirs.
  audioPrompts.clear(
    (binding) => binding.instrumentId === instrumentId && binding.sessionId === sessionId,
  );
}

/** Drops the tokens of both kinds: one instrument's, or all. */
export function clearInstrumentSelectionTokens(instrumentId?: InstrumentId) {
  const isMeant = (owner: InstrumentId) => instrumentId === undefined || instrumentId === owner;
  audioPrompts.clear((binding) => isMeant(binding.instrumentId));
  // The binding holds no instrument, so the store is emptied as a whole or left alone: "jam"
  // changes nothing here, while "vorel" or no argument clears it.
  prefills.clear(() => isMeant("vorel"));
}

/**
 * The selecting functions use this as a default, which is evaluated at each call, so it may stand
 * below them. Tests pass their own.
 */
const PICKER = { chooseFile, readStatus: liveEngine.getLiveInferenceStatus };

async function selectDuringSession(
  { instrumentId, sessionId }: AudioPromptTarget,
  { readStatus }: typeof PICKER,
  steps: { choose(): Promise<string | null>; issue(path: string): FileSelection },
): Promise<FileSelection | null> {
  // The dialog can stay open for long, so the session is checked on both sides of it. Without the
  // second check a token could be issued for a session that has ended or been replaced.
  async function assertPlaying(otherwise: string) {
    const { session } = await readStatus();
    if (session?.instrumentId === instrumentId && session.id === sessionId) return;
    throw new Error(
      `${INSTRUMENT_WINDOW_TITLES[instrumentId]} live inference session ${otherwise}`,
    );
  }

  await assertPlaying("not found");
  const path = await steps.choose();
  // A cancelled dialog ends here with null, even if the session has ended meanwhile.
  if (path === null) return null;
  await assertPlaying("ended during audio selection");
  return steps.issue(path);
}

/**
 * The result always has a `promptId`, null for Jam, so that a binding and a later target can be
 * compared field by field. Jam refuses any other value, and the other instruments refuse a missing
 * one.
 */
function parseTarget({ instrumentId, sessionId, promptId = null }: AudioPromptTarget) {
  const invalid = (message: string) => new JamAudioPromptSelectionError(400, message, "validation");
  if (!isRfcUuid(sessionId)) throw invalid("sessionId must be a UUID");
  if (instrumentId === "jam") {
    if (promptId !== null) throw invalid("Jam audio prompt selection must not contain promptId");
  } else if (!isRfcUuid(promptId)) {
    throw invalid(`${INSTRUMENT_WINDOW_TITLES[instrumentId]} audio prompt ID must be a UUID`);
  }
  return { instrumentId, sessionId, promptId };
}

/** `subject` begins every sentence. In which order a store refuses is its consumer's matter. */
function selectionStore<Binding>(subject: string, StoreError: InstrumentErrorClass) {
  const invalid = (sentence: string) => new StoreError(400, sentence, "validation");
  const rules = audioFileRules(subject, invalid);
  // Each store has its own tokens, so one issued for a prefill isn't found among the prompts.
  const tokens = new OneUseTokens<{ binding: Binding; file: SelectedFile }>(TOKEN_TTL_MS);
  return {
    issue(binding: Binding, path: string): FileSelection {
      // The file is validated before a token exists. Its path stays in the store, and the caller
      // gets only the token and a display name.
      const file = validateSelectedFile(path, rules);
      return { selectionToken: tokens.issue({ binding, file }), displayName: file.displayName };
    },
    take(token: unknown) {
      // A malformed token is a validation error and throws here. A well-formed one that isn't in
      // the store is left for the consumer to report.
      if (!isSelectionToken(token)) throw invalid("selectionToken is invalid");
      return tokens.take(token);
    },
    // The file may have changed since it was chosen, so it is compared with what was recorded at
    // that time.
    recheck: (file: SelectedFile) => revalidateSelectedFile(file, rules),
    clear: (matches: (binding: Binding) => boolean) =>
      tokens.clear(({ binding }) => matches(binding)),
    notFound: (detail: string) =>
      new StoreError(404, `${subject} was not found ${detail}`, "selection_not_found"),
    expired: () => new StoreError(410, `${subject} expired`, "selection_expired"),
  };
}
