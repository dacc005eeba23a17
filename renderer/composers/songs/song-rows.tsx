import { memo } from "react";
import { MAX_TITLE_LENGTH } from "../../../shared/generated-audio";
import { MUSICAL_KEY_OPTIONS } from "../../../shared/kinds/model-parameters";
import type { SongRecipeField } from "../../../shared/kinds/song-recipes";
import type { SongOptionsView } from "../../../shared/kinds/song-views";
import { isLyriaModelId } from "../../../shared/lyria";
import type { FieldLabel } from "../fields/field-label";
import { SelectRow, TextRow } from "../fields/field-rows";
import { LyriaFields } from "../fields/lyria-fields";
import { DRAWN_SEED_HINT } from "../kinds/advanced-fields";
import { byLabel, lengthChoices, tempoChoices } from "./choice-lists";
import { QwenToggle } from "./qwen-toggle";
import { SearchableChoice } from "./searchable-choice";
import { compatibleSimpleSongChoices } from "./song-choices";
import { type SongLabels, SURPRISE_LABEL } from "./song-draft";
import {
  clampSongAdvancedNumber,
  SONG_ADVANCED_NUMBER_BOUNDS,
  type SongForm,
  type SongNumberField,
  withAdvancedText,
  withChoices,
  withTitle,
} from "./song-form";
import type { SongFields } from "./use-song-composer";

export const TitleRow = memo(function TitleRow(fields: SongFields) {
  const { form, edit } = fields;
  return (
    <TextRow
      label="Title"
      value={form.title}
      input={{ maxLength: MAX_TITLE_LENGTH }}
      action={fillToggle(fields, "title", "title", form.title)}
      onChange={(title) => edit((old) => withTitle(old, title))}
    />
  );
});

/** Everything below the direction. */
export const RecipeRows = memo(function RecipeRows(fields: SongFields) {
  const { form, options, edit } = fields;
  return (
    <>
      {isLyriaModelId(form.modelId) && (
        <LyriaFields
          modelId={form.modelId}
          settings={form}
          onChange={(change) => edit((old) => ({ ...old, ...change }))}
        />
      )}
      {form.mode === "advanced"
        ? shownAdvancedFields(form).map((field) => (
            <AdvancedRow key={field} field={field} {...fields} />
          ))
        : options && <SimpleRows {...fields} options={options} />}
    </>
  );
});

function SimpleRows({ form, options, edit }: SongFields & { options: SongOptionsView }) {
  const { subgenres, styles } = compatibleSimpleSongChoices(options, form);
  const choice = (name: keyof SongLabels, alongWith?: Partial<SongLabels>) => ({
    value: form[name],
    onChange: (label: string) =>
      edit((old) => withChoices(options, old, { [name]: label, ...alongWith })),
  });
  return (
    <>
      <SearchableChoice
        label="Genre"
        options={byLabel(options.genres)}
        {...choice("genre", { subgenre: SURPRISE_LABEL })}
      />
      <SearchableChoice label="Subgenre" options={byLabel(subgenres)} {...choice("subgenre")} />
      <SearchableChoice label="Style" options={byLabel(styles)} {...choice("style")} />
      <SearchableChoice label="Mood" options={byLabel(options.moods)} {...choice("mood")} />
      <SearchableChoice label="Tempo" options={tempoChoices(options, form)} {...choice("tempo")} />
      <SearchableChoice label="Key" options={options.musicalKeys} {...choice("musicalKey")} />
      {!isLyriaModelId(form.modelId) && (
        <SearchableChoice
          label="Length"
          options={lengthChoices(options)}
          includeSurprise={false}
          {...choice("length")}
        />
      )}
    </>
  );
}

/** In the order of the form. */
const ADVANCED_LABELS: Record<SongRecipeField, FieldLabel> = {
  duration: "Duration",
  format: "Format",
  genre: "Genre",
  subgenre: "Subgenre",
  style: "Style",
  mood: "Mood",
  tempo: "Tempo (BPM)",
  musicalKey: "Key",
  instruments: "Instruments",
  production: "Production",
  recordingMedium: "Medium",
  effects: "Effects",
  seed: "Seed",
};

const NO_KEY = { id: "none", label: "None" };

function shownAdvancedFields({ modelId, vocalArrangement }: SongForm) {
  const voicesOnly = vocalArrangement === "a-cappella" ? ["format", "instruments"] : [];
  const hidden = isLyriaModelId(modelId) ? ["duration", "seed", ...voicesOnly] : [];
  return (Object.keys(ADVANCED_LABELS) as SongRecipeField[]).filter(
    (field) => !hidden.includes(field),
  );
}

function AdvancedRow({ field, ...fields }: SongFields & { field: SongRecipeField }) {
  const label = ADVANCED_LABELS[field];
  const drawnSeed = field === "seed" ? fields.form.drawnSeed : undefined;
  const value = drawnSeed ?? fields.form.advanced[field];
  const onChange = (text: string) => fields.edit((old) => withAdvancedText(old, field, text));
  const row = { label, value, onChange, action: fillToggle(fields, field, label, value) };

  if (field === "musicalKey") {
    // A list, because nobody can type the host's ♯ and ♭.
    return (
      <SelectRow
        {...row}
        options={[NO_KEY, ...MUSICAL_KEY_OPTIONS]}
        onChange={(id) => onChange(id === NO_KEY.id ? "" : id)}
      />
    );
  }
  if (!isNumberField(field)) {
    return (
      <TextRow {...row} rows={field === "instruments" || field === "effects" ? 2 : undefined} />
    );
  }
  const onBlur = () => {
    const clamped = `${clampSongAdvancedNumber(field, value) ?? ""}`;
    if (clamped !== value) onChange(clamped);
  };
  return (
    <TextRow
      {...row}
      unit={field === "duration" ? "s" : drawnSeed && DRAWN_SEED_HINT}
      input={{
        type: "number",
        inputMode: "numeric",
        ...SONG_ADVANCED_NUMBER_BOUNDS[field],
        onBlur,
      }}
    />
  );
}

function isNumberField(field: SongRecipeField): field is SongNumberField {
  return field in SONG_ADVANCED_NUMBER_BOUNDS;
}

function fillToggle(
  { form, edit }: SongFields,
  fill: keyof SongForm["fills"],
  name: string,
  value: string,
) {
  if (form.mode !== "advanced" || isLyriaModelId(form.modelId)) return undefined;
  return (
    <QwenToggle
      field={name}
      enabled={form.fills[fill] === true}
      manualValuePresent={value.trim() !== ""}
      onChange={(enabled) => edit((old) => ({ ...old, fills: { ...old.fills, [fill]: enabled } }))}
    />
  );
}
