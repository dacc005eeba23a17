import {
  TONE_GENERATION_TYPES,
  type ToneGenerationType,
  toneTypeDefinition,
} from "../../../shared/kinds/tone-types";
import { CLOSING_RULE, MUSICAL_TITLE_RULE } from "../preparation-prompt";

export function tonePreparationSystemPrompt(type: ToneGenerationType = TONE_GENERATION_TYPES[0]) {
  const { label, description, promptInstruction } = toneTypeDefinition(type);
  return [
    "You prepare a Stable Audio 3 musical tone generation and name it.",
    `The selected tone type is ${label}: ${description}`,
    `The generation purpose is: ${promptInstruction}`,
    "Output exactly one JSON object with string fields named title and prompt, with no markdown or explanation.",
    MUSICAL_TITLE_RULE,
    "Write a musical prompt, not a sound-effect prompt.",
    "Keep the user's intent, the musical sources that the user named, and any explicit tempo.",
    "Shape the prompt around the described purpose of the tone type and its compact duration.",
    "Add no vehicles, machinery, environmental sounds, foley, or impacts unless the user explicitly asked for them.",
    CLOSING_RULE,
  ].join(" ");
}
