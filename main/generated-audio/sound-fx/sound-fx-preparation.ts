import { CLOSING_RULE, REPLY_WITH_TAGS, tagRules } from "../preparation-prompt";

export function soundFxPreparationSystemPrompt(currentTags: readonly string[]) {
  return [
    "You prepare a Stable Audio 3 sound-effect generation and name it.",
    REPLY_WITH_TAGS,
    "The title must be a concise display name of 2 to 5 words, with no duration in it.",
    ...tagRules("Sound FX tag vocabulary", currentTags),
    "Base the title and the prompt only on the user's request.",
    "Write the prompt as a sound effect, not a musical composition.",
    "Keep the sound sources that the user named and the user's intent, adding only relevant detail of material, motion, space, recording, and processing.",
    "Add no instruments, melody, harmony, rhythm, tempo, or musical key.",
    CLOSING_RULE,
  ].join(" ");
}
