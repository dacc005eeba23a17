import { InvalidRequestError } from "./errors";
import { isOneOf } from "./guards";

export const LYRIA_CLIP_MODEL_ID = "lyria-3-clip-preview";
export const LYRIA_SONG_MODEL_ID = "lyria-3.5";
export const LYRIA_MODEL_IDS = [LYRIA_CLIP_MODEL_ID, LYRIA_SONG_MODEL_ID] as const;
export type LyriaModelId = (typeof LYRIA_MODEL_IDS)[number];

export const LYRIA_MODELS = [
  { id: LYRIA_CLIP_MODEL_ID, name: "Lyria 3 Clip (Cloud)" },
  { id: LYRIA_SONG_MODEL_ID, name: "Lyria 3.5 (Cloud)" },
] as const;

export const VOCAL_ARRANGEMENTS = ["accompanied", "a-cappella"] as const;
export type VocalArrangement = (typeof VOCAL_ARRANGEMENTS)[number];

export const LYRICS_MODES = ["instrumental", "generated", "custom"] as const;
export type LyricsMode = (typeof LYRICS_MODES)[number];

export const MAX_TARGET_DURATION_SECONDS = 380;
export const MAX_LYRICS_LENGTH = 8000;

export interface LyriaGenerationSettings {
  targetDurationSeconds: number | null;
  vocalArrangement: VocalArrangement;
  lyricsMode: LyricsMode;
  lyricsText: string;
}

type UncheckedSettings = { [Field in keyof LyriaGenerationSettings | "modelId"]?: unknown };

export function isLyriaModelId(value: unknown): value is LyriaModelId {
  return isOneOf(value, LYRIA_MODEL_IDS);
}

/** A setting that is absent or null takes its default. Lyrics pass unchanged in every mode. */
export function parseLyriaGenerationSettings(input: UncheckedSettings): LyriaGenerationSettings {
  const targetDurationSeconds = parseTargetDuration(input);
  const vocalArrangement = input.vocalArrangement ?? "accompanied";
  const lyricsMode = input.lyricsMode ?? "instrumental";
  const lyricsText = input.lyricsText ?? "";

  if (!isOneOf(vocalArrangement, VOCAL_ARRANGEMENTS)) {
    throw new InvalidRequestError("vocalArrangement must be accompanied or a-cappella");
  }
  if (!isOneOf(lyricsMode, LYRICS_MODES)) {
    throw new InvalidRequestError("lyricsMode must be instrumental, generated, or custom");
  }
  if (
    typeof lyricsText !== "string" ||
    lyricsText.length > MAX_LYRICS_LENGTH ||
    FORBIDDEN_IN_LYRICS.test(lyricsText)
  ) {
    throw new InvalidRequestError(
      `lyricsText must contain at most ${MAX_LYRICS_LENGTH} characters without control characters`,
    );
  }
  if (lyricsMode === "custom" && lyricsText.trim() === "") {
    throw new InvalidRequestError("lyricsText is required for custom lyrics");
  }
  if (vocalArrangement === "a-cappella" && lyricsMode === "instrumental") {
    throw new InvalidRequestError(
      "vocalArrangement a-cappella requires generated or custom lyrics",
    );
  }
  return { targetDurationSeconds, vocalArrangement, lyricsMode, lyricsText };
}

export function compileLyriaPrompt(direction: string, settings: LyriaGenerationSettings): string {
  const blocks: string[] = [];
  if (settings.targetDurationSeconds !== null) {
    blocks.push(
      `Target duration: approximately ${settings.targetDurationSeconds} seconds. Shape the piece to end naturally around this length. This target takes precedence over other duration instructions in the musical direction.`,
    );
  }
  if (settings.vocalArrangement === "a-cappella") {
    blocks.push(
      "A cappella throughout. Unaccompanied voices only; no instruments, percussion, beatboxing, or backing track. Apply the musical direction to the voices only.",
    );
  }
  blocks.push(`Musical direction:\n${direction}`, VOCAL_DIRECTIONS[settings.lyricsMode]);
  if (settings.lyricsMode === "custom") blocks.push(`Custom lyrics:\n${settings.lyricsText}`);
  return blocks.join("\n\n");
}

/** The ASCII control characters, except tab, line feed and carriage return. */
const FORBIDDEN_IN_LYRICS = /[^\P{Cc}\t\n\r\u0080-\u009f]/u;

const VOCAL_DIRECTIONS: Record<LyricsMode, string> = {
  instrumental: "Instrumental only. No vocals or sung lyrics.",
  generated: "Include vocals. Write original lyrics matching the musical direction.",
  custom:
    "Include vocals singing these custom lyrics. Preserve their wording and section structure.",
};

function parseTargetDuration({ modelId, targetDurationSeconds: seconds }: UncheckedSettings) {
  if (seconds === undefined || seconds === null) return null;
  if (
    modelId !== LYRIA_SONG_MODEL_ID ||
    typeof seconds !== "number" ||
    !Number.isInteger(seconds) ||
    seconds < 1 ||
    seconds > MAX_TARGET_DURATION_SECONDS
  ) {
    throw new InvalidRequestError(
      `targetDurationSeconds must be an integer from 1 to ${MAX_TARGET_DURATION_SECONDS} for Lyria 3.5 only`,
    );
  }
  return seconds;
}
