import type { SongFieldSource, SongRecipe } from "../../../shared/kinds/song-recipes";
import { isForeignKeyViolation } from "../../db/database";
import { lyriaColumns } from "../lyria-takes";
import { insertVariation, type WorkflowInsert } from "../workflow-insert";
import { audioInputNotFound } from "./audio-inputs/input-errors";
import { recipeColumns } from "./song-columns";
import { SONG_KIND } from "./song-projects";
import { authoredSongTitle, compileSongPrompt } from "./song-prompt";

/** For a Lyria model, `fallbackPrompt` is the musical direction, without the lyrics around it. */
interface SongWorkflowInsert
  extends Omit<
    WorkflowInsert<SongRecipe>,
    "projectTitleSource" | "initialUserPrompt" | "compiledPrompt" | "tags"
  > {
  titleSource: SongFieldSource;
  qwenFillTitle: boolean;
  audioInputId?: string;
  audioInputStrength?: number;
}

export async function insertSongWorkflow(workflow: SongWorkflowInsert) {
  const { projectTitle, titleSource, qwenFillTitle, userPrompt, recipe, audioInputId } = workflow;
  const { modelId } = workflow.generationJob;
  try {
    return await insertVariation(SONG_KIND, {
      ...workflow,
      newProject: { title: projectTitle, titleSource, qwenFillTitle },
      describe(song) {
        const { prompt, generationJob } = underStoredTitle(workflow, song);
        const columns = {
          ...recipeColumns(recipe),
          ...lyriaColumns(modelId),
          ...workflow.lyrics,
          modelId,
          userPrompt,
          fallbackPrompt: prompt,
          compiledPrompt: prompt,
          ...(audioInputId && { audioInputId, audioInputStrength: workflow.audioInputStrength }),
        };
        return { columns, generationJob };
      },
    });
  } catch (error) {
    // The input was there when the request was checked, and has been deleted since.
    throw audioInputId && isForeignKeyViolation(error) ? audioInputNotFound() : error;
  }
}

/** The song may have been renamed since the request for a further variation was compiled. */
function underStoredTitle(
  { projectId, userPrompt, recipe, fallbackPrompt, generationJob: job }: SongWorkflowInsert,
  { title, titleSource }: { title: string; titleSource: string },
) {
  if (projectId === undefined || job.kind !== "stable-audio") {
    return { prompt: fallbackPrompt, generationJob: job };
  }
  const prompt = compileSongPrompt(authoredSongTitle(title, titleSource), userPrompt, recipe);
  const request = { ...job.request, prompt, originalPrompt: prompt, title };
  return { prompt, generationJob: { ...job, request } };
}
