import { soundFxStyleOptionLabel } from "../../../shared/kinds/sound-fx-models";
import { toneTypeDefinition } from "../../../shared/kinds/tone-types";
import { peakStoreForVariation } from "../../../shared/peaks/audiowaveform";
import { generatedAudioProjectApi } from "../../api/generated-audio-api";
import type { VariationView } from "../../api/generated-audio-views";
import { fetchVariationPeaks } from "../../api/variation-assets";
import { normalizedPeakAmplitudes } from "../../playback/engine/trim-view";
import type { HomeProject } from "./home-records";

export interface HeroDetails {
  tags: string[];
  /** From 0 to 1. */
  bars: number[];
}

/** What only the newest item shows. It does without whatever can't be had. */
export async function loadHeroDetails(project: HomeProject, signal: AbortSignal) {
  const wantsRecipe = project.projectKind === "sound-fx" || project.tagNames.length === 0;
  const [recipeTags, bars] = await Promise.all([
    wantsRecipe ? loadRecipeTags(project).catch(() => []) : [],
    loadHomeWaveform(project, signal).catch(() => []),
  ]);
  return { tags: [...new Set([...recipeTags, ...project.tagNames])], bars } satisfies HeroDetails;
}

/** The loudest value of any channel under each bar. */
export function homeWaveformBars(channels: readonly ArrayLike<number>[], barCount = 52) {
  const length = Math.max(0, ...channels.map((channel) => channel.length));
  return Array.from({ length: length > 0 ? barCount : 0 }, (_, bar) => {
    const start = Math.floor((bar * length) / barCount);
    const end = Math.max(start + 1, Math.ceil(((bar + 1) * length) / barCount));
    let level = 0;
    for (const channel of channels) {
      for (let index = start; index < end; index++) {
        const value = Math.abs(channel[index] ?? 0);
        if (Number.isFinite(value)) level = Math.max(level, value);
      }
    }
    return Math.min(1, level);
  });
}

async function loadHomeWaveform(project: HomeProject, signal: AbortSignal) {
  const { projectKind, id, previewVariation: take } = project;
  if (!take?.completedGenerationJobId || take.sourceFrameCount === null) return [];
  const revision = take.completedGenerationJobId;
  const bytes = await fetchVariationPeaks(projectKind, id, take.id, revision, signal);
  const range = take.trim ?? { startFrame: 0, endFrame: take.sourceFrameCount };
  return homeWaveformBars(normalizedPeakAmplitudes(peakStoreForVariation(bytes, take), range));
}

async function loadRecipeTags({ projectKind, id, variationId }: HomeProject) {
  const { variations } = await generatedAudioProjectApi(projectKind).getProject(id);
  const variation = variations.find(({ id }) => id === variationId);
  const texts = variation ? recipeTexts(variation) : [];
  return texts.flatMap((text) => (text || "").trim() || []);
}

type Text = string | null | undefined | false;

function recipeTexts(variation: VariationView): Text[] {
  if ("songRecipe" in variation) return musicTexts(variation.songRecipe);
  if ("soundFxRecipe" in variation) {
    const { playbackIntent, style, mood, ...recipe } = variation.soundFxRecipe;
    return [
      playbackIntent === "loop" ? "Loop" : "One-shot",
      style !== "auto" && soundFxStyleOptionLabel(style),
      mood,
      ...productionTexts(recipe),
    ];
  }
  if ("toneRecipe" in variation) {
    const recipe = variation.toneRecipe;
    return [
      toneTypeDefinition(variation.generationType).label,
      recipe.openingStyle === "short-intro" ? "Short intro" : "Immediate",
      recipe.endingStyle === "loopable" ? "Loopable" : "Clean ending",
      ...[...musicTexts(recipe), ...recipe.instruments, ...productionTexts(recipe)],
    ];
  }
  const recipe = variation.sampleRecipe;
  return [
    recipe.type === "music" ? "Music" : "Instrument",
    recipe.playbackIntent === "loop" && "Loop",
    ...[...musicTexts(recipe), ...recipe.instruments, ...productionTexts(recipe)],
  ];
}

const MUSIC_FIELDS = ["format", "genre", "subgenre", "style", "mood", "musicalKey"] as const;

function musicTexts(recipe: Record<(typeof MUSIC_FIELDS)[number], Text>) {
  return MUSIC_FIELDS.map((field) => recipe[field]);
}

function productionTexts(recipe: {
  production: Text;
  recordingMedium: Text;
  effects: readonly string[];
}) {
  return [recipe.production, recipe.recordingMedium, ...recipe.effects];
}
