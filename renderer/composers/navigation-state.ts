import { isRecord } from "../../shared/guards";
import {
  type ComposedKind,
  type Draft,
  type PresetDraft,
  parseComposerDraft,
  parsePresetDraft,
} from "./drafts";

// How a composer's form reaches the next page. What is read here has survived reloads and may come
// from another item, kind or version: what doesn't fit counts as absent.

export interface GeneratedAudioPresetSession<K extends ComposedKind = ComposedKind> {
  projectKind: K;
  presetId: string;
  presetName: string;
  /** What "unchanged" means: the preset as loaded or saved, or the take that has filled it in since. */
  baseline: PresetDraft<K>;
}

export type ComposerHandoffState = ReturnType<typeof composerHandoffState>;

/** From a library's hero to the create page. A composer without a model has only its prompt. */
export function composerHandoffState(
  projectKind: ComposedKind,
  prompt: string,
  draft: Draft<ComposedKind> | null,
) {
  return { prompt, generatedAudioComposerHandoff: { projectKind, draft } };
}

export function composerHandoffFromNavigationState<K extends ComposedKind>(
  state: unknown,
  kind: K,
) {
  const { projectKind, draft } = member(state, "generatedAudioComposerHandoff");
  return projectKind === kind ? parseComposerDraft(kind, draft) : undefined;
}

export function promptFromNavigationState(state: unknown) {
  return isRecord(state) && typeof state.prompt === "string" ? state.prompt : "";
}

/** From any composer to the editor of the take that it has started. */
export function composerNavigationState<K extends ComposedKind>(
  kind: K,
  projectId: string,
  draft: Draft<K>,
  session: GeneratedAudioPresetSession<K> | undefined,
) {
  return {
    [DRAFT_KEYS[kind]]: { projectId, draft },
    ...(session && {
      generatedAudioPresetSession: session,
      // Tells the leave guard that the preset comes along.
      preserveGeneratedAudioPresetId: session.presetId,
    }),
  };
}

export function composerDraftFromNavigationState<K extends ComposedKind>(
  state: unknown,
  kind: K,
  projectId: string,
) {
  const carried = member(state, DRAFT_KEYS[kind]);
  return carried.projectId === projectId ? parseComposerDraft(kind, carried.draft) : undefined;
}

export function presetSessionFromNavigationState<K extends ComposedKind>(
  state: unknown,
  kind: K,
): GeneratedAudioPresetSession<K> | undefined {
  const { projectKind, presetId, presetName, ...rest } = member(
    state,
    "generatedAudioPresetSession",
  );
  const baseline = parsePresetDraft(kind, rest.baseline);
  if (projectKind !== kind || !baseline) return undefined;
  if (typeof presetId !== "string" || typeof presetName !== "string") return undefined;
  return { projectKind: kind, presetId, presetName, baseline };
}

const DRAFT_KEYS: Record<ComposedKind, string> = {
  sample: "sampleComposerDraft",
  "sound-fx": "soundFxComposerDraft",
  tone: "toneComposerDraft",
  song: "songComposerDraft",
};

function member(state: unknown, key: string) {
  const value = isRecord(state) ? state[key] : undefined;
  return isRecord(value) ? value : {};
}
