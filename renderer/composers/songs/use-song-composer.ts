import { useCallback, useMemo, useState } from "react";
import type { GenerationMode } from "../../../shared/kinds/generated-audio-recipes";
import { FIXED_SONG_MODEL, type SongModelId } from "../../../shared/kinds/song-models";
import type { SongPresetDraft } from "../../../shared/kinds/song-recipes";
import type { SongOptionsView } from "../../../shared/kinds/song-views";
import { isLyriaModelId } from "../../../shared/lyria";
import { useDiskSpace } from "../../page-kit/disk-space";
import { useLatest } from "../../ui/use-latest";
import { generateLabel } from "../generate-button";
import { useAdoption, useFormKeeping, useKeptForm } from "../kept-form";
import { withOwnSeed } from "../own-fields";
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
  withoutSoundLength,
} from "./song-form";
import { buildSongRequest, INCOMPLETE_CHOICES, suitsItsModel } from "./song-request";
import { useSongOptions } from "./use-song-options";

/** The direction is the composer's own, so the page's prompt is not among them. */
export type SongComposerProps = Omit<
  ComposerProps<"song">,
  "presentation" | "prompt" | "onPromptChange"
>;

/** What the form shows, and the same without what only a take has filled in. */
interface Held<Value> {
  shown: Value;
  own: Value;
}

interface KeptSong {
  stored: Held<SongForm>;
  direction: Held<string>;
  audioInput: SongComposerDraft["audioInput"];
}

type ShownForm = SongForm & { modelId: SongModelId };

/** What the rows are drawn from. It knows nothing of the direction, so typing leaves it the same. */
export interface SongFields {
  form: ShownForm;
  /** The same without what only a take has filled in. */
  own: ShownForm;
  options: SongOptionsView | undefined;
  edit(change: (form: SongForm) => SongForm): void;
}

export function useSongComposer(props: SongComposerProps) {
  const { projectId, initialDraft } = props;
  const catalog = useSongOptions(props.cloudGenerationEnabled ?? false);
  const { options } = catalog;
  const kept = useKeptForm<KeptSong>();
  const { fields, stored, showTake } = useSongFields(
    props,
    kept.form?.stored,
    options,
    catalog.defaultModelId,
  );
  const { form, own, edit } = fields;
  const [direction, setDirection] = useState(
    kept.form?.direction ?? asTyped(initialDraft?.prompt ?? ""),
  );
  const initialInput = kept.form ? kept.form.audioInput : initialDraft?.audioInput;
  const audio = useAudioInput(initialInput, (input) =>
    edit((old) =>
      input ? withLengthOf(old, input.durationSeconds, options) : withoutSoundLength(old),
    ),
  );

  const ownPresetDraft = options ? presetDraftFromForm(options, own, direction.own) : null;
  const presets = useGeneratedAudioPresets({
    projectKind: "song",
    // A simple preset is saved with the advanced values that its choices mean.
    currentDraft:
      options && ownPresetDraft && own.mode === "simple"
        ? { ...ownPresetDraft, advanced: advancedSongValuesFromSimple(options, own, []) }
        : ownPresetDraft,
    comparisonDraft: ownPresetDraft,
    applyDraft: applyPreset,
    initialSession: kept.form ? undefined : props.initialPresetSession,
  });
  const submission = useSubmission("song", projectId, (accepted) =>
    props.onAccepted({ ...accepted, presetSession: presets.handoff }),
  );

  function applyPreset(preset: SongPresetDraft) {
    if (!options) throw new Error("Song options are still loading.");
    const applied = formFromPreset(options, preset, form);
    if (!applied) throw new Error("This preset uses song options that are no longer available.");
    edit(() => applied);
    setDirection(asTyped(preset.direction));
    submission.setFailure(null);
  }

  const { resolvedVariation: take } = props;
  useAdoption(options ? songComposerHydrationKey(take) : null, kept.adoptedTake, () => {
    if (!take || !options) return;
    const { originalPrompt: shown, audioInput: input } = take;
    // What a take fills in is no change to a loaded preset.
    const madeFrom = presets.handoff
      ? { form: own, prompt: direction.own }
      : initialDraft && { form: formFromDraft(initialDraft), prompt: initialDraft.prompt };
    showTake(formFromVariation(options, take), madeFrom?.form);
    setDirection({ shown, own: madeFrom?.prompt ?? shown });
    audio.adopt(input && { ...input, audioInputId: input.id });
  });

  useFormKeeping(
    useMemo(
      () => ({ stored, direction, audioInput: audio.draft }),
      [stored, direction, audio.draft],
    ),
    kept.adoptedTake,
    !presets.handoff,
  );

  const draftOf = (
    { authored: _authored, soundLength: _length, ...fields }: ShownForm,
    prompt: string,
  ): SongComposerDraft => ({ ...fields, prompt, audioInput: audio.draft });
  const draft = draftOf(withOwnSeed(form, own), direction.shown);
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
    direction: direction.shown,
    setDirection: (text: string) => setDirection(asTyped(text)),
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
        if (request) await submission.submit(draftOf(own, direction.own), request);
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

function asTyped<Value>(value: Value): Held<Value> {
  return { shown: value, own: value };
}

function useSongFields(
  { initialDraft, projectId }: SongComposerProps,
  kept: Held<SongForm> | undefined,
  options: SongOptionsView | undefined,
  defaultModelId: SongModelId,
) {
  const [stored, setStored] = useState(() => {
    if (kept) return kept;
    if (initialDraft) return asTyped(formFromDraft(initialDraft));
    // An existing song never moves to a paid model by itself.
    const modelId = projectId === undefined ? null : FIXED_SONG_MODEL.id;
    return asTyped<SongForm>({ ...EMPTY_SONG_FORM, modelId });
  });
  const offered = useCallback(
    (form: SongForm) => (options ? withOfferedChoices(options, form) : form),
    [options],
  );
  const edit = useCallback<SongFields["edit"]>(
    (change) =>
      setStored(({ shown, own }) => ({ shown: change(offered(shown)), own: change(offered(own)) })),
    [offered],
  );
  const fields = useMemo<SongFields>(() => {
    const complete = (form: SongForm) => ({
      ...offered(form),
      modelId: form.modelId ?? defaultModelId,
    });
    return { form: complete(stored.shown), own: complete(stored.own), options, edit };
  }, [stored, offered, defaultModelId, options, edit]);

  return {
    fields,
    stored,
    showTake: (shown: SongForm, madeFrom: SongForm | undefined) =>
      setStored((old) => ({
        shown,
        own: { ...(madeFrom ?? withOwnSeed(shown, old.own)), mode: shown.mode },
      })),
  };
}
