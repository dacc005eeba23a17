import { MAX_PROJECT_TAGS } from "../../shared/generated-audio";
import { unlessRefused } from "../frame/refusals";
import type { GeneratedAudioKind } from "./kind";
import { normalizeTitle } from "./project-title";
import { normalizePrompt } from "./recipe-fields";
import { jsonObject } from "./reply-json";
import { type NormalizedTagName, sameTagAs, type TagService } from "./tags";

/** What is usable of the language model's reply. */
export interface PreparedReply {
  title: string | null;
  prompt: string | null;
  tags: NormalizedTagName[];
}

/** Reads the one JSON object in a reply, whatever fence or prose stands around it. */
export function parsePreparedReply(
  { texts, tags }: Pick<GeneratedAudioKind, "texts" | "tags">,
  text: string,
): PreparedReply | null {
  const reply = jsonObject(text);
  if (!reply) return null;

  const { title, prompt } = reply;
  return {
    title: typeof title === "string" ? unlessRefused(() => normalizeTitle(texts, title)) : null,
    prompt: unlessRefused(() => normalizePrompt(prompt)),
    tags: tags && Array.isArray(reply.tags) ? usableTags(tags, reply.tags) : [],
  };
}

function usableTags(tags: TagService, proposed: unknown[]) {
  return proposed
    .flatMap((name) => unlessRefused(() => tags.normalizeName(name)) ?? [])
    .filter((name, index, names) => names.findIndex(sameTagAs(name)) === index)
    .slice(0, MAX_PROJECT_TAGS);
}
