/*
 * Builds the text-to-speech part of the catalog, which catalog.ts puts between the music and the
 * prompt models. Every entry rests on the same base of intent, platform and memory, either
 * directly or through the helper or constant of its family. `fromRepository` supplies links and a
 * source for the whole repository, which some models then narrow or extend. Later keys win, so an
 * entry's own values have to follow its spreads.
 */
import { GIB } from "../../../shared/byte-units";
import type { CatalogModel } from "../catalog-model";
import { fromRepository, hubPage, NOT_YET_USABLE } from "./hub-repository";

/**
 * The memory floor is a default: `tada-3b-ml` raises it to 16 * GIB after its spread. `as const`
 * gives `intent` a literal type that survives the spreads below, so the objects built from this
 * need no `as const` of their own.
 */
const SPEECH = {
  intent: "text-to-speech",
  requiresAppleSilicon: false,
  minMemoryBytes: 8 * GIB,
} as const;

/**
 * `variant` completes the repository name, so it must be spelled as on the hub: "1.7B-Base" gives
 * Qwen/Qwen3-TTS-12Hz-1.7B-Base. `weightsSize` is display text only, and the entry's
 * `approximatePackageBytes` must be kept in step by hand. The labels count in units of 2^30 bytes:
 * 3.59 + 0.64 = 4.23, and 4,544,228,181 bytes divided by 2^30 is also about 4.23.
 */
function qwenSpeech(variant: string, weightsSize: string) {
  // Without a filter the package is the whole repository except .gitattributes, which is how the
  // speech tokenizer gets in without a source of its own.
  return {
    ...SPEECH,
    ...fromRepository(`Qwen/Qwen3-TTS-12Hz-${variant}`),
    outputFormat: "Speech audio via 12 Hz tokenizer",
    licenseName: "Apache-2.0",
    sourceUrl: "https://github.com/QwenLM/Qwen3-TTS",
    packageContents: [
      `Model weights (~${weightsSize})`,
      "Speech tokenizer (~0.64 GB)",
      "Text tokenizer and config",
    ],
  };
}

/**
 * Holds no repository, so both entries add `fromRepository` themselves. Turbo keeps the resulting
 * source. The `chatterbox` entry keeps only the links and replaces `sources` at its end with five
 * named files; moving that list above the spread would bring back the whole repository,
 * multilingual weights included.
 */
const CHATTERBOX = {
  ...SPEECH,
  outputFormat: "24 kHz speech",
  licenseName: "MIT",
  sourceUrl: "https://github.com/resemble-ai/chatterbox",
};

const LLAMA_TERMS = "Subject to the Llama 3.2 Community License";

/**
 * The package joins two repositories, the model's own and the codec that both TADA models use.
 * `baseModelRepo` only adds a terms link and is not downloaded. The lock entry follows the order
 * of `sources`, so the model has to stay first and the codec second.
 */
function tada(repo: string, baseModelRepo: string, picturesFolder: string) {
  // Names .gitattributes again because the `sources` below replace the ones from `fromRepository`,
  // and its default exclusion goes with them. Base names match in any folder of either repository.
  const excludeBasenames = [".gitattributes", ".DS_Store"];
  // `picturesFolder` should end in a slash, because `artifactIncluded` compares exclusions as
  // plain text. "graphics/" drops the folder and its contents but keeps a file like graphics.json,
  // which "graphics" would drop as well.
  return {
    ...SPEECH,
    ...fromRepository(repo),
    outputFormat: "Speech via TADA codec",
    licenseName: "Llama 3.2 Community License",
    termsUrls: [hubPage(repo), hubPage(baseModelRepo)],
    sourceUrl: "https://github.com/HumeAI/tada",
    sources: [
      { repo, excludePrefixes: [picturesFolder], excludeBasenames },
      { repo: "HumeAI/tada-codec", excludeBasenames },
    ],
  };
}

/**
 * All eight entries have the same intent, and catalog.test.ts expects exactly that many in one
 * run. Each TADA total includes the codec in full: for 1B, 3.65 + 10.0 is about 13.65 units of
 * 2^30 bytes, close to its 14,646,981,974 bytes. The free space asked for is larger than the
 * package in every entry.
 */
export const SPEECH_MODELS: readonly CatalogModel[] = [
  {
    id: "qwen3-tts-1.7b-base",
    name: "Qwen3-TTS 1.7B Base",
    shortName: "Qwen3-TTS 1.7B",
    ...qwenSpeech("1.7B-Base", "3.59 GB"),
    intentLabel: "Voice cloning",
    summary:
      "Clones a voice from three seconds of audio and speaks with it in 10 languages. The package bundles the 12 Hz speech tokenizer.",
    capabilities: [
      "Voice cloning from a 3-second clip",
      "10 languages",
      "Streaming upstream",
      "Better quality than 0.6B",
    ],
    limitations: [NOT_YET_USABLE, "Needs more memory than 0.6B"],
    parametersLabel: "1.7B",
    estimatedMemoryGb: 8,
    minFreeDiskBytes: 5 * GIB,
    approximatePackageBytes: 4_544_228_181,
  },
  {
    id: "qwen3-tts-0.6b-base",
    name: "Qwen3-TTS 0.6B Base",
    shortName: "Qwen3-TTS 0.6B",
    ...qwenSpeech("0.6B-Base", "1.70 GB"),
    intentLabel: "Lightweight voice cloning",
    summary:
      "The compact Qwen3-TTS base model, which clones a voice faster and takes less memory to do it.",
    capabilities: [
      "Voice cloning from a 3-second clip",
      "10 languages",
      "Less memory than 1.7B",
      "Streaming upstream",
    ],
    limitations: [NOT_YET_USABLE, "Weaker long-form cloning than 1.7B"],
    parametersLabel: "0.6B",
    estimatedMemoryGb: 4,
    minFreeDiskBytes: 3 * GIB,
    approximatePackageBytes: 2_516_104_532,
  },
  {
    id: "qwen3-tts-1.7b-voice-design",
    name: "Qwen3-TTS 1.7B VoiceDesign",
    shortName: "Qwen3 VoiceDesign",
    ...qwenSpeech("1.7B-VoiceDesign", "3.57 GB"),
    intentLabel: "Delivery and voice design",
    summary:
      "Designs a speaking voice from a description in natural language. Further instructions steer its tone, its pace, and its delivery.",
    capabilities: [
      "Voice design from a description",
      "Control of delivery and style",
      "10 languages",
      "Streaming upstream",
    ],
    limitations: [NOT_YET_USABLE, "No 0.6B variant upstream", "No fixed preset speakers"],
    parametersLabel: "1.7B",
    estimatedMemoryGb: 8,
    minFreeDiskBytes: 5 * GIB,
    approximatePackageBytes: 4_520_162_313,
  },
  {
    id: "chatterbox",
    name: "Chatterbox",
    shortName: "Chatterbox",
    ...CHATTERBOX,
    ...fromRepository("ResembleAI/chatterbox"),
    intentLabel: "Voice cloning with delivery control",
    summary:
      "Zero-shot voice cloning in English, with controls for CFG and exaggeration. The package contains only the English model weights.",
    capabilities: [
      "Voice cloning from a clip",
      "CFG and exaggeration controls",
      "English speech",
      "Watermarked outputs upstream",
    ],
    limitations: [NOT_YET_USABLE, "English only: the multilingual weights are left out"],
    parametersLabel: "500M",
    estimatedMemoryGb: 4,
    minFreeDiskBytes: 4 * GIB,
    approximatePackageBytes: 3_191_966_992,
    packageContents: [
      "T3 weights (~1.98 GB)",
      "S3Gen weights (~0.98 GB)",
      "Voice encoder",
      "Tokenizer and conditionals",
    ],
    sources: [
      {
        repo: "ResembleAI/chatterbox",
        includePrefixes: [
          "conds.pt",
          "s3gen.safetensors",
          "t3_cfg.safetensors",
          "tokenizer.json",
          "ve.safetensors",
        ],
      },
    ],
  },
  {
    id: "chatterbox-turbo",
    name: "Chatterbox Turbo",
    shortName: "Chatterbox Turbo",
    ...CHATTERBOX,
    ...fromRepository("ResembleAI/chatterbox-turbo"),
    intentLabel: "Fast voice cloning",
    summary:
      "A 350M model for English speech with low latency, which also understands paralinguistic tags such as laughter.",
    capabilities: [
      "Voice cloning from a clip",
      "Paralinguistic tags",
      "Less compute than Chatterbox",
      "One-step distilled decoder",
    ],
    limitations: [NOT_YET_USABLE, "Focused on English"],
    parametersLabel: "350M",
    estimatedMemoryGb: 3,
    minFreeDiskBytes: 5 * GIB,
    approximatePackageBytes: 4_044_183_217,
    packageContents: [
      "Turbo T3 weights (~1.78 GB)",
      "Two S3Gen weight files",
      "Voice encoder",
      "Tokenizer and conditionals",
    ],
  },
  {
    id: "lux-tts",
    name: "LuxTTS",
    shortName: "LuxTTS",
    ...SPEECH,
    ...fromRepository("YatharthS/LuxTTS"),
    intentLabel: "Fast high-clarity voice cloning",
    summary:
      "A light model based on ZipVoice that clones a voice zero-shot and speaks with it at 48 kHz, many times faster than real time.",
    capabilities: [
      "Zero-shot voice cloning",
      "48 kHz output",
      "About 1 GB of VRAM upstream",
      "ONNX and PyTorch artifacts",
    ],
    limitations: [NOT_YET_USABLE],
    outputFormat: "48 kHz speech",
    parametersLabel: "Distilled ZipVoice",
    estimatedMemoryGb: 2,
    minFreeDiskBytes: 2 * GIB,
    approximatePackageBytes: 1_180_690_752,
    licenseName: "Apache-2.0",
    sourceUrl: "https://github.com/ysharma3501/LuxTTS",
    packageContents: [
      "Model weights (~0.46 GB)",
      "Decoder in ONNX, with an int8 variant",
      "Text encoder in ONNX",
      "Vocoder",
    ],
  },
  {
    id: "tada-1b",
    name: "TADA 1B",
    shortName: "TADA 1B",
    ...tada("HumeAI/tada-1b", "meta-llama/Llama-3.2-1B", "graphics/"),
    intentLabel: "Aligned speech synthesis",
    summary:
      "Speech through text-acoustic dual alignment, built on Llama 3.2 1B. Installs the model together with the shared codec.",
    capabilities: [
      "Text and speech aligned one to one",
      "Cloning from reference audio upstream",
      "Rarely hallucinates",
      "Shares its codec with 3B-ML",
    ],
    limitations: [NOT_YET_USABLE, LLAMA_TERMS, "Needs a large shared codec (~10 GB)"],
    parametersLabel: "1B · Llama 3.2",
    estimatedMemoryGb: 8,
    minFreeDiskBytes: 16 * GIB,
    approximatePackageBytes: 14_646_981_974,
    packageContents: [
      "Model weights (~3.65 GB)",
      "Shared TADA codec (~10.0 GB)",
      "Encoder, decoder, aligners, and decoder model",
    ],
  },
  {
    id: "tada-3b-ml",
    name: "TADA 3B Multilingual",
    shortName: "TADA 3B-ML",
    ...tada("HumeAI/tada-3b-ml", "meta-llama/Llama-3.2-3B", "final-graphics-polished/"),
    intentLabel: "Multilingual aligned speech",
    summary:
      "The multilingual TADA checkpoint of 3B parameters, built on Llama 3.2 3B and installed together with the shared codec.",
    capabilities: [
      "Aligned speech in several languages",
      "Cloning from reference audio upstream",
      "One aligner for each language in the codec",
      "Shares its codec with 1B",
    ],
    limitations: [NOT_YET_USABLE, LLAMA_TERMS, "The largest speech package of the catalog"],
    parametersLabel: "3B · Llama 3.2",
    estimatedMemoryGb: 12,
    minMemoryBytes: 16 * GIB,
    minFreeDiskBytes: 22 * GIB,
    approximatePackageBytes: 19_591_378_356,
    packageContents: [
      "Two weight shards (~8.26 GB)",
      "Shared TADA codec (~10.0 GB)",
      "Encoder, decoder, multilingual aligners, and decoder model",
    ],
  },
];
