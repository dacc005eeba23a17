/*
 * Builds the music part of the catalog as one constant array, which catalog.ts puts ahead of the
 * speech and prompt models. Each model family has a helper or a constant with the fields its
 * members share, and an entry spreads that and adds its own texts and sizes. Links and sources
 * start from `fromRepository`. Where a key occurs twice the later one wins, so the place of a
 * spread within an entry matters.
 */
import { GIB } from "../../../shared/byte-units";
import type { CatalogModel } from "../catalog-model";
import { fromRepository, hubPage, NOT_YET_USABLE } from "./hub-repository";

const STABLE_AUDIO_REPO = "stabilityai/stable-audio-3-optimized";
/**
 * Takes the place of the model card as `licenseUrl` and is the second of the two terms links.
 */
const STABILITY_LICENSE_URL = "https://stability.ai/license";
/**
 * Spread at the end of `limitations` in the three Stable Audio entries.
 */
const STABLE_AUDIO_TERMS = [
  `Downloads from ${STABLE_AUDIO_REPO}`,
  "Subject to the Stability AI Community License and the Gemma terms",
];

/**
 * All variants live in one repository, so `dit` and `codec` pick the files: "medium" with "l"
 * selects MLX/dit_medium_f16.npz, the same_l decoder and encoder, and the common t5gemma_f16.npz.
 * Sizes, memory and disk needs are not set here; the caller adds them.
 */
function stableAudio(dit: string, codec: "s" | "l") {
  // Whole file names, less the folder and the extension that `sources` adds below.
  // `artifactIncluded` matches inclusions by whole names, so a shortened name such as `dit_medium`
  // would select nothing.
  const files = [
    `dit_${dit}_f16`,
    `same_${codec}_decoder_f32`,
    `same_${codec}_encoder_f32`,
    "t5gemma_f16",
  ];
  // The spread has to come first, because `licenseUrl`, `termsUrls` and `sources` below replace
  // its values; `gated` and `modelCardUrl` remain from it. `sources` is replaced as a whole,
  // including the exclusion of .gitattributes, which the four exact file names make unnecessary.
  // `as const` keeps `intent` a literal type instead of widening it to string.
  return {
    ...fromRepository(STABLE_AUDIO_REPO),
    intent: "loops-and-sfx",
    outputFormat: "44.1 kHz stereo WAV",
    requiresAppleSilicon: true,
    licenseName: "Stability AI Community License",
    licenseUrl: STABILITY_LICENSE_URL,
    termsUrls: [hubPage(STABLE_AUDIO_REPO), STABILITY_LICENSE_URL],
    sourceUrl: "https://github.com/Stability-AI/stable-audio-3",
    sources: [{ repo: STABLE_AUDIO_REPO, includePrefixes: files.map((file) => `MLX/${file}.npz`) }],
  } as const;
}

/**
 * `dit` is part of a file name and of `parametersLabel`, while `ditLabel` is only display text:
 * "sm-sfx" and "Effects" give "MLX sm-sfx · SAME-S" and "Effects DiT weights (~877 MB)".
 */
function smallStableAudio(dit: string, ditLabel: string) {
  // Both small models share these figures. The parts listed in `packageContents` add up to the
  // package size: 877 + 420 + 541 = 1838 MB, rounded to 1.84 GB.
  return {
    ...stableAudio(dit, "s"),
    maxDuration: "120 seconds",
    parametersLabel: `MLX ${dit} · SAME-S`,
    estimatedMemoryGb: 3.3,
    minMemoryBytes: 8 * GIB,
    minFreeDiskBytes: 3 * GIB,
    approximatePackageBytes: 1_840_000_000,
    packageContents: [
      `${ditLabel} DiT weights (~877 MB)`,
      "SAME-S encoder and decoder (~420 MB)",
      "T5Gemma text encoder (~541 MB)",
    ],
  };
}

/**
 * Each Magenta entry adds the bytes of its own checkpoint to this: for Small, 1,375,741,343 +
 * 464,331,548 = 1,840,072,891. Both totals contain the resources in full, so adding the two totals
 * counts them twice. The label below gives the same amount in units of 2^30 bytes, hence 1.28 and
 * not 1.38.
 */
const MAGENTA_RESOURCES_BYTES = 1_375_741_343;
const MAGENTA_RESOURCES = "Shared MusicCoCa and SpectroStream resources (~1.28 GB)";
const LIVE_ONLY = "Live sessions only: no finite or offline generation";

/**
 * `checkpoint` must be the exact name of a folder under models/, as "mrt2_small" selects
 * models/mrt2_small/ and leaves the other checkpoint out. `strength` is the one capability line
 * that differs between the two entries.
 */
function magentaRealtime(checkpoint: string, strength: string) {
  // Passing the filter to `fromRepository` keeps its exclusion of .gitattributes, which applies
  // inside the selected folders too. A filter with its own `excludeBasenames` would replace that
  // default.
  return {
    ...fromRepository("google/magenta-realtime-2", {
      includePrefixes: ["resources/", `models/${checkpoint}/`],
    }),
    intent: "live-instrument",
    capabilities: [
      "Continuous streaming generation",
      "Live text prompts with adjustable strength",
      "Reference audio as a prompt",
      "Live notes from CoreMIDI and the computer keyboard",
      strength,
      "48 kHz stereo output",
    ],
    outputFormat: "48 kHz stereo (streaming)",
    minMemoryBytes: 8 * GIB,
    requiresAppleSilicon: true,
    licenseName: "Apache-2.0 code · CC-BY-4.0 weights",
    sourceUrl: "https://github.com/magenta/magenta-realtime",
  } as const;
}

/**
 * Shares no key with the result of `fromRepository`, so the order of the two spreads is free. The
 * repository stays out because it differs: Turbo takes one folder of its repository, XL takes all
 * of its own except .gitattributes.
 */
const ACE_STEP = {
  intent: "song-and-vocals",
  outputFormat: "Stereo music with optional vocals",
  requiresAppleSilicon: false,
  licenseName: "MIT",
  sourceUrl: "https://github.com/ace-step/ACE-Step-1.5",
} as const;

/**
 * Entries with the same intent stand together, in the order of `INTENT_LABELS`; catalog.test.ts
 * checks that order and the group sizes 3, 2 and 2. It also expects `maxDuration` on exactly the
 * first three entries, so a new entry here means changing the test.
 */
export const MUSIC_MODELS: readonly CatalogModel[] = [
  {
    id: "stable-audio-3-small-music",
    name: "Stable Audio 3 Small Music",
    shortName: "SA3 Music",
    ...smallStableAudio("sm-music", "Music"),
    intentLabel: "Loops, riffs, and production elements",
    summary:
      "Turns text into instrumental music: short loops, riffs, and production parts. Installs the official MLX weights, which run on Apple Silicon.",
    capabilities: [
      "Text to instrumental music through MLX",
      "Durations up to 120 seconds",
      "Runs through the same adapter as Small SFX",
    ],
    limitations: ["No speech, vocals, or singing", ...STABLE_AUDIO_TERMS],
  },
  {
    id: "stable-audio-3-small-sfx",
    name: "Stable Audio 3 Small SFX",
    shortName: "SA3 SFX",
    ...smallStableAudio("sm-sfx", "Effects"),
    intentLabel: "Sound effects, textures, and one-shots",
    summary:
      "The same compact architecture as Small Music, tuned instead for sound effects, foley, impacts, textures, and ambience.",
    capabilities: [
      "Text to sound effects through MLX",
      "Durations up to 120 seconds",
      "Sharp attacks, percussive one-shots, and unusual source material",
    ],
    limitations: ["Not a vocal model", ...STABLE_AUDIO_TERMS],
  },
  {
    id: "stable-audio-3-medium",
    name: "Stable Audio 3 Medium",
    shortName: "SA3 Medium",
    ...stableAudio("medium", "l"),
    intentLabel: "Higher-quality loops, music, and SFX",
    summary:
      "A larger DiT paired with the SAME-L codec, for richer music, stems, and sound design of up to about six minutes in length.",
    capabilities: [
      "Text to audio through MLX",
      "Durations up to about 380 seconds",
      "Music, stems, and effects from one checkpoint",
      "Audio to audio, guided by an imported file",
    ],
    limitations: ["Larger download and peak memory than the Small models", ...STABLE_AUDIO_TERMS],
    maxDuration: "380 seconds",
    parametersLabel: "MLX medium · SAME-L",
    estimatedMemoryGb: 7.2,
    minMemoryBytes: 16 * GIB,
    minFreeDiskBytes: 10 * GIB,
    approximatePackageBytes: 6_440_000_000,
    packageContents: [
      "Medium DiT weights (~2.7 GB)",
      "SAME-L encoder and decoder (~2.7 GB)",
      "T5Gemma text encoder (~541 MB)",
    ],
  },
  {
    id: "magenta-realtime-2-small",
    name: "Magenta RealTime 2 Small",
    shortName: "MRT2 Small",
    ...magentaRealtime("mrt2_small", "Real time on any Apple Silicon Mac"),
    intentLabel: "Live playable AI instrument",
    summary:
      "Streams music continuously, with about 200 ms of control latency. Installs the shared MusicCoCa and SpectroStream resources and the small weights.",
    limitations: [
      "Real-time streaming needs Apple Silicon",
      LIVE_ONLY,
      "The Base checkpoint is not included",
    ],
    parametersLabel: "230M",
    estimatedMemoryGb: 3,
    minFreeDiskBytes: 3 * GIB,
    approximatePackageBytes: MAGENTA_RESOURCES_BYTES + 464_331_548,
    packageContents: [MAGENTA_RESOURCES, "Model function file (456 MB)", "State file (8.68 MB)"],
  },
  {
    id: "magenta-realtime-2-base",
    name: "Magenta RealTime 2 Base",
    shortName: "MRT2 Base",
    ...magentaRealtime("mrt2_base", "Higher capacity than Small"),
    intentLabel: "High-fidelity live playable AI instrument",
    summary:
      "The full model of 2.4 billion parameters, for richer and more detailed live streaming on higher-end Apple Silicon Macs.",
    limitations: [
      "Live sessions need an M2 Max, M3 Max, M4 Pro, M5 Pro, or M5 Max",
      LIVE_ONLY,
      "Much larger download and memory use than Small",
    ],
    parametersLabel: "2.4B",
    estimatedMemoryGb: 6,
    minFreeDiskBytes: 5 * GIB,
    approximatePackageBytes: MAGENTA_RESOURCES_BYTES + 2_788_354_715,
    packageContents: [MAGENTA_RESOURCES, "Model function file (2.77 GB)", "State file (16.9 MB)"],
  },
  {
    id: "ace-step-1.5",
    name: "ACE-Step 1.5 Turbo",
    shortName: "ACE-Step Turbo",
    ...ACE_STEP,
    ...fromRepository("ACE-Step/Ace-Step1.5", { includePrefixes: ["acestep-v15-turbo/"] }),
    intentLabel: "General song and vocal music",
    summary: "The Turbo checkpoint of ACE-Step 1.5, for instrumental music and songs with vocals.",
    capabilities: [
      "Instrumental and vocal output",
      "Lyrics in more than 50 languages",
      "Conditioning on reference audio",
      "Covers, repainting, and LoRA upstream",
    ],
    limitations: [NOT_YET_USABLE],
    parametersLabel: "~2B DiT",
    estimatedMemoryGb: 6,
    minMemoryBytes: 8 * GIB,
    minFreeDiskBytes: 5 * GIB,
    approximatePackageBytes: 4_791_777_953,
    packageContents: [
      "Turbo weights (4.79 GB)",
      "Silence latent (3.84 MB)",
      "Config and model code",
    ],
  },
  {
    id: "ace-step-1.5-xl-turbo",
    name: "ACE-Step 1.5 XL Turbo",
    shortName: "ACE-Step XL",
    ...ACE_STEP,
    ...fromRepository("ACE-Step/acestep-v15-xl-turbo"),
    intentLabel: "High-fidelity song and vocal music",
    summary:
      "The Turbo variant of ACE-Step 1.5 with a 4B DiT, distilled to generate a whole song in only eight steps.",
    capabilities: [
      "Instrumental and vocal output",
      "Generates in eight steps",
      "Better quality than the 2B Turbo",
      "Native MLX support",
      "Works with the 0.6B, 1.7B, and 4B ACE-Step language models",
    ],
    limitations: [
      "About 18.6 GB of bf16 weights",
      "20 GB of VRAM recommended upstream",
      NOT_YET_USABLE,
    ],
    parametersLabel: "~4B DiT",
    estimatedMemoryGb: 20,
    minMemoryBytes: 20 * GIB,
    minFreeDiskBytes: 20 * GIB,
    approximatePackageBytes: 19_953_376_749,
    packageContents: [
      "Four weight shards (~18.6 GB)",
      "Shard index",
      "Silence latent",
      "Config and model code",
    ],
  },
];
