import { useEffect, useMemo, useState } from "react";
import { describeFailure } from "../../api/api-client";
import { reuseIfDeepEqual } from "../../api/structural-reuse";
import { usePresetLeaveGuard } from "../../page-kit/preset-guard";
import { useLatest } from "../../ui/use-latest";
import { type ComposedKind, type PresetDraft, presetDraftsEqual } from "../drafts";
import type { GeneratedAudioPresetSession } from "../navigation-state";
import { generatedAudioPresetApi, type Preset, sortPresets } from "./preset-client";

interface PresetOptions<K extends ComposedKind> {
  /** Stays the same for the hook's life. */
  projectKind: K;
  /** What saving sends. Null while the form is incomplete. */
  currentDraft: PresetDraft<K> | null;
  /** What is held against the preset to tell whether it has changed. */
  comparisonDraft?: PresetDraft<K> | null;
  applyDraft(draft: PresetDraft<K>): void;
  initialSession?: GeneratedAudioPresetSession<K>;
}

interface PresetState<K extends ComposedKind> {
  presets: Preset<K>[];
  /** The selected preset. It need not be in the list: it may have been deleted elsewhere. */
  handoff: GeneratedAudioPresetSession<K> | undefined;
  loading: boolean;
  saving: boolean;
  deletingPresetId: string | null;
  error: string | null;
}

export type GeneratedAudioPresets<K extends ComposedKind = ComposedKind> = ReturnType<
  typeof useGeneratedAudioPresets<K>
>;

/** A composer's presets. The answer stays the same object for as long as it says the same. */
export function useGeneratedAudioPresets<K extends ComposedKind>(options: PresetOptions<K>) {
  const { projectKind, currentDraft, comparisonDraft = currentDraft } = options;
  const guard = usePresetLeaveGuard();
  const [state, setState] = useState<PresetState<K>>({
    presets: [],
    handoff: options.initialSession,
    loading: true,
    saving: false,
    deletingPresetId: null,
    error: null,
  });
  const { handoff } = state;
  const dirty =
    !!handoff && !!comparisonDraft && !presetDraftsEqual(comparisonDraft, handoff.baseline);

  const latest = useLatest({ ...options, ...state, dirty });
  const actions = useMemo(
    () =>
      presetActions(
        () => latest.current,
        (change) => setState((old) => ({ ...old, ...change(old) })),
        guard.requestReplacement,
      ),
    [latest, guard],
  );

  useEffect(() => {
    let current = true;
    generatedAudioPresetApi(projectKind)
      .list()
      .then(
        ({ presets }) => current && setState((old) => withList(old, presets)),
        (error) =>
          current && setState((old) => ({ ...old, loading: false, error: describeFailure(error) })),
      );
    return () => {
      current = false;
    };
  }, [projectKind]);

  useEffect(
    () =>
      guard.registerSession(() => {
        const { handoff: session, dirty } = latest.current;
        if (!session) return null;
        return { ...session, dirty, save: actions.saveSelected, detach: actions.detach };
      }),
    [guard, latest, actions],
  );

  return useMemo(
    () => ({ projectKind, ...state, dirty, ...actions }),
    [projectKind, state, dirty, actions],
  );
}

function withList<K extends ComposedKind>(state: PresetState<K>, presets: Preset<K>[]) {
  const { handoff } = state;
  const listed = presets.find(({ id }) => id === handoff?.presetId);
  return {
    ...state,
    loading: false,
    presets: sortPresets(presets),
    handoff: handoff && listed ? { ...handoff, presetName: listed.name } : handoff,
  };
}

function presetActions<K extends ComposedKind>(
  now: () => PresetOptions<K> & PresetState<K>,
  update: (change: (state: PresetState<K>) => Partial<PresetState<K>>) => void,
  requestReplacement: (action: () => void) => Promise<boolean>,
) {
  const { projectKind } = now();
  const api = generatedAudioPresetApi(projectKind);
  const set = (change: Partial<PresetState<K>>) => update(() => change);
  const find = (presetId: string) => now().presets.find(({ id }) => id === presetId);

  function select({ id, name, draft }: Preset<K>) {
    set({ handoff: { projectKind, presetId: id, presetName: name, baseline: draft }, error: null });
  }

  function fail(error: unknown): never {
    const message = describeFailure(error);
    set({ error: message });
    throw new Error(message);
  }

  async function save(sent: PresetDraft<K>, request: Promise<{ preset: Preset<K> }>) {
    set({ saving: true, error: null });
    try {
      const { preset } = await request;
      // It is stored now, so it is listed and selected, whatever applying it may say.
      update(({ presets }) => ({
        presets: sortPresets([...presets.filter(({ id }) => id !== preset.id), preset]),
      }));
      select(preset);
      // The fields stay open during the request. What was typed meanwhile stays, as unsaved.
      if (reuseIfDeepEqual(sent, now().currentDraft) === sent) now().applyDraft(preset.draft);
    } catch (error) {
      fail(error);
    } finally {
      set({ saving: false });
    }
  }

  return {
    clearError: () => set({ error: null }),
    detach: () => set({ handoff: undefined }),

    /** Choosing the selected preset again lets go of it, and leaves the form as it is. */
    async selectPreset(presetId: string) {
      const preset = find(presetId);
      if (!preset) return;
      await requestReplacement(() => {
        if (presetId === now().handoff?.presetId) return set({ handoff: undefined, error: null });
        now().applyDraft(preset.draft);
        select(preset);
      }).catch((error) => set({ error: describeFailure(error) }));
    },

    async saveSelected() {
      const { handoff, currentDraft } = now();
      if (!handoff || !currentDraft) {
        throw new Error("Choose a preset and complete its generation settings before saving.");
      }
      await save(currentDraft, api.update(handoff.presetId, currentDraft));
    },

    async createPreset(name: string) {
      const { currentDraft } = now();
      if (!currentDraft)
        throw new Error("Complete the generation settings before saving a preset.");
      await save(currentDraft, api.create(name, currentDraft));
    },

    async deletePreset(presetId: string) {
      if (!find(presetId)) throw new Error("This preset is no longer available.");
      set({ deletingPresetId: presetId, error: null });
      try {
        await api.delete(presetId);
        update(({ presets, handoff }) => ({
          presets: presets.filter(({ id }) => id !== presetId),
          handoff: handoff?.presetId === presetId ? undefined : handoff,
        }));
      } catch (error) {
        fail(error);
      } finally {
        update(({ deletingPresetId: id }) => ({ deletingPresetId: id === presetId ? null : id }));
      }
    },
  };
}
