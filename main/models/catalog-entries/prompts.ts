/*
 * Lists the language models that help with prompts, which catalog.ts puts last. Both entries
 * spread the shared fields, then the links and source of their MLX repository, then their own
 * values, which win over the spreads.
 */
import { GIB } from "../../../shared/byte-units";
import type { CatalogModel } from "../catalog-model";
import { fromRepository, hubPage } from "./hub-repository";

/**
 * Leaves out `minMemoryBytes` because the two models differ: 8 * GIB for 1.7B, 16 * GIB for 4B.
 */
const PROMPT_ASSISTANT = {
  intent: "prompt-assist",
  intentLabel: "Prompt enhancement",
  outputFormat: "Text",
  requiresAppleSilicon: true,
  sourceUrl: "https://github.com/ml-explore/mlx-lm",
  packageContents: ["MLX 4-bit weights and tokenizer"],
} as const;

const NOT_A_CHAT = "Not a general chat assistant";
/**
 * The 4B entry downloads the MLX conversion but takes its license and terms links from this page.
 * They must follow the `fromRepository` spread, or the links to the conversion would replace them;
 * `modelCardUrl` still points to the conversion.
 */
const UNCONVERTED_4B_PAGE = hubPage("Qwen/Qwen3-4B-Instruct-2507");

export const PROMPT_MODELS: readonly CatalogModel[] = [
  {
    id: "qwen3-1.7b",
    name: "Qwen3 1.7B",
    shortName: "Qwen3 1.7B",
    ...PROMPT_ASSISTANT,
    ...fromRepository("mlx-community/Qwen3-1.7B-4bit"),
    summary: "A compact on-device language model (MLX 4-bit) that helps with prompts.",
    capabilities: [
      "Prompt enhancement and structured help",
      "Runs on Apple Silicon through MLX LM",
    ],
    limitations: ["Follows instructions less well than 4B", NOT_A_CHAT],
    parametersLabel: "1.7B · 4-bit MLX",
    estimatedMemoryGb: 2.5,
    minMemoryBytes: 8 * GIB,
    minFreeDiskBytes: 2 * GIB,
    approximatePackageBytes: 1_100_000_000,
    licenseName: "Apache 2.0 / Qwen license",
  },
  {
    id: "qwen3-4b-instruct-2507",
    name: "Qwen3 4B Instruct 2507",
    shortName: "Qwen3 4B",
    ...PROMPT_ASSISTANT,
    ...fromRepository("mlx-community/Qwen3-4B-Instruct-2507-4bit"),
    summary:
      "A higher-quality on-device Instruct model (MLX 4-bit) for creative and structured help with prompts.",
    capabilities: [
      "Stronger instruction following and creative writing",
      "Prompt enhancement",
      "Runs on Apple Silicon through MLX LM",
    ],
    limitations: ["Needs at least 16 GB of unified memory", NOT_A_CHAT],
    parametersLabel: "4B · 4-bit MLX",
    estimatedMemoryGb: 4.5,
    minMemoryBytes: 16 * GIB,
    minFreeDiskBytes: 4 * GIB,
    approximatePackageBytes: 2_278_970_666,
    licenseName: "Apache 2.0",
    licenseUrl: `${UNCONVERTED_4B_PAGE}/blob/main/LICENSE`,
    termsUrls: [UNCONVERTED_4B_PAGE],
  },
];
