import { memo, useMemo, useState } from "react";
import { MAX_PROMPT_LENGTH } from "../../../shared/kinds/generated-audio-recipes";
import { FIXED_SONG_MODEL, type SongModelId } from "../../../shared/kinds/song-models";
import type { SongOptionsView } from "../../../shared/kinds/song-views";
import { isLyriaModelId, type LyriaGenerationSettings } from "../../../shared/lyria";
import { useDiskSpace } from "../../page-kit/disk-space";
import { Button } from "../../ui/button";
import { ComposerNotice, DiskSpaceNotice, MODELS_LINK, SETTINGS_LINK } from "../composer-notices";
import { FieldContext, SelectRow } from "../fields/field-rows";
import { LyriaFields } from "../fields/lyria-fields";
import { generateLabel } from "../generate-button";
import { lyriaSettingsOf } from "../lyria-settings";
import { composerHandoffState } from "../navigation-state";
import type { ComposerProps } from "../use-composer";
import { useSubmission } from "../use-submission";
import { WideFrame } from "../wide-frame";
import { byLabel, lengthChoices, tempoChoices } from "./choice-lists";
import {
  DEFAULT_SIMPLE_SONG_FORM,
  type SongComposerDraft,
  type SongLabels,
  SURPRISE_LABEL,
} from "./song-draft";
import { advancedFromChoices } from "./song-form";
import { SONG_QUICK_RECIPES } from "./song-quick-recipes";
import { buildSongRequest, INCOMPLETE_CHOICES, suitsItsModel } from "./song-request";
import { useSongOptions } from "./use-song-options";

type QuickForm = SongLabels & LyriaGenerationSettings;

/** A few words and four choices, at the top of the library. It always makes a new song. */
export function SongQuickComposer(props: ComposerProps<"song">) {
  const { prompt, onPromptChange, footer, cloudGenerationEnabled = false } = props;
  const catalog = useSongOptions(cloudGenerationEnabled);
  const { options, status, defaultModelId: modelId } = catalog;
  const [form, setForm] = useState<QuickForm>({
    ...DEFAULT_SIMPLE_SONG_FORM,
    ...lyriaSettingsOf(),
  });
  const submission = useSubmission("song", undefined, (accepted) =>
    props.onAccepted({ ...accepted, presetSession: undefined }),
  );
  const { blocked } = useDiskSpace();

  const busy = submission.generating;
  // That the host is silent is said once, by the library below.
  const loadFailure = catalog.unanswered ? null : catalog.failure;
  const hasModel = catalog.availableModelIds.includes(modelId);
  const draft: SongComposerDraft = {
    mode: "simple",
    modelId,
    prompt,
    title: "",
    ...form,
    advanced: options ? advancedFromChoices(options, form) : {},
    fills: {},
    audioInput: null,
  };
  const handoff = composerHandoffState("song", prompt, draft);

  return (
    <WideFrame
      projectKind="song"
      hero
      heading={props.heading}
      title="Describe a song"
      prompt={{
        ref: props.promptRef,
        label: "Describe the song direction",
        placeholder:
          "A slowly building instrumental soul song with dusty drums, warm strings, and a late-night mix…",
        maxLength: MAX_PROMPT_LENGTH,
        value: prompt,
        onChange: onPromptChange,
      }}
      ideas={SONG_QUICK_RECIPES}
      onIdea={({ id: _id, label: _label, prompt: direction, ...labels }) => {
        onPromptChange(direction);
        setForm({ ...form, ...labels });
        submission.setFailure(null);
      }}
      badge={busy ? "Accepting" : BADGES[hasModel ? "ready" : status]}
      modelId={hasModel ? modelId : null}
      action={{
        label: generateLabel(busy, undefined, "Generate"),
        busy,
        canGenerate:
          status !== "loading" &&
          hasModel &&
          !busy &&
          !blocked &&
          prompt.trim() !== "" &&
          suitsItsModel(draft),
        async generate() {
          const request = options && buildSongRequest(options, draft, true);
          if (request) await submission.submit(draft, request);
          else submission.setFailure(INCOMPLETE_CHOICES);
        },
        statusMessage: busy ? "Creating durable song…" : (submission.failure ?? loadFailure),
      }}
      // Until the link is there, its line is kept free, so that the page doesn't jump.
      footer={
        footer &&
        (!options ? (
          <span className="h-4" />
        ) : typeof footer === "function" ? (
          footer(handoff)
        ) : (
          footer
        ))
      }
    >
      <QuickRows
        form={form}
        options={options}
        modelId={modelId}
        loading={status === "loading"}
        busy={busy}
        onChange={setForm}
      />
      {status === "failed" && (
        <ComposerNotice>
          {options ? "Couldn't load installed models." : "Song options failed to load."}{" "}
          <Button variant="link" size="sm" onClick={catalog.reload}>
            Try again
          </Button>
        </ComposerNotice>
      )}
      {status === "ready" && !hasModel && (
        <ComposerNotice tone="warning">
          Install {FIXED_SONG_MODEL.name} in {MODELS_LINK}
          {cloudGenerationEnabled && <> or configure Stability in {SETTINGS_LINK}</>} before
          generating.
        </ComposerNotice>
      )}
      <DiskSpaceNotice />
    </WideFrame>
  );
}

const BADGES = { loading: "Loading", failed: "Unavailable", ready: "Ready" };
const SURPRISE = { id: SURPRISE_LABEL, label: SURPRISE_LABEL };

/** Only an idea sets these two, and they need not suit another genre or mood. */
const WITHOUT_IDEA = { style: SURPRISE_LABEL, musicalKey: SURPRISE_LABEL };

interface QuickRowsProps {
  form: QuickForm;
  options: SongOptionsView | undefined;
  modelId: SongModelId;
  loading: boolean;
  busy: boolean;
  onChange(form: QuickForm): void;
}

const QuickRows = memo(function QuickRows({
  form,
  options,
  modelId,
  loading,
  busy,
  onChange,
}: QuickRowsProps) {
  const disabled = busy || !options;
  const context = useMemo<FieldContext>(
    () => ({ projectKind: "song", variant: "hero", disabled, loading }),
    [disabled, loading],
  );
  const choice = (name: keyof SongLabels, alongWith?: Partial<SongLabels>) => ({
    value: form[name],
    onChange: (label: string) => onChange({ ...form, [name]: label, ...alongWith }),
  });
  return (
    <FieldContext value={context}>
      <div
        aria-busy={loading}
        {...(loading && { role: "status", "aria-label": "Loading song generation parameters" })}
        className="flex flex-col gap-2"
      >
        <SelectRow
          label="Genre"
          options={[SURPRISE, ...byLabel(options?.genres ?? [])]}
          {...choice("genre", WITHOUT_IDEA)}
        />
        <SelectRow
          label="Mood"
          options={[SURPRISE, ...byLabel(options?.moods ?? [])]}
          {...choice("mood", WITHOUT_IDEA)}
        />
        <SelectRow
          label="Tempo"
          options={[SURPRISE, ...(options ? tempoChoices(options, form) : [])]}
          {...choice("tempo")}
        />
        {isLyriaModelId(modelId) ? (
          <LyriaFields
            modelId={modelId}
            settings={form}
            onChange={(change) => onChange({ ...form, ...change })}
          />
        ) : (
          <SelectRow
            label="Length"
            options={options ? lengthChoices(options) : byLabel([{ label: form.length }])}
            {...choice("length")}
          />
        )}
      </div>
    </FieldContext>
  );
});
