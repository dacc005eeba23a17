import { randomUUID } from "node:crypto";
import { max } from "drizzle-orm";
import type { PgTable } from "drizzle-orm/pg-core";
import type { LyriaGenerationSettings } from "../../shared/lyria";
import { getDb } from "../db/database";
import type { NewInferenceJob } from "../inference/jobs/inference-job";
import { insertInferenceJobWithExecutor } from "../inference/jobs/job-store";
import type { GeneratedAudioKind, PromptedKind, Recipe, VariationTable } from "./kind";
import { lockProject, touchProject } from "./project-edits";
import type { NormalizedTagName } from "./tags";
import { hasActiveJob, inScope } from "./variation-jobs";

/** An accepted request. Title and initial prompt count only when it makes a new project. */
export interface WorkflowInsert<KindRecipe = Recipe> {
  projectId?: string;
  projectTitle: string;
  projectTitleSource?: "manual" | "default";
  initialUserPrompt: string;
  variationId: string;
  userPrompt: string;
  recipe: KindRecipe;
  fallbackPrompt: string;
  compiledPrompt: string;
  lyrics?: LyriaGenerationSettings;
  /** For the project, if its kind has tags. */
  tags?: NormalizedTagName[];
  preparationJob?: NewInferenceJob;
  generationJob: NewInferenceJob;
}

export function insertWorkflow(kind: PromptedKind, workflow: WorkflowInsert) {
  const { userPrompt, fallbackPrompt, compiledPrompt } = workflow;
  return insertVariation(kind, {
    ...workflow,
    newProject: {
      title: workflow.projectTitle,
      titleSource: workflow.projectTitleSource ?? "default",
      initialUserPrompt: workflow.initialUserPrompt,
    },
    describe: () => ({
      columns: {
        ...kind.recipeToColumns(workflow.recipe, workflow.lyrics),
        userPrompt,
        fallbackPrompt,
        compiledPrompt,
      },
      generationJob: workflow.generationJob,
    }),
  });
}

type Without<Row, Column extends string> = Row extends unknown ? Omit<Row, Column> : never;

interface VariationInsert
  extends Pick<WorkflowInsert, "projectId" | "variationId" | "tags" | "preparationJob"> {
  newProject: Without<GeneratedAudioKind["projects"]["$inferInsert"], "id">;
  /** Is told how the project is called while nobody can rename it. */
  describe(project: { title: string; titleSource: string }): {
    columns: Without<VariationTable["$inferInsert"], "id" | "projectId" | "ordinal">;
    generationJob: NewInferenceJob;
  };
}

/** Stores a variation with its jobs, in a new project or in one that is at rest: all or nothing. */
export async function insertVariation(kind: GeneratedAudioKind, insert: VariationInsert) {
  const { projects, variations } = kind;
  const { projectId = randomUUID(), variationId } = insert;
  // The compiler can't see that tables and columns are those of one and the same kind.
  await getDb().transaction(async (tx) => {
    if (insert.projectId === undefined) {
      await tx.insert(projects as PgTable).values({ id: projectId, ...insert.newProject });
    }
    const project = await lockProject(kind, tx, projectId);
    if (insert.projectId !== undefined) {
      if (await hasActiveJob(kind, { projectId }, tx)) {
        const message = "Stop the active variation before generating another.";
        throw new kind.texts.ProjectError(409, message, "variation_workflow_active");
      }
      await touchProject(kind, tx, projectId);
    }

    const [highest] = await tx
      .select({ ordinal: max(variations.ordinal) })
      .from(variations)
      .where(inScope(kind, { projectId }));
    const ordinal = (highest?.ordinal ?? 0) + 1;
    const { columns, generationJob } = insert.describe(project);
    await tx
      .insert(variations as PgTable)
      .values({ ...columns, id: variationId, projectId, ordinal });
    // The preparation job first: the generation job names it as the one that it waits for.
    if (insert.preparationJob) await insertInferenceJobWithExecutor(tx, insert.preparationJob);
    await insertInferenceJobWithExecutor(tx, generationJob);
    await kind.tags?.link(tx, projectId, insert.tags ?? []);
  });
  return { projectId, variationId };
}
