import { randomUUID } from "node:crypto";
import { eq, sql } from "drizzle-orm";
import { isRfcUuid } from "../../../shared/guards";
import {
  type GeneratedAudioPreset,
  MAX_PRESET_NAME_LENGTH,
} from "../../../shared/kinds/generated-audio-presets";
import {
  CONTROL_OR_FORMAT_CHARACTER,
  codePointLength,
  collapseWhitespace,
} from "../../../shared/text";
import { getDb, isUniqueViolation } from "../../db/database";
import type { samplePresets, songPresets, soundFxPresets, tonePresets } from "../../db/schema";
import { isStorableText } from "../../frame/storable-text";
import { GeneratedAudioPresetError } from "./draft-fields";

/** A kind's presets. Every argument is outside input, and every operation is one statement. */
export interface PresetStore<Draft = unknown> {
  list(): Promise<GeneratedAudioPreset<Draft>[]>;
  create(name: unknown, draft: unknown): Promise<GeneratedAudioPreset<Draft>>;
  /** Replaces the whole draft. A name never changes. */
  update(id: unknown, draft: unknown): Promise<GeneratedAudioPreset<Draft>>;
  delete(id: unknown): Promise<void>;
}

type PresetTable =
  typeof samplePresets | typeof soundFxPresets | typeof tonePresets | typeof songPresets;
type DraftColumns<Table extends PresetTable> = Omit<
  Table["$inferSelect"],
  "id" | "name" | "normalizedName" | "createdAt" | "updatedAt"
>;

interface PresetKind<Table extends PresetTable, Draft> {
  label: string;
  table: Table;
  parseDraft(value: unknown): Draft;
  toColumns(draft: Draft): DraftColumns<Table>;
  fromRow(row: Table["$inferSelect"]): Draft;
}

export function createPresetStore<Table extends PresetTable, Draft>(
  kind: PresetKind<Table, Draft>,
): PresetStore<Draft>;
// The signature above holds a kind's functions against its own table; the body needs only what
// all the tables share.
export function createPresetStore({
  label,
  table,
  parseDraft,
  toColumns,
  fromRow,
}: PresetKind<PresetTable, unknown>): PresetStore {
  const notFound = () =>
    new GeneratedAudioPresetError(404, `${label} preset not found.`, "preset_not_found");

  function toPreset(row: PresetTable["$inferSelect"] | undefined) {
    if (!row) throw notFound();
    const { id, name, createdAt, updatedAt } = row;
    return {
      id,
      name,
      draft: fromRow(row),
      createdAt: createdAt.toISOString(),
      updatedAt: updatedAt.toISOString(),
    };
  }

  return {
    async list() {
      const rows = await getDb()
        .select()
        .from(table)
        .orderBy(sql`lower(${table.name})`, table.name, table.id);
      return (rows as PresetTable["$inferSelect"][]).map(toPreset);
    },

    async create(name, draft) {
      const names = presetName(name);
      const values = { id: randomUUID(), ...names, ...toColumns(parseDraft(draft)) };
      try {
        const [row] = await getDb().insert(table).values(values).returning();
        return toPreset(row);
      } catch (error) {
        if (!isUniqueViolation(error)) throw error;
        const message = `A ${label} preset named “${names.name}” already exists.`;
        throw new GeneratedAudioPresetError(409, message, "preset_name_conflict");
      }
    },

    async update(id, draft) {
      const isThisPreset = eq(table.id, presetId(id));
      const values = { ...toColumns(parseDraft(draft)), updatedAt: sql`now()` };
      const [row] = await getDb().update(table).set(values).where(isThisPreset).returning();
      return toPreset(row);
    },

    async delete(id) {
      const [row] = await getDb()
        .delete(table)
        .where(eq(table.id, presetId(id)))
        .returning();
      if (!row) throw notFound();
    },
  };
}

function presetName(value: unknown) {
  const refusal = (message: string) =>
    new GeneratedAudioPresetError(400, message, "invalid_preset_name");
  if (
    typeof value !== "string" ||
    CONTROL_OR_FORMAT_CHARACTER.test(value) ||
    !isStorableText(value)
  ) {
    throw refusal("Preset name must be text without control characters.");
  }
  const name = collapseWhitespace(value.normalize("NFKC"));
  const normalizedName = name.toLowerCase();
  // Lower-casing never shortens a name, and lengthens some: "İ" becomes two code points.
  if (name === "" || codePointLength(normalizedName) > MAX_PRESET_NAME_LENGTH) {
    throw refusal(`Preset name must contain between 1 and ${MAX_PRESET_NAME_LENGTH} characters.`);
  }
  return { name, normalizedName };
}

function presetId(value: unknown) {
  if (isRfcUuid(value)) return value;
  throw new GeneratedAudioPresetError(400, "Preset identifier is invalid.", "invalid_id");
}
