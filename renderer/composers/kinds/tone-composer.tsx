import { MUSIC_ADVANCED_FIELDS } from "../../../shared/kinds/generated-audio-presets";
import { toneQuickRecipesForType } from "../../../shared/kinds/quick-recipes";
import {
  preferredToneModel,
  toneModelParameters,
  toneTypeOptionsForModel,
} from "../../../shared/kinds/tone-models";
import {
  routeToneModelForType,
  TONE_MODEL_IDS,
  TONE_TYPE_OPTIONS,
  toneTypeDefinition,
} from "../../../shared/kinds/tone-types";
import { createComposer } from "../composer";
import type { ComposerKind, Recipe, RowsProps } from "../composer-kind";
import { MODELS_LINK, SETTINGS_LINK } from "../composer-notices";
import { SegmentedRow, SelectRow } from "../fields/field-rows";
import { getStabilitySettings } from "../model-offer";
import { advancedFromRecipe, advancedRequest, emptyAdvanced } from "./advanced-fields";
import { AdvancedRows, DurationRow, KeyRow, TempoRow } from "./common-rows";
import {
  DEFAULT_TONE_SETTINGS,
  toneBounds,
  toneSettingsOf,
  withToneModel,
  withToneType,
} from "./tone-recipe";

const TONE_KIND: ComposerKind<"tone"> = {
  projectKind: "tone",
  defaults: {
    mode: "simple",
    modelId: null,
    ...DEFAULT_TONE_SETTINGS,
    musicalKey: "C major",
    advanced: emptyAdvanced(MUSIC_ADVANCED_FIELDS),
  },
  texts: {
    generate: "Generate tone",
    title: (recipe) => `Describe a ${nounOf(recipe)}`,
    promptLabel: "Describe what to generate",
    promptPlaceholder: (recipe) => `A bright marimba ${nounOf(recipe)} with an immediate hook…`,
    variationPlaceholder: "A brighter, more percussive variation…",
    loadingParameters: "Loading generation parameters",
    installModel: (cloud) => (
      <>
        Install a Stable Audio model in {MODELS_LINK}
        {cloud && <> or configure Stability in {SETTINGS_LINK}</>} to generate.
      </>
    ),
  },

  modelIds: TONE_MODEL_IDS,
  modelParameters: toneModelParameters,
  loadCloudStatus: getStabilitySettings,
  preferredModel: (offer) => preferredToneModel(offer.modelIds),
  keepsCloudModel: false,
  modelChoiceCounts: false,
  withModelDefaults: (recipe) => ({ ...recipe, ...DEFAULT_TONE_SETTINGS }),
  withModel: withToneModel,

  ideas: ({ type }) => IDEAS[type],
  ideaModel: ({ type }, offer) => routeToneModelForType(type, offer.modelIds),

  fromDraft: (draft) => ({ ...toneSettingsOf(draft), advanced: draft.advanced }),
  fromVariation: ({ toneRecipe: stored }) => ({
    ...toneSettingsOf(stored),
    advanced: advancedFromRecipe(MUSIC_ADVANCED_FIELDS, stored),
  }),
  // Simple mode hides tempo and key, and sends them all the same.
  buildRequest: (draft) => ({
    prompt: draft.prompt,
    ...toneSettingsOf(draft),
    ...advancedRequest(MUSIC_ADVANCED_FIELDS, draft),
  }),

  LeadingRow: RingtoneOrAlarm,
  Rows: ToneRows,
};

export const ToneComposer = createComposer(TONE_KIND);

const IDEAS = {
  ringtone: toneQuickRecipesForType("ringtone"),
  alarm: toneQuickRecipesForType("alarm"),
};

const STYLE_LABELS = {
  immediate: "Immediate",
  "short-intro": "Short intro",
  clean: "Clean",
  loopable: "Loopable",
};

function nounOf({ type }: Recipe<"tone">) {
  return toneTypeDefinition(type).label.toLowerCase();
}

/** The wide form has no model row: there the model follows the type. */
function RingtoneOrAlarm({ recipe, offer, change }: RowsProps<"tone">) {
  const modelFor = (type: Recipe<"tone">["type"]) => routeToneModelForType(type, offer.modelIds);
  return (
    <SegmentedRow
      label="Type"
      name="Tone type"
      value={recipe.type}
      options={TONE_TYPE_OPTIONS.map((option) => ({ ...option, disabled: !modelFor(option.id) }))}
      onChange={(type) => {
        const modelId = modelFor(type);
        if (modelId) change((old) => withToneType(withToneModel(old, modelId), type));
      }}
    />
  );
}

function ToneRows({ recipe, modelId, wide, change }: RowsProps<"tone">) {
  const type = toneTypeDefinition(recipe.type);
  const isAdvanced = recipe.mode === "advanced";
  return (
    <>
      {!wide && (
        <SelectRow
          label="Type"
          value={recipe.type}
          options={toneTypeOptionsForModel(modelId)}
          onChange={(id) => change((old) => withToneType(old, id))}
        />
      )}
      <SegmentedRow
        label="Opening"
        name="Tone opening"
        value={recipe.openingStyle}
        options={type.allowedOpeningStyles.map((id) => ({ id, label: STYLE_LABELS[id] }))}
        onChange={(openingStyle) => change({ openingStyle })}
      />
      <SegmentedRow
        label="Ending"
        name="Tone ending"
        value={recipe.endingStyle}
        options={type.allowedEndingStyles.map((id) => ({ id, label: STYLE_LABELS[id] }))}
        onChange={(endingStyle) => change({ endingStyle })}
      />
      {isAdvanced && (
        <KeyRow value={recipe.musicalKey} onChange={(musicalKey) => change({ musicalKey })} />
      )}
      <DurationRow
        bounds={toneBounds(modelId, recipe.type)}
        value={recipe.durationSeconds}
        onChange={(durationSeconds) => change({ durationSeconds })}
      />
      {isAdvanced && (
        <>
          <TempoRow
            model={toneModelParameters(modelId)}
            value={recipe.tempoBpm}
            onChange={(tempoBpm) => change({ tempoBpm })}
          />
          <AdvancedRows
            fields={MUSIC_ADVANCED_FIELDS}
            formatHint="Band"
            recipe={recipe}
            change={change}
          />
        </>
      )}
    </>
  );
}
