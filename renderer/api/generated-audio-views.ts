import type { GeneratedAudioProjectKind, GeneratedAudioTagRef } from "../../shared/generated-audio";
import type {
  SampleProjectSummary,
  SampleVariationView,
  SoundFxProjectSummary,
  SoundFxVariationView,
  ToneProjectSummary,
  ToneVariationView,
} from "../../shared/kinds/generated-audio-views";
import type { SongProjectSummary, SongVariationView } from "../../shared/kinds/song-views";

// The API names a few things differently for each kind. These mappers even that out, so that a
// page can read `projectId`, `initialPrompt`, `tags` and `tempoBpm` without asking for the kind.

type Kind = GeneratedAudioProjectKind;

export interface ApiShapes {
  sample: { summary: SampleProjectSummary; variation: SampleVariationView };
  "sound-fx": { summary: SoundFxProjectSummary; variation: SoundFxVariationView };
  tone: { summary: ToneProjectSummary; variation: ToneVariationView };
  song: { summary: SongProjectSummary; variation: SongVariationView };
}

export type ApiProject<K extends Kind> = ApiShapes[K]["summary"] & {
  variations: ApiShapes[K]["variation"][];
};

interface PageShapes {
  sample: PageShape<typeof toSampleProjectSummary, typeof toSampleVariationView>;
  "sound-fx": PageShape<typeof toSoundFxProjectSummary, typeof toSoundFxVariationView>;
  tone: PageShape<typeof toToneProjectSummary, typeof toToneVariationView>;
  song: PageShape<typeof toSongProjectSummary, typeof toSongVariationView>;
}

interface PageShape<ToSummary extends Mapper, ToVariation extends Mapper> {
  summary: ReturnType<ToSummary>;
  variation: ReturnType<ToVariation>;
}

type Mapper = (answer: never) => unknown;

export type ProjectSummary<K extends Kind = Kind> = PageShapes[K]["summary"];
export type VariationView<K extends Kind = Kind> = PageShapes[K]["variation"];
export type ProjectView<K extends Kind = Kind> = ProjectSummary<K> & {
  variations: VariationView<K>[];
};

export function toProjectSummary<K extends Kind>(kind: K, summary: ApiShapes[K]["summary"]) {
  return MAPPERS[kind].summary(summary);
}

export function toVariationView<K extends Kind>(kind: K, variation: ApiShapes[K]["variation"]) {
  return MAPPERS[kind].variation(variation);
}

export function toProjectView<K extends Kind>(kind: K, project: ApiProject<K>): ProjectView<K> {
  return {
    ...toProjectSummary(kind, project),
    ...MAPPERS[kind].project?.(project),
    variations: project.variations.map((variation) => toVariationView(kind, variation)),
  };
}

const SONG_WITHOUT_PROMPT = "Instrumental song";
const NO_TAGS: GeneratedAudioTagRef[] = [];

const MAPPERS: {
  [K in Kind]: {
    summary(summary: ApiShapes[K]["summary"]): ProjectSummary<K>;
    variation(variation: ApiShapes[K]["variation"]): VariationView<K>;
    /** What a whole project knows better than its summary. */
    project?(project: ApiProject<K>): { initialPrompt: string };
  };
} = {
  sample: { summary: toSampleProjectSummary, variation: toSampleVariationView },
  "sound-fx": { summary: toSoundFxProjectSummary, variation: toSoundFxVariationView },
  tone: { summary: toToneProjectSummary, variation: toToneVariationView },
  song: {
    summary: toSongProjectSummary,
    variation: toSongVariationView,
    project: ({ variations }) => ({
      initialPrompt: variations[0]?.userPrompt ?? SONG_WITHOUT_PROMPT,
    }),
  },
};

function toSampleProjectSummary(summary: SampleProjectSummary) {
  return { ...summary, projectKind: "sample" as const, initialPrompt: summary.initialUserPrompt };
}

function toSampleVariationView({ sampleProjectId, ...variation }: SampleVariationView) {
  return { ...variation, projectId: sampleProjectId };
}

function toSoundFxProjectSummary(summary: SoundFxProjectSummary) {
  const initialPrompt = summary.initialUserPrompt;
  return { ...summary, projectKind: "sound-fx" as const, initialPrompt, tempoBpm: null };
}

function toSoundFxVariationView({ soundFxProjectId, ...variation }: SoundFxVariationView) {
  return { ...variation, projectId: soundFxProjectId, tempoBpm: null, musicalKey: null };
}

function toToneProjectSummary(summary: ToneProjectSummary) {
  const initialPrompt = summary.initialUserPrompt;
  return { ...summary, projectKind: "tone" as const, initialPrompt, tags: NO_TAGS };
}

function toToneVariationView({ toneProjectId, ...variation }: ToneVariationView) {
  return { ...variation, projectId: toneProjectId };
}

function toSongProjectSummary(summary: SongProjectSummary) {
  const initialPrompt = summary.previewPrompt ?? SONG_WITHOUT_PROMPT;
  return { ...summary, projectKind: "song" as const, initialPrompt, tags: NO_TAGS };
}

function toSongVariationView({ songProjectId, recipe, userPrompt, ...rest }: SongVariationView) {
  return { ...rest, projectId: songProjectId, songRecipe: recipe, originalPrompt: userPrompt };
}
