import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";

/** What stands in the prompt field of each kind's library page, until it has been generated. */
export const unsentPrompts = new Map<GeneratedAudioProjectKind, string>();
