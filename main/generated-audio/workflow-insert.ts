import { randomUUID } from "node:crypto";
import { max } from "drizzle-orm";
import type { PgTable } from "drizzle-orm/pg-core";
import type { LyriaGenerationSettings } from "../../shared/lyria";
import { getDb } from "../db/database";
import type { NewInferenceJob } from "../inference/jobs/inference-job";
import { insertInferenceJobWithExecutor } from "../inference/jobs/job-store";
import type { GeneratedAudioKind, Recipe, VariationTable } from "./kind";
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

/** Stores a variation with its jobs, in a new project or in one that is at rest: all or nothing. */
export async function insertWorkflow(kind: GeneratedAudioKind, workflow: WorkflowInsert) {
  const { projects, variations } = kind;
  const { projectId = randomUUID(), variationId } = workflow;
  await getDb().transaction(async (tx) => {
    if (workflow.projectId === undefined) {
      await tx.insert(projects).values({
        id: projectId,
        title: workflow.projectTitle,
        titleSource: workflow.projectTitleSource ?? "default",
        initialUserPrompt: workflow.initialUserPrompt,
      });
    } else {
      await lockProject(kind, tx, projectId);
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
    const row: VariationTable["$inferInsert"] = {
      ...kind.recipeToColumns(workflow.recipe, workflow.lyrics),
      id: variationId,
      projectId,
      ordinal: (highest?.ordinal ?? 0) + 1,
      userPrompt: workflow.userPrompt,
      fallbackPrompt: workflow.fallbackPrompt,
      compiledPrompt: workflow.compiledPrompt,
    };
    // The compiler can't see that table and columns are those of one and the same kind.
    await tx.insert(variations as PgTable).values(row);
    // The preparation job first: the generation job names it as the one that it waits for.
    if (workflow.preparationJob) await insertInferenceJobWithExecutor(tx, workflow.preparationJob);
    await insertInferenceJobWithExecutor(tx, workflow.generationJob);
    await kind.tags?.link(tx, projectId, workflow.tags ?? []);
  });
  return { projectId, variationId };
}
