import type { GeneratedAudioPreset } from "../../../shared/kinds/generated-audio-presets";
import { apiDelete, apiGet, apiPost, apiPut, asSeen } from "../../api/api-client";
import { generatedAudioApiPath } from "../../api/generated-audio-owner";
import type { ComposedKind, PresetDraft } from "../drafts";

export type Preset<K extends ComposedKind = ComposedKind> = GeneratedAudioPreset<PresetDraft<K>>;

export function generatedAudioPresetApi<K extends ComposedKind>(kind: K) {
  const path = (...segments: string[]) => generatedAudioApiPath(kind, "presets", ...segments);
  type Answer = { preset: Preset<K> };
  return {
    list: () => apiGet<{ presets: Preset<K>[] }>(path()),
    create: (name: string, draft: PresetDraft<K>) =>
      apiPost<Answer>(path(), asSeen({ name, draft })),
    update: (presetId: string, draft: PresetDraft<K>) =>
      apiPut<Answer>(path(presetId), asSeen({ draft })),
    delete: (presetId: string) => apiDelete(path(presetId)),
  };
}

/** As a person would look for them: case and accents decide only between equal names. */
export function sortPresets<Named extends { id: string; name: string }>(presets: readonly Named[]) {
  return presets.toSorted(
    (first, second) =>
      BY_LETTERS.compare(first.name, second.name) ||
      first.name.localeCompare(second.name) ||
      first.id.localeCompare(second.id),
  );
}

const BY_LETTERS = new Intl.Collator(undefined, { sensitivity: "base" });
