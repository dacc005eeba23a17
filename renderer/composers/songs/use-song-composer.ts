import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from "react";
import type { GenerationMode } from "../../../shared/kinds/generated-audio-recipes";
import { FIXED_SONG_MODEL, type SongModelId } from "../../../shared/kinds/song-models";
import type { SongPresetDraft } from "../../../shared/kinds/song-recipes";
import type { SongOptionsView } from "../../../shared/kinds/song-views";
import { isLyriaModelId } from "../../../shared/lyria";
import type { VariationView } from "../../api/generated-audio-views";
import { useDiskSpace } from "../../page-kit/disk-space";
import { useLatest } from "../../ui/use-latest";
import { generateLabel } from "../generate-button";
import { type Adoption, comparisonDraftOf, sessionToCarry } from "../presets/adoption";
import { useGeneratedAudioPresets } from "../presets/use-generated-audio-presets";
import type { ComposerProps } from "../use-composer";
import { useSubmission } from "../use-submission";
import { useAudioInput } from "./audio-input/use-audio-input";
import { withOfferedChoices } from "./song-choices";
import type { SongComposerDraft } from "./song-draft";
import {
  advancedSongValuesFromSimple,
  EMPTY_SONG_FORM,
  formFromDraft,
  formFromPreset,
  formFromVariation,
  presetDraftFromForm,
  type SongForm,
  songComposerHydrationKey,
  withLengthOf,
} from "./song-form";
import { buildSongRequest, INCOMPLETE_CHOICES, suitsItsModel } from "./song-request";
import { useSongOptions } from "./use-song-options";

/** The direction is the composer's own, so the page's prompt is not among them. */
export type SongComposerProps = Omit<
  ComposerProps<"song">,
  "presentation" | "prompt" | "onPromptChange"
>;

/** What the rows are drawn from. It knows nothing of the direction, so typing leaves it the same. */
export interface SongFields {
  form: SongForm & { modelId: SongModelId };
  options: SongOptionsView | undefined;
  edit(change: (form: SongForm) => SongForm): void;
}

export function useSongComposer(props: SongComposerProps) {
  const { projectId, initialDraft } = props;
  const catalog = useSongOptions(props.cloudGenerationEnabled ?? false);
  const { options } = catalog;
  const [direction, setDirection] = useState(initialDraft?.prompt ?? "");
  const fields = useSongFields(props, options, catalog.defaultModelId);
  const { form, edit } = fields;
  const audio = useAudioInput(initialDraft?.audioInput, ({ durationSeconds }) =>
    edit((old) => withLengthOf(old, durationSeconds, options)),
  );

  const [adoption, setAdoption] = useState<Adoption<"song"> | null>(null);
  const ownPresetDraft = options ? presetDraftFromForm(options, form, direction) : null;
  const comparisonDraft = comparisonDraftOf(adoption, ownPresetDraft);
  const presets = useGeneratedAudioPresets({
    projectKind: "song",
    // A simple preset is saved with the advanced values that its choices mean.
    currentDraft:
      options && ownPresetDraft && form.mode === "simple"
        ? { ...ownPresetDraft, advanced: advancedSongValuesFromSimple(options, form, []) }
        : ownPresetDraft,
    comparisonDraft,
    applyDraft: applyPreset,
    initialSession: props.initialPresetSession,
  });
  const submission = useSubmission("song", projectId, (accepted) =>
    props.onAccepted({
      ...accepted,
      presetSession: sessionToCarry(presets, ownPresetDraft, comparisonDraft),
    }),
  );

  function applyPreset(preset: SongPresetDraft) {
    if (!options) throw new Error("Song options are still loading.");
    const applied = formFromPreset(options, preset, form);
    if (!applied) throw new Error("This preset uses song options that are no longer available.");
    edit(() => applied);
    setDirection(preset.direction);
    setAdoption(null);
    submission.setFailure(null);
  }

  useHydration(props.resolvedVariation, options, (variation, loaded) => {
    const adoptedForm = formFromVariation(loaded, variation);
    const adopted = presetDraftFromForm(loaded, adoptedForm, variation.originalPrompt);
    edit(() => adoptedForm);
    setDirection(variation.originalPrompt);
    setAdoption(adopted && comparisonDraft && { adopted, before: comparisonDraft });
    const { audioInput: input } = variation;
    audio.adopt(input && { ...input, audioInputId: input.id });
  });

  const { authored: _authored, ...shown } = form;
  const draft: SongComposerDraft = { ...shown, prompt: direction, audioInput: audio.draft };
  const busy = submission.generating || props.generationActive === true;
  const hasModel = catalog.availableModelIds.includes(form.modelId);
  const { blocked } = useDiskSpace();
  const isLoading = catalog.status === "loading";

  const now = useLatest({ draft, presets, options, setFailure: submission.setFailure });
  const chooseMode = useCallback(
    (mode: GenerationMode) => {
      const { options, presets } = now.current;
      // An advanced preset's own values are what the user comes back for.
      const derives =
        options && mode === "advanced" && presets.handoff?.baseline.mode !== "advanced";
      edit((old) => ({
        ...old,
        mode,
        ...(derives &&
          old.mode === "simple" && { advanced: advancedSongValuesFromSimple(options, old) }),
      }));
    },
    [now, edit],
  );
  const chooseModel = useCallback(
    (modelId: SongModelId) => {
      const isRefused = isLyriaModelId(modelId) && now.current.draft.audioInput !== null;
      now.current.setFailure(isRefused ? "Remove the audio input before choosing Lyria." : null);
      if (!isRefused) edit((old) => ({ ...old, modelId }));
    },
    [now, edit],
  );

  return {
    fields,
    direction,
    setDirection,
    chooseMode,
    chooseModel,
    audio,
    presets,
    canSavePreset: ownPresetDraft !== null,
    catalog,
    hasModel,
    reloadOptions() {
      submission.setFailure(null);
      catalog.reload();
    },
    action: {
      label: generateLabel(busy, projectId, "Generate song"),
      busy,
      canGenerate:
        catalog.status === "ready" &&
        hasModel &&
        !busy &&
        !blocked &&
        audio.state.status !== "importing" &&
        suitsItsModel(draft),
      async generate() {
        const request = options && buildSongRequest(options, draft, projectId === undefined);
        if (request) await submission.submit(draft, request);
        else submission.setFailure(INCOMPLETE_CHOICES);
      },
      statusMessage: busy
        ? null
        : isLoading
          ? "Loading song options…"
          : (catalog.failure ?? submission.failure),
    },
  };
}

function useSongFields(
  { initialDraft, projectId }: SongComposerProps,
  options: SongOptionsView | undefined,
  defaultModelId: SongModelId,
): SongFields {
  const [stored, setStored] = useState<SongForm>(() => {
    if (initialDraft) return formFromDraft(initialDraft);
    // An existing song never moves to a paid model by itself.
    return { ...EMPTY_SONG_FORM, modelId: projectId === undefined ? null : FIXED_SONG_MODEL.id };
  });
  const offered = useCallback(
    (form: SongForm) => (options ? withOfferedChoices(options, form) : form),
    [options],
  );
  const edit = useCallback<SongFields["edit"]>(
    (change) => setStored((old) => change(offered(old))),
    [offered],
  );
  return useMemo(
    () => ({
      form: { ...offered(stored), modelId: stored.modelId ?? defaultModelId },
      options,
      edit,
    }),
    [stored, offered, defaultModelId, options, edit],
  );
}

/** Once per state of a take, so that a poll which brings it again overwrites no edits. */
function useHydration(
  variation: VariationView<"song"> | undefined,
  options: SongOptionsView | undefined,
  onHydrate: (variation: VariationView<"song">, options: SongOptionsView) => void,
) {
  const appliedKey = useRef<string>(null);
  const hydrate = useEffectEvent(onHydrate);
  useEffect(() => {
    const key = songComposerHydrationKey(variation);
    if (!variation || !options || key === null || key === appliedKey.current) return;
    appliedKey.current = key;
    hydrate(variation, options);
  }, [variation, options]);
}
