import { and, eq, type SQL, sql } from "drizzle-orm";
import {
  type GeneratedAudioTagRef,
  type GeneratedAudioTagView,
  MAX_PROJECT_TAGS,
  MAX_TAG_NAME_LENGTH,
} from "../../shared/generated-audio";
import { isRfcUuid } from "../../shared/guards";
import {
  CONTROL_OR_FORMAT_CHARACTER,
  codePointLength,
  collapseWhitespace,
} from "../../shared/text";
import { type Database, getDb } from "../db/database";
import type { ProjectTable, TagAssignmentTable, TagTable } from "../db/schema";
import { tagListJson, tagOrder } from "../db/tag-lists";
import { ServiceError } from "../frame/service-error";
import { JOB_OWNERS } from "../inference/jobs/job-owners";
import { type KindTexts, projectNotFound } from "./kind-texts";
import { SAMPLE_TEXTS } from "./samples/sample-texts";
import { SOUND_FX_TEXTS } from "./sound-fx/sound-fx-texts";

export interface NormalizedTagName {
  name: string;
  /** Lower-cased: the identity of a tag within its vocabulary. */
  normalizedName: string;
}

export type TagService = ReturnType<typeof createTagService>;

export class SampleTagServiceError extends ServiceError {
  override name = "SampleTagServiceError";
}

export class SoundFxTagServiceError extends ServiceError {
  override name = "SoundFxTagServiceError";
}

export const sampleTags = createTagService({
  tables: JOB_OWNERS.sample,
  reservedNames: ["all samples", "my creations"],
  libraryName: "Samples",
  projectIdName: "sampleId",
  affectedCountName: "affectedSampleCount",
  texts: SAMPLE_TEXTS,
  TagError: SampleTagServiceError,
});

export const soundFxTags = createTagService({
  tables: JOB_OWNERS["sound-fx"],
  reservedNames: ["all sound fx", "my creations"],
  libraryName: "Sound FX",
  projectIdName: "soundFxId",
  affectedCountName: "affectedSoundFxCount",
  texts: SOUND_FX_TEXTS,
  TagError: SoundFxTagServiceError,
});

export const normalizeSampleTagNames = sampleTags.normalizeNames;

interface TagVocabulary {
  tables: {
    projects: ProjectTable;
    tagTables: { tags: TagTable; assignments: TagAssignmentTable };
  };
  /** Lower-cased. The library page shows filters of these names beside the tags. */
  reservedNames: readonly string[];
  libraryName: string;
  projectIdName: string;
  affectedCountName: string;
  texts: KindTexts;
  TagError: typeof ServiceError;
}

function createTagService(vocabulary: TagVocabulary) {
  const { texts, TagError } = vocabulary;
  const { projects, tagTables } = vocabulary.tables;
  const { tags, assignments } = tagTables;
  const ref = { id: tags.id, name: tags.name };
  const listOrder = tagOrder(tags);

  function normalizeName(value: unknown): NormalizedTagName {
    const invalid = (message: string) => new TagError(400, message, "invalid_tag_name");
    if (typeof value !== "string") throw invalid("Tag name must be a string.");
    if (CONTROL_OR_FORMAT_CHARACTER.test(value)) {
      throw invalid("Tag name cannot contain control characters.");
    }
    const name = collapseWhitespace(value);
    const normalizedName = name.toLowerCase();
    // Lower-casing never shortens a name but may lengthen it (İ), and both forms are stored.
    if (name === "" || codePointLength(normalizedName) > MAX_TAG_NAME_LENGTH) {
      throw invalid(`Tag name must contain between 1 and ${MAX_TAG_NAME_LENGTH} characters.`);
    }
    if (vocabulary.reservedNames.includes(normalizedName)) {
      const message = `“${name}” is reserved for the ${vocabulary.libraryName} library.`;
      throw new TagError(400, message, "reserved_tag_name");
    }
    return { name, normalizedName };
  }

  function normalizeNames(value: unknown, { minimum = 0, maximum = MAX_PROJECT_TAGS } = {}) {
    if (!Array.isArray(value)) throw new TagError(400, "Tags must be an array.", "invalid_tags");
    if (value.length < minimum || value.length > maximum) {
      const message = `Tags must contain between ${minimum} and ${maximum} entries.`;
      throw new TagError(400, message, "invalid_tag_count");
    }
    const names = value.map(normalizeName);
    const repeated = names.find((name, index) => names.findIndex(sameTagAs(name)) < index);
    if (repeated) {
      const message = `Tag names must be unique; “${repeated.name}” appears more than once.`;
      throw new TagError(400, message, "duplicate_tag_name");
    }
    return names;
  }

  async function create(value: unknown): Promise<GeneratedAudioTagView> {
    const name = normalizeName(value);
    const [tag] = await getDb()
      .insert(tags)
      .values(name)
      .onConflictDoNothing({ target: tags.normalizedName })
      .returning();
    if (!tag) throw new TagError(409, `A tag named “${name.name}” already exists.`, "tag_exists");
    return { id: tag.id, name: tag.name, usageCount: 0, createdAt: tag.createdAt.toISOString() };
  }

  async function get(tagId: unknown, db = getDb()) {
    const [tag] = await readViews(db, eq(tags.id, requireId("tagId", tagId)));
    if (!tag) throw new TagError(404, "Tag not found.", "tag_not_found");
    return tag;
  }

  async function listNames() {
    const rows = await getDb().select(ref).from(tags).orderBy(listOrder);
    return rows.map((tag) => tag.name);
  }

  /** Takes the tag out of the vocabulary, and with that off every project. */
  function deleteTag(tagId: unknown) {
    return getDb().transaction(async (tx) => {
      const { id, name, usageCount } = await get(tagId, tx);
      await tx.delete(tags).where(eq(tags.id, id));
      return { tag: { id, name }, [vocabulary.affectedCountName]: usageCount };
    });
  }

  async function listAssignments(projectId: string, db = getDb()) {
    requireId(vocabulary.projectIdName, projectId);
    if ((await db.$count(projects, eq(projects.id, projectId))) === 0) {
      throw projectNotFound({ ...texts, ProjectError: TagError });
    }
    return db
      .select(ref)
      .from(assignments)
      .innerJoin(tags, eq(tags.id, assignments.tagId))
      .where(eq(assignments.projectId, projectId))
      .orderBy(listOrder);
  }

  function assign(projectId: string, tagId: unknown) {
    return changeAssignment(projectId, tagId, async (tx, tag, held) => {
      if (held.some(({ id }) => id === tag.id)) {
        const message = `That tag is already assigned to this ${texts.item}.`;
        throw new TagError(409, message, "tag_already_assigned");
      }
      if (held.length >= MAX_PROJECT_TAGS) {
        const message = `A ${texts.item} can have at most ${MAX_PROJECT_TAGS} tags.`;
        throw new TagError(409, message, `${texts.code}_tag_limit`);
      }
      await tx.insert(assignments).values({ projectId, tagId: tag.id });
    });
  }

  function removeAssignment(projectId: string, tagId: unknown) {
    return changeAssignment(projectId, tagId, async (tx, tag, held) => {
      if (!held.some(({ id }) => id === tag.id)) {
        const message = `That tag is not assigned to this ${texts.item}.`;
        throw new TagError(404, message, "tag_assignment_not_found");
      }
      await tx
        .delete(assignments)
        .where(and(eq(assignments.projectId, projectId), eq(assignments.tagId, tag.id)));
    });
  }

  /**
   * Gives a project as many of the named tags as it has room for, and answers those it gained.
   * A name that the vocabulary knows takes the existing tag, in its stored spelling.
   */
  async function link(tx: Database, projectId: string, names: readonly NormalizedTagName[]) {
    if (names.length === 0) return [];
    const held = new Set((await listAssignments(projectId, tx)).map(({ id }) => id));
    const gained = new Set<string>();
    for (const { name, normalizedName } of names) {
      if (held.size >= MAX_PROJECT_TAGS) break;
      const [tag] = await tx
        .insert(tags)
        .values({ name, normalizedName })
        .onConflictDoUpdate({ target: tags.normalizedName, set: { normalizedName } })
        .returning(ref);
      if (!tag || held.has(tag.id)) continue;
      await tx.insert(assignments).values({ projectId, tagId: tag.id });
      held.add(tag.id);
      gained.add(tag.id);
    }
    return (await listAssignments(projectId, tx)).filter(({ id }) => gained.has(id));
  }

  /** A query to join: the id of each project that has tags, and those tags as a JSON list. */
  const byProject = sql`
    select ${assignments.projectId}, ${tagListJson(tags)}
    from ${assignments} join ${tags} on ${tags.id} = ${assignments.tagId}
    group by ${assignments.projectId}`;

  async function changeAssignment(
    projectId: string,
    tagId: unknown,
    change: (
      tx: Database,
      tag: GeneratedAudioTagRef,
      held: GeneratedAudioTagRef[],
    ) => Promise<void>,
  ): Promise<GeneratedAudioTagRef> {
    requireId(vocabulary.projectIdName, projectId);
    requireId("tagId", tagId);
    return getDb().transaction(async (tx) => {
      const held = await listAssignments(projectId, tx);
      const { id, name } = await get(tagId, tx);
      await change(tx, { id, name }, held);
      return { id, name };
    });
  }

  async function readViews(db: Database, filter?: SQL): Promise<GeneratedAudioTagView[]> {
    const usageCount = db.$count(assignments, eq(assignments.tagId, tags.id));
    const rows = await db
      .select({ ...ref, usageCount, createdAt: tags.createdAt })
      .from(tags)
      .where(filter)
      .orderBy(listOrder);
    return rows.map((row) => ({ ...row, createdAt: row.createdAt.toISOString() }));
  }

  function requireId(name: string, value: unknown) {
    if (!isRfcUuid(value)) throw new TagError(400, `${name} is invalid.`, "invalid_id");
    return value;
  }

  return {
    normalizeName,
    normalizeNames,
    create,
    get,
    list: () => readViews(getDb()),
    listNames,
    delete: deleteTag,
    listAssignments,
    assign,
    removeAssignment,
    link,
    byProject,
  };
}

export function sameTagAs({ normalizedName }: NormalizedTagName) {
  return (other: NormalizedTagName) => other.normalizedName === normalizedName;
}
