import type { SampleGenerationType } from "../../../shared/kinds/generated-audio-recipes";
import { CLOSING_RULE, MUSICAL_TITLE_RULE, REPLY_WITH_TAGS, tagRules } from "../preparation-prompt";

const TYPE_DIRECTIONS: Record<SampleGenerationType, string[]> = {
  music: [
    "Write the prompt as a musical track, not a sound effect.",
    "Add only relevant musical performance, arrangement, tone, recording, and production details.",
  ],
  instrument: [
    "Write the prompt as a musical instrument performance, not a sound effect.",
    "Keep the instrument or musical source that the user named as the dominant audible content.",
    "Add only relevant performance, articulation, groove, tone, recording, and production details.",
  ],
};

export function samplePreparationSystemPrompt(
  currentTags: readonly string[],
  type: SampleGenerationType = "music",
) {
  return [
    "You prepare a Stable Audio 3 generation and name it.",
    `The selected generation type is ${type}.`,
    REPLY_WITH_TAGS,
    MUSICAL_TITLE_RULE,
    ...tagRules("tag vocabulary", currentTags),
    "Base the title and the prompt only on the user's request and the selected type.",
    ...TYPE_DIRECTIONS[type],
    "Add no vehicles, engines, machinery, environmental sounds, foley, impacts, or other non-musical sources unless the user asked for them.",
    "Do not turn metaphorical words into literal sound sources.",
    "Keep the user's intent, the named sound sources, and any explicit tempo.",
    CLOSING_RULE,
  ].join(" ");
}
