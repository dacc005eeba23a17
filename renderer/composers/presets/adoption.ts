import { type ComposedKind, type PresetDraft, presetDraftsEqual } from "../drafts";
import type { GeneratedAudioPresets } from "./use-generated-audio-presets";

/** The last take whose recipe a composer adopted, and the draft that it replaced. */
export interface Adoption<K extends ComposedKind> {
  adopted: PresetDraft<K>;
  before: PresetDraft<K>;
}

/**
 * What to hold against the loaded preset. A take's recipe has its drawn seed and default format
 * filled in, but adopting it is no edit: until it is touched, the draft from before it counts.
 */
export function comparisonDraftOf<K extends ComposedKind>(
  adoption: Adoption<K> | null,
  draft: PresetDraft<K> | null,
) {
  return adoption && draft && presetDraftsEqual(adoption.adopted, draft) ? adoption.before : draft;
}

/** The next page won't know what was adopted, so an untouched recipe goes along as "unchanged". */
export function sessionToCarry<K extends ComposedKind>(
  { handoff, dirty }: GeneratedAudioPresets<K>,
  draft: PresetDraft<K> | null,
  comparisonDraft: PresetDraft<K> | null,
) {
  const isAdopted = draft !== null && draft !== comparisonDraft;
  return handoff && isAdopted && !dirty ? { ...handoff, baseline: draft } : handoff;
}
