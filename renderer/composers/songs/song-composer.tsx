import { memo, useMemo } from "react";
import { STABILITY_MODEL_ID } from "../../../shared/cloud-generation";
import {
  type GenerationMode,
  MAX_PROMPT_LENGTH,
} from "../../../shared/kinds/generated-audio-recipes";
import {
  FIXED_SONG_MODEL,
  type SongModelId,
  songModelsForCloudFeature,
} from "../../../shared/kinds/song-models";
import { isLyriaModelId } from "../../../shared/lyria";
import { Button } from "../../ui/button";
import {
  ComposerNotice,
  DiskSpaceNotice,
  MODELS_LINK,
  SETTINGS_LINK,
  StabilityKeyNotice,
} from "../composer-notices";
import { EditorColumn, PromptRow } from "../editor-column";
import { FieldContext, ModeRow, SelectRow } from "../fields/field-rows";
import { PresetPicker } from "../presets/preset-picker";
import { AudioInputRows } from "./audio-input/audio-input-rows";
import { RecipeRows, TitleRow } from "./song-rows";
import { type SongComposerProps, useSongComposer } from "./use-song-composer";

/** Every field of a song, for a new one or for a further variation. */
export function SongComposer(props: SongComposerProps) {
  const { projectId, cloudGenerationEnabled = false } = props;
  const composer = useSongComposer(props);
  const { fields, presets, catalog, action, canSavePreset } = composer;
  const { mode, modelId } = fields.form;
  const { busy } = action;
  const loading = catalog.status === "loading";

  // The same values and elements as before are not drawn again, so a keystroke costs only itself.
  const context = useMemo<FieldContext>(
    () => ({ projectKind: "song", variant: "editor", disabled: busy, loading: false }),
    [busy],
  );
  const picker = useMemo(
    () => <PresetPicker presets={presets} disabled={busy || loading} canSave={canSavePreset} />,
    [presets, busy, loading, canSavePreset],
  );

  return (
    <EditorColumn
      projectKind="song"
      picker={picker}
      action={action}
      warnings={
        <>
          {catalog.status === "ready" && !composer.hasModel && (
            <MissingModelNotice modelId={modelId} cloudGenerationEnabled={cloudGenerationEnabled} />
          )}
          <DiskSpaceNotice />
        </>
      }
      remedy={
        catalog.status === "failed" && (
          <Button
            variant="link"
            size="sm"
            className="mt-2"
            disabled={busy}
            onClick={composer.reloadOptions}
          >
            Try again
          </Button>
        )
      }
    >
      <FieldContext value={context}>
        <ModeAndModel
          mode={mode}
          modelId={modelId}
          availableModelIds={catalog.options && catalog.availableModelIds}
          cloudGenerationEnabled={cloudGenerationEnabled}
          onModeChange={composer.chooseMode}
          onModelChange={composer.chooseModel}
        />
        {!isLyriaModelId(modelId) && (
          <AudioInputRows audio={composer.audio} optionsLoading={loading} />
        )}
        {projectId === undefined && <TitleRow {...fields} />}
        <PromptRow
          projectKind="song"
          label="Direction"
          maxLength={MAX_PROMPT_LENGTH}
          value={composer.direction}
          disabled={busy}
          onChange={composer.setDirection}
        />
        <RecipeRows {...fields} />
      </FieldContext>
    </EditorColumn>
  );
}

interface ModelChoice {
  modelId: SongModelId;
  cloudGenerationEnabled: boolean;
}

interface ModeAndModelProps extends ModelChoice {
  mode: GenerationMode;
  /** Absent while nobody knows. */
  availableModelIds: readonly string[] | undefined;
  onModeChange(mode: GenerationMode): void;
  onModelChange(modelId: SongModelId): void;
}

const ModeAndModel = memo(function ModeAndModel(props: ModeAndModelProps) {
  const { modelId, availableModelIds, cloudGenerationEnabled } = props;
  const listed = songModelsForCloudFeature(
    cloudGenerationEnabled || modelId !== FIXED_SONG_MODEL.id,
  );
  const options = listed.map(({ id, name }) => {
    const disabled = !availableModelIds?.includes(id);
    return { id, label: disabled && availableModelIds ? `${name} (Unavailable)` : name, disabled };
  });
  return (
    <>
      <ModeRow value={props.mode} onChange={props.onModeChange} />
      <SelectRow
        label="Model"
        description={
          cloudGenerationEnabled
            ? "Choose local generation, Stability, or Google Lyria."
            : `Generate with ${FIXED_SONG_MODEL.name} installed on this Mac.`
        }
        value={modelId}
        options={options}
        onChange={props.onModelChange}
      />
    </>
  );
});

function MissingModelNotice({ modelId, cloudGenerationEnabled }: ModelChoice) {
  if (modelId === STABILITY_MODEL_ID) return cloudGenerationEnabled && <StabilityKeyNotice />;
  return (
    <ComposerNotice tone="warning">
      {isLyriaModelId(modelId) ? (
        <>Enable cloud generation and configure Google in {SETTINGS_LINK}.</>
      ) : (
        <>
          Install {FIXED_SONG_MODEL.name} in {MODELS_LINK} before generating.
        </>
      )}
    </ComposerNotice>
  );
}
