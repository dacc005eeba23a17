import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { isSampleModelId, sampleModelParameters } from "../../../shared/kinds/sample-models";
import { SONG_MODELS } from "../../../shared/kinds/song-models";
import { isSoundFxModelId, soundFxModelSpec } from "../../../shared/kinds/sound-fx-models";
import { toneModelParameters } from "../../../shared/kinds/tone-models";
import { isToneModelId, toneTypeDefinition } from "../../../shared/kinds/tone-types";
import { isLyriaModelId, type LyriaGenerationSettings } from "../../../shared/lyria";
import type { VariationView } from "../../api/generated-audio-views";

interface VariationFact {
  term: string;
  value: string;
  /** Running text, which takes a row to itself. */
  long?: boolean;
  hoverText?: string;
}

/** How a take was made, as its details list it. */
export function variationFacts(kind: GeneratedAudioProjectKind, variation: VariationView) {
  const { prompt, tempoBpm, musicalKey, modelId } = variation;
  const isLyria = isLyriaModelId(modelId);
  const sung = "lyricsMode" in variation ? variation : undefined;
  const input = "audioInput" in variation && audioInputSummary(variation.audioInput);

  const facts: (VariationFact | false | undefined)[] = [
    { term: "Prompt", value: stripPromptSuffixes(prompt, tempoBpm, musicalKey), long: true },
    { term: "Model", value: variationModelLabel(modelId, kind), hoverText: modelId },
    !isLyria && { term: "Seed", value: variationSeedLabel(variation) },
    { term: isLyria ? "Length" : "Requested length", value: lengthLabel(variation, isLyria) },
    typeof sung?.targetDurationSeconds === "number" && {
      term: "Target duration",
      value: `${sung.targetDurationSeconds}s`,
    },
    isLyria && sung && { term: "Vocals and lyrics", value: vocalsLabel(sung), long: true },
    !!sung?.generatedText && {
      term: "Lyrics and notes returned by Google",
      value: sung.generatedText,
      long: true,
    },
    "toneRecipe" in variation && {
      term: "Type",
      value: toneTypeDefinition(variation.generationType).label,
    },
    !!input && { term: "Audio input", value: input, hoverText: input },
  ];
  return facts.filter((fact) => !!fact);
}

/** The row's badges say tempo and key already. */
function stripPromptSuffixes(prompt: string, tempoBpm: number | null, musicalKey: string | null) {
  const without = (text: string, suffix: string) =>
    text.replace(new RegExp(`,\\s*${suffix}\\s*$`, "iu"), "");
  // No key's name holds a character that means something in a pattern.
  const keyless = musicalKey ? without(prompt, `Musical Key:\\s*${musicalKey}`) : prompt;
  return (tempoBpm === null ? keyless : without(keyless, `${tempoBpm}\\s*BPM`)).trimEnd();
}

const MODEL_LABELS: Record<GeneratedAudioProjectKind, (id: string) => string | false | undefined> =
  {
    sample: (id) => isSampleModelId(id) && sampleModelParameters(id).label,
    "sound-fx": (id) => isSoundFxModelId(id) && soundFxModelSpec(id).label,
    tone: (id) => isToneModelId(id) && toneModelParameters(id).label,
    song: (id) => SONG_MODELS.find((model) => model.id === id)?.name,
  };

function variationModelLabel(modelId: string, kind: GeneratedAudioProjectKind) {
  return MODEL_LABELS[kind](modelId) || modelId;
}

function variationSeedLabel({ resolvedSeed, seed: requestedSeed }: VariationView) {
  const seed = resolvedSeed ?? requestedSeed;
  if (seed === null) return "Not applicable";
  return seed === -1 ? "Random" : seed.toLocaleString();
}

/** Lyria decides on the length itself, so its audio is measured. */
function lengthLabel(variation: VariationView, isLyria: boolean) {
  const { seconds, sourceFrameCount: frames, sourceSampleRateHz: rate } = variation;
  if (isLyria && frames && rate) return `${(frames / rate).toFixed(1)}s`;
  // A length in bars is seldom a round number of seconds.
  return seconds === null ? "Guided by prompt" : `${Number(seconds.toFixed(2))}s`;
}

function vocalsLabel({ vocalArrangement, lyricsMode, lyricsText }: LyriaGenerationSettings) {
  const words = { custom: lyricsText, generated: "Generated lyrics", instrumental: "Instrumental" };
  const lines = [vocalArrangement === "a-cappella" && "A cappella", words[lyricsMode]];
  return lines.filter(Boolean).join("\n");
}

function audioInputSummary(input: VariationView<"song">["audioInput"]) {
  return input && `${input.displayName} · strength ${Math.round(input.strength * 100)}%`;
}
