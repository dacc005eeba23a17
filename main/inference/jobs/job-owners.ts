/*
 * Maps each project kind to its tables and to the job column that refers to its variations. The
 * rest of the job code looks tables up here instead of branching on the kind. The two functions
 * convert between the separate reference columns of a job and a single pair of kind and variation
 * id.
 */
import {
  GENERATED_AUDIO_PROJECT_KINDS,
  type GeneratedAudioProjectKind,
} from "../../../shared/generated-audio";
import * as schema from "../../db/schema";

/** Where the projects and variations of each kind are stored, and how a job points at them. */
export const JOB_OWNERS = {
  sample: {
    variationField: "sampleVariationId",
    variations: schema.sampleVariations,
    projects: schema.sampleProjects,
    tagTables: { tags: schema.sampleTags, assignments: schema.sampleTagAssignments },
  },
  "sound-fx": {
    variationField: "soundFxVariationId",
    variations: schema.soundFxVariations,
    projects: schema.soundFxProjects,
    tagTables: { tags: schema.soundFxTags, assignments: schema.soundFxTagAssignments },
  },
  tone: {
    variationField: "toneVariationId",
    variations: schema.toneVariations,
    projects: schema.toneProjects,
    tagTables: null,
  },
  song: {
    variationField: "songVariationId",
    variations: schema.songVariations,
    projects: schema.songProjects,
    tagTables: null,
  },
} as const satisfies Record<GeneratedAudioProjectKind, unknown>;

type VariationField = (typeof JOB_OWNERS)[GeneratedAudioProjectKind]["variationField"];

/** At most one member is set; none for a standalone job. */
export type OwnerReference = { [Field in VariationField]?: string | null };

export interface JobOwner {
  kind: GeneratedAudioProjectKind;
  variationId: string;
}

/**
 * The first set column in the order of the kinds wins, so a second one would go unnoticed. Null
 * and undefined both count as unset.
 */
export function ownerDescriptor(reference: OwnerReference): JobOwner | null {
  for (const kind of GENERATED_AUDIO_PROJECT_KINDS) {
    const variationId = reference[JOB_OWNERS[kind].variationField];
    if (variationId) return { kind, variationId };
  }
  return null;
}

export function ownerReference(
  kind: GeneratedAudioProjectKind | null,
  variationId: string | null,
): OwnerReference {
  // For "tone" and id "v1" this gives { toneVariationId: "v1" }. Without a kind no column is named
  // at all.
  return kind ? { [JOB_OWNERS[kind].variationField]: variationId } : {};
}
