import type { GeneratedAudioProjectKind, GeneratedAudioTagRef } from "../../shared/generated-audio";
import type { QwenOperation } from "../../shared/inference";
import type {
  GeneratedAudioProjectSummary,
  GeneratedAudioVariationView,
} from "../../shared/kinds/generated-audio-views";
import type { LyriaGenerationSettings } from "../../shared/lyria";
import type { MusicalKey } from "../../shared/musical-keys";
import type {
  inferenceJobs,
  ProjectTable,
  sampleVariations,
  soundFxVariations,
  toneVariations,
} from "../db/schema";
import type { OwnerReference } from "../inference/jobs/job-owners";
import type { KindTexts } from "./kind-texts";
import type { Unchecked } from "./recipe-fields";
import type { TagService } from "./tags";

// To add a kind: describe it with this interface, list it in `registered-kinds`, and give it a
// router. Everything else in this folder takes the description as its first argument.

export interface GeneratedAudioKind<T extends KindTypes = KindTypes> {
  id: GeneratedAudioProjectKind;
  /** These three are the kind's entry in `JOB_OWNERS`, which the engine reads too. */
  projects: ProjectTable;
  variations: T["table"];
  variationField: keyof OwnerReference;
  texts: KindTexts;
  /** Null for a kind whose projects carry no tags. */
  tags: TagService | null;

  resolveRecipe(input: Unchecked<T["input"]>, fallbackSeed: number): T["recipe"];
  compilePrompt(userPrompt: string, recipe: T["recipe"] | T["storedRecipe"]): string;
  recipeToColumns(recipe: T["recipe"], lyrics?: LyriaGenerationSettings): RecipeColumns<T["table"]>;
  recipeFromRow(row: VariationRow<T>): T["storedRecipe"];

  preparation: {
    operation: QwenOperation;
    /** The recipe is absent when the language model is asked without a project. */
    systemPrompt(currentTags: string[], recipe?: T["recipe"]): string;
  };

  /** The columns that a preview shows beside its audio, in their order. */
  previewColumns: readonly string[];
  summaryView(parts: SummaryParts<T["summary"]>): T["summary"];
  variationView(parts: VariationParts, row: VariationRow<T>, job: JobRow): T["variation"];

  /** The files beside a job's WAV and peaks that go when the WAV goes. */
  sideFiles?(audioPath: string, modelId: string): string[];
}

/** The types of one kind, named once so that the shared body needs one type parameter. */
export interface KindTypes {
  table: VariationTable;
  input: { prompt: string; modelId: string };
  recipe: Recipe;
  /** As it is read back from its row. */
  storedRecipe: object;
  summary: GeneratedAudioProjectSummary;
  variation: GeneratedAudioVariationView;
}

/** What the shared body reads of a recipe. A kind without tempo and key leaves them out. */
export interface Recipe {
  modelId: string;
  durationSeconds: number;
  seed: number;
  tempoBpm?: number;
  musicalKey?: MusicalKey;
}

export type VariationTable =
  typeof sampleVariations | typeof soundFxVariations | typeof toneVariations;
export type VariationRow<T extends KindTypes = KindTypes> = T["table"]["$inferSelect"];
export type JobRow = typeof inferenceJobs.$inferSelect;

type RecipeColumns<Table> = Table extends VariationTable
  ? Omit<
      Table["$inferInsert"],
      "id" | "projectId" | "ordinal" | "userPrompt" | "fallbackPrompt" | "compiledPrompt"
    >
  : never;

/** The members that every summary has, in groups between which a kind puts its own. */
export interface SummaryParts<Summary extends GeneratedAudioProjectSummary> {
  head: Pick<
    Summary,
    | "id"
    | "title"
    | "initialUserPrompt"
    | "officialVariationId"
    | "latestVariationId"
    | "previewVariation"
  >;
  /** Of the previewed variation. */
  tempoBpm: number | null;
  state: Pick<GeneratedAudioProjectSummary, "status" | "variationCount">;
  tags: GeneratedAudioTagRef[];
  timestamps: Pick<GeneratedAudioProjectSummary, "createdAt" | "updatedAt">;
}

/** The same for a variation, after its own id and that of its project. */
export interface VariationParts {
  state: Omit<GeneratedAudioVariationView, "id" | keyof (Seeds & Outcome)>;
  seeds: Seeds;
  outcome: Outcome;
}

type Seeds = Pick<GeneratedAudioVariationView, "seed" | "resolvedSeed">;
type Outcome = Pick<GeneratedAudioVariationView, "error" | "createdAt" | "updatedAt">;
