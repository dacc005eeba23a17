// The one body of the three instruments' stores. What an instrument keeps is a table of fields.
import { asc, eq } from "drizzle-orm";
import { hasExactKeys, isRfcUuid } from "../../shared/guards";
import {
  MAX_COLOR_INDEX,
  MIDI_INPUT_MODES,
  type PromptNode,
  type PromptSurface,
} from "../../shared/instruments/instrument-settings";
import { MAX_LIVE_PROMPTS } from "../../shared/instruments/live-prompts";
import { type Database, getDb } from "../db/database";
import type {
  colliderPromptNodes,
  colliderSettings,
  jamSettings,
  vorelPromptNodes,
  vorelSettings,
} from "../db/tables/instruments";
import type { ServiceError } from "../frame/service-error";
import { type FieldCheck, liveFieldChecks } from "../inference/live/live-fields";

/**
 * Both stores address the settings row by this id. They update it but never insert it, so a
 * missing row is answered with a 404.
 */
const SETTINGS_ID = 1;
const RESET_ADVICE = "; reset the development database";

export type InstrumentErrorClass = new (
  status: number,
  message: string,
  code: string,
) => ServiceError;

/** A check for each field, in the order of the view and of the refusals. */
type FieldTable<Shape> = { [Field in keyof Shape]: FieldCheck<Shape[Field]> };
type Columns = Record<string, unknown>;

interface MidiInput {
  midiInputMode: string;
  selectedMidiSourceId: string | null;
}

/**
 * Builds the field checks so that refusals made through `invalid` carry the instrument's own error
 * class, status 400 and the code "validation".
 */
export function storeChecks(StoreError: InstrumentErrorClass) {
  const invalid = (sentence: string) => new StoreError(400, sentence, "validation");
  const check = liveFieldChecks(invalid);
  return {
    ...check,
    invalid,
    unit: check.amount({ min: 0, max: 1 }),
    midiInputMode: check.choice(MIDI_INPUT_MODES, '"computer", "midi", or "off"'),
    // The value must first be an integer from 2048 to 8192 and then pass the general check as
    // well. This entry replaces the spread one of the same name, while `check.bufferFrames` still
    // means the general check.
    bufferFrames: (field: string, value: unknown) =>
      check.bufferFrames(field, check.integerBetween(field, value, 2048, 8192)),
  };
}

/**
 * The keys of `fields` do three jobs: they pick the columns a read returns, the names a change may
 * hold, and the order in which values are checked.
 */
export function createSettingsStore<View extends MidiInput>(store: {
  title: string;
  StoreError: InstrumentErrorClass;
  table: typeof jamSettings | typeof colliderSettings | typeof vorelSettings;
  fields: FieldTable<View>;
  /** The fields whose columns have another name. */
  columns?: Partial<Record<keyof View, string>>;
  /** A rule across fields, asked about the settings as they would be. */
  checkResult?: (settings: View) => void;
}) {
  const { title, StoreError, table, fields } = store;
  const { invalid, requireRecord } = storeChecks(StoreError);
  const names = Object.keys(fields) as (keyof View & string)[];
  // Names without an entry are their own column: "topK" stays "topK", while "selectedMidiSourceId"
  // becomes "selectedMidiSourceUid". The store's own `columns` come last and win.
  const renamed: Columns = { selectedMidiSourceId: "selectedMidiSourceUid", ...store.columns };
  const columnOf = (name: string) => String(renamed[name] ?? name);

  // The parameter lets `update` read through its open transaction. The returned store hides it
  // from callers.
  async function get(db: Database = getDb()): Promise<View> {
    const [row]: Columns[] = await db.select().from(table).where(eq(table.id, SETTINGS_ID));
    if (!row)
      throw new StoreError(404, `${title} settings are unavailable${RESET_ADVICE}`, "not_found");
    const view = {} as View;
    for (const name of names) view[name] = row[columnOf(name)] as View[typeof name];
    return view;
  }

  function parseChange(body: unknown) {
    const given = requireRecord("settings", body);
    // Unknown names are refused before any value is checked, so a misspelt setting is not silently
    // dropped. `hasOwn` keeps inherited names such as "toString" from passing.
    const unknown = Object.keys(given).find((name) => !Object.hasOwn(fields, name));
    if (unknown !== undefined) throw invalid(`Unknown ${title} setting: ${unknown}`);
    if (Object.keys(given).length === 0)
      throw invalid(`PATCH requires at least one ${title} setting`);

    const change: Partial<View> = {};
    // Follows the table's order, not the body's, so the same bad body gets the same first refusal
    // however its keys are arranged. A key that is present with null still goes to its check.
    for (const name of names) if (name in given) change[name] = fields[name](name, given[name]);
    const leavesMidi = change.midiInputMode !== undefined && change.midiInputMode !== "midi";
    // Leaving MIDI also clears the stored source, or the rule in `update` would refuse a bare {
    // midiInputMode: "off" }. The null stands before the spread, so a source sent in the same body
    // survives and is refused there.
    return leavesMidi ? { selectedMidiSourceId: null, ...change } : change;
  }

  async function update(body: unknown): Promise<View> {
    const change = parseChange(body);
    return getDb().transaction(async (tx) => {
      // Rules across fields look at the stored settings with the change laid over them. A source
      // sent alone is therefore accepted if the stored mode is already "midi".
      const settings: View = { ...(await get(tx)), ...change };
      store.checkResult?.(settings);
      if (settings.selectedMidiSourceId !== null && settings.midiInputMode !== "midi") {
        throw invalid("selectedMidiSourceId requires midiInputMode to be midi");
      }
      // Only the changed fields are written, under their column names, although the caller gets
      // the whole merged view back.
      const columns = Object.entries(change).map(([name, value]) => [columnOf(name), value]);
      await tx
        .update(table)
        .set({ ...Object.fromEntries(columns), updatedAt: new Date() })
        .where(eq(table.id, SETTINGS_ID));
      return settings;
    });
  }

  return { get: () => get(), update };
}

/**
 * Keeps the listener on the settings row and the prompts as the whole content of `nodeTable`. A
 * put replaces the entire surface; there is no change to a single prompt.
 */
export function createSurfaceStore<Node extends PromptNode>(store: {
  title: string;
  StoreError: InstrumentErrorClass;
  settingsTable: typeof colliderSettings | typeof vorelSettings;
  nodeTable: typeof colliderPromptNodes | typeof vorelPromptNodes;
  /** What a node has beside the common fields. */
  ownFields: FieldTable<Omit<Node, keyof PromptNode>>;
  minimumPrompts: number;
  texts: { promptCount: string; noSettings: string; brokenSurface: string };
}) {
  const { title, StoreError, settingsTable, nodeTable, minimumPrompts, texts } = store;
  const check = storeChecks(StoreError);
  const notFound = (message: string) => new StoreError(404, message, "not_found");
  const fitsCount = (list: unknown[]) =>
    list.length >= minimumPrompts && list.length <= MAX_LIVE_PROMPTS;

  const pointFields = { x: check.unit, y: check.unit };
  const nodeFields = {
    id(field, value) {
      // Lower case makes two spellings of one UUID equal, which the duplicate check in `parse` and
      // the search for `createdAt` in `replace` rely on.
      if (isRfcUuid(value)) return value.toLowerCase();
      throw check.invalid(`${field} must be an RFC UUID`);
    },
    order: (field, value) => check.integerBetween(field, value, 0, MAX_LIVE_PROMPTS - 1),
    promptText: check.promptText,
    ...store.ownFields,
    ...pointFields,
    colorIndex: (field, value) => check.integerBetween(field, value, 0, MAX_COLOR_INDEX),
  } satisfies FieldTable<PromptNode> as FieldTable<Node>;

  function exactRecord(name: string, value: unknown, keys: string[]) {
    const record = check.requireRecord(name, value);
    if (hasExactKeys(record, keys)) return record;
    throw check.invalid(`${name} must contain only ${keys.toSorted().join(", ")}`);
  }

  function parseFields<Shape>(name: string, value: unknown, fields: FieldTable<Shape>) {
    const record = exactRecord(name, value, Object.keys(fields));
    const checks = Object.entries<FieldCheck<unknown>>(fields);
    // The result is built from what the checks return, so normalized values such as the lower-case
    // id move on. The prefix gives refusals a path like prompts[2].x.
    return Object.fromEntries(
      checks.map(([key, checkField]) => [key, checkField(`${name}.${key}`, record[key])]),
    ) as Shape;
  }

  function parse(body: unknown): PromptSurface<Node> {
    const { listener, prompts } = exactRecord("surface", body, ["listener", "prompts"]);
    if (!Array.isArray(prompts)) throw check.invalid("surface.prompts must be an array");
    if (!fitsCount(prompts))
      throw check.invalid(`surface.prompts must contain ${texts.promptCount} text prompts`);

    const nodes = prompts.map((entry, index) =>
      parseFields(`prompts[${index}]`, entry, nodeFields),
    );
    for (const [index, node] of nodes.entries()) {
      for (const key of ["id", "order"] as const) {
        // `findIndex` gives the first node with this value, at the latest the node itself. For
        // orders 0, 1, 1 the node at index 2 finds index 1, which is smaller, so it is a
        // duplicate.
        if (nodes.findIndex((other) => other[key] === node[key]) < index) {
          throw check.invalid(`Duplicate prompt ${key}: ${node[key]}`);
        }
      }
    }
    // After the duplicate check the orders are distinct integers from 0 up, so if all are below
    // the count they must be exactly 0 to count - 1. Two prompts with orders 0 and 2 fail because
    // 2 >= 2.
    if (nodes.some(({ order }) => order >= nodes.length)) {
      throw check.invalid("surface prompt orders must be contiguous from 0");
    }
    return {
      listener: parseFields("surface.listener", listener, pointFields),
      prompts: nodes.toSorted((a, b) => a.order - b.order),
    };
  }

  function get(): Promise<PromptSurface<Node>> {
    return getDb().transaction(async (tx) => {
      const [listener] = await tx
        .select({ x: settingsTable.listenerX, y: settingsTable.listenerY })
        .from(settingsTable)
        .where(eq(settingsTable.id, SETTINGS_ID));
      if (!listener) throw notFound(texts.noSettings + RESET_ADVICE);
      const rows = await tx.select().from(nodeTable).orderBy(asc(nodeTable.sortOrder));
      // A stored prompt count outside the limits is reported as a missing surface, not trimmed or
      // filled up.
      if (!fitsCount(rows)) throw notFound(texts.brokenSurface + RESET_ADVICE);
      // Takes the timestamps off and turns `sortOrder` back into `order`, the reverse of the
      // mapping in `replace`.
      const prompts = rows.map(({ id, sortOrder, createdAt: _, updatedAt: __, ...look }) => ({
        id,
        order: sortOrder,
        ...look,
      }));
      return { listener, prompts: prompts as unknown as Node[] };
    });
  }

  /** `settings` are further columns of the settings row, written in the same step. */
  async function replace(surface: PromptSurface<Node>, settings: Columns = {}) {
    const now = new Date();
    await getDb().transaction(async (tx) => {
      const updated = await tx
        .update(settingsTable)
        .set({
          ...settings,
          listenerX: surface.listener.x,
          listenerY: surface.listener.y,
          updatedAt: now,
        })
        .where(eq(settingsTable.id, SETTINGS_ID))
        .returning({ id: settingsTable.id });
      // No returned row means that nothing was updated. Throwing here rolls the transaction back
      // before any prompt is deleted.
      if (updated.length === 0) throw notFound(`${title} settings are unavailable`);

      // Clears the whole table, and the returned rows are the only source left for the old
      // creation times.
      const before = await tx
        .delete(nodeTable)
        .returning({ id: nodeTable.id, createdAt: nodeTable.createdAt });
      // A prompt whose id was there before keeps its `createdAt`; a new id gets `now`.
      const rows = surface.prompts.map(({ order, ...node }) => ({
        ...node,
        sortOrder: order,
        createdAt: before.find(({ id }) => id === node.id)?.createdAt ?? now,
        updatedAt: now,
      }));
      // Drizzle throws when `values` receives an empty list.
      if (rows.length > 0) await tx.insert(nodeTable).values(rows);
    });
    return surface;
  }

  return { get, replace, put: async (body: unknown) => replace(parse(body)) };
}
