import { MAX_TITLE_LENGTH } from "../generated-audio";
import { truncateCodePoints } from "../text";

const TEMPO_ASIDE = /(?:,\s*)?\b\d{1,3}\s*bpm\b/gi;

/** The first four words of a prompt, its tempo left out; null when no word remains. */
export function promptDerivedTitle(prompt: string) {
  const words = prompt.replace(TEMPO_ASIDE, " ").trim().split(/\s+/).slice(0, 4).join(" ");
  if (words === "") return null;

  return truncateCodePoints(words.charAt(0).toUpperCase() + words.slice(1), MAX_TITLE_LENGTH);
}

export function untitledGeneratedAudioTitle(createdAt = new Date()) {
  if (Number.isNaN(createdAt.getTime())) {
    throw new Error("Untitled generation title requires a valid date.");
  }
  const moment = createdAt.toLocaleString(undefined, { dateStyle: "medium", timeStyle: "medium" });
  return `Untitled - ${moment}`;
}
