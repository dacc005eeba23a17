import { eq } from "drizzle-orm";
import type { SongRecipe } from "../../../shared/kinds/song-recipes";
import type { NewNotification } from "../../../shared/notifications";
import { NOW } from "../../db/clock";
import { songProjects, songVariations } from "../../db/schema";
import { unlessRefused } from "../../frame/refusals";
import { createNotification } from "../../services/notifications";
import type { HeldJobChange, KindTypes, Settlement } from "../kind";
import { askAgain, askNext, mayAskAgain, replyText } from "../preparation";
import { sigmaMaxForAudioInputStrength } from "./audio-inputs/input-strength";
import { loadSongAudioInput } from "./audio-inputs/song-audio-inputs";
import { recipeColumns, recipeFromRow } from "./song-columns";
import { authoredSongTitle, compileSongPrompt } from "./song-prompt";
import { songPreparationRetryPrompt } from "./text-jobs/preparation-prompts";
import { applyPreparedSong, preparedSongDirection } from "./text-jobs/prepared-song";
import { listRecentSongProjectTitles } from "./text-jobs/recent-titles";
import {
  preparedSongTitle,
  SONG_TITLE_SETTINGS,
  songTitlePrompt,
  songTitleRetryPrompt,
} from "./text-jobs/song-titles";

const PARTIALLY_APPLIED: NewNotification = {
  level: "warning",
  title: "Song preparation partially applied",
  message: "Tolmira kept Qwen's Direction and continued with the locally resolved song recipe.",
};

const FAILED: NewNotification = {
  level: "error",
  title: "Song preparation failed",
  message: "Tolmira continued with the locally resolved song recipe.",
};

type SongSettlement = Settlement<KindTypes & { table: typeof songVariations }>;

interface Decision extends SongSettlement {
  song: typeof songProjects.$inferSelect;
  /** The recipe as it is stored. */
  recipe: SongRecipe;
  /** Only a first variation names its song, and only while the user hasn't. */
  needsTitle: boolean;
}

/** A song's audio waits first for its recipe, then for its title. Whatever they bring, it is made. */
export async function decideSongPreparation(settlement: SongSettlement): Promise<HeldJobChange> {
  const { tx, preparation, variation } = settlement;
  const [song] = await tx
    .select()
    .from(songProjects)
    .where(eq(songProjects.id, variation.projectId))
    .for("update");
  if (!song) throw new Error("A song variation has no song");

  const decision = {
    ...settlement,
    song,
    recipe: preparableRecipe(variation),
    needsTitle: variation.ordinal === 1 && song.titleSource === "default" && song.qwenFillTitle,
  };
  return preparation.request.operation === "song-title"
    ? decideTitle(decision)
    : decideRecipe(decision);
}

async function decideRecipe(decision: Decision): Promise<HeldJobChange> {
  const { tx, preparation, variation, song } = decision;
  const reply = {
    text: replyText(preparation) ?? "",
    preparationPrompt: preparation.request.prompt,
  };
  const prepared = applyPreparedSong({ ...reply, fallbackRecipe: decision.recipe });
  const prompt = prepared && promptWithinLimit(song, prepared.direction, prepared.recipe);

  if (prepared && prompt) {
    const { direction, recipe } = prepared;
    await changeVariation(decision, {
      ...recipeColumns(recipe),
      userPrompt: direction,
      compiledPrompt: prompt,
    });
    return {
      prompt,
      title: song.title,
      seconds: recipe.durationSeconds,
      tempoBpm: recipe.tempoBpm,
      musicalKey: recipe.musicalKey,
      seed: recipe.seed,
      sigmaMax: await preparedSigmaMax(decision, recipe.durationSeconds),
      blockedByJobId: await askForTitle(decision, recipe),
    };
  }
  if (mayAskAgain(preparation)) return retry(decision, songPreparationRetryPrompt);

  const offered = preparedSongDirection(reply);
  const fits = offered !== null && promptWithinLimit(song, offered, decision.recipe) !== null;
  const direction = fits ? offered : variation.userPrompt;
  await createNotification(direction === variation.userPrompt ? FAILED : PARTIALLY_APPLIED, {
    db: tx,
  });
  return {
    ...(await recompile(decision, song, direction)),
    blockedByJobId: await askForTitle(decision, decision.recipe),
  };
}

async function decideTitle(decision: Decision): Promise<HeldJobChange> {
  const { tx, preparation, variation, song, needsTitle } = decision;
  if (!needsTitle) return recompile(decision, song, variation.userPrompt);

  const title = preparedSongTitle({
    text: replyText(preparation) ?? "",
    titlePrompt: preparation.request.prompt,
    unavailableTitles: await listRecentSongProjectTitles(tx),
  });
  if (title === null) {
    return mayAskAgain(preparation)
      ? retry(decision, songTitleRetryPrompt)
      : recompile(decision, song, variation.userPrompt);
  }
  const named = { title, titleSource: "qwen" } as const;
  await tx
    .update(songProjects)
    .set({ ...named, updatedAt: NOW })
    .where(eq(songProjects.id, song.id));
  return recompile(decision, named, variation.userPrompt);
}

async function retry(
  decision: Decision,
  reword: (prompt: string, attemptNumber: number) => string,
) {
  const { request, attempt } = decision.preparation;
  // A job's attempts count from 0; the model is told the next one's number, counted from 1.
  return { blockedByJobId: await askAgain("song", decision, reword(request.prompt, attempt + 2)) };
}

/** Null when the song has a name, or when the model has just failed. */
async function askForTitle(decision: Decision, recipe: SongRecipe) {
  const { tx, preparation, variation, needsTitle } = decision;
  if (!needsTitle || preparation.status !== "completed") return null;
  const existingTitles = await listRecentSongProjectTitles(tx);
  const prompt = songTitlePrompt({ userDirection: variation.userPrompt, recipe, existingTitles });
  return askNext("song", decision, { ...SONG_TITLE_SETTINGS, prompt, examples: null });
}

type SongName = Pick<Decision["song"], "title" | "titleSource">;

/** Goes on with the stored recipe. */
async function recompile(decision: Decision, name: SongName, direction: string) {
  const prompt =
    promptWithinLimit(name, direction, decision.recipe) ?? decision.variation.compiledPrompt;
  await changeVariation(decision, { userPrompt: direction, compiledPrompt: prompt });
  return { prompt, title: name.title };
}

/** Leaves the title out where only that makes the prompt too long. Null where that isn't enough. */
function promptWithinLimit(
  { title, titleSource }: SongName,
  direction: string,
  recipe: SongRecipe,
) {
  const compiledWith = (shown: string) =>
    unlessRefused(() => compileSongPrompt(shown, direction, recipe));
  return compiledWith(authoredSongTitle(title, titleSource)) ?? compiledWith("");
}

async function changeVariation(
  { tx, variation }: Decision,
  columns: Partial<Decision["variation"]>,
) {
  await tx
    .update(songVariations)
    .set({ ...columns, updatedAt: NOW })
    .where(eq(songVariations.id, variation.id));
}

/** The model may have changed the duration, and with it how much of the song the input covers. */
async function preparedSigmaMax({ tx, variation }: Decision, durationSeconds: number) {
  const { audioInputId, audioInputStrength } = variation;
  if (audioInputId === null || audioInputStrength === null) return undefined;
  const input = await loadSongAudioInput(audioInputId, tx);
  return input
    ? sigmaMaxForAudioInputStrength(audioInputStrength, input.durationSeconds / durationSeconds)
    : undefined;
}

function preparableRecipe(variation: Decision["variation"]): SongRecipe {
  const { durationSeconds, seed, ...recipe } = recipeFromRow(variation);
  if (durationSeconds === null || seed === null) throw new Error("A Lyria song has no preparation");
  return { ...recipe, durationSeconds, seed };
}
