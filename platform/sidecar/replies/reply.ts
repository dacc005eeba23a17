import { seededRandom } from "../../synthesis/random";
import type { TextPayload } from "../wire";
import { keywords, nameOf } from "./keywords";
import {
  type AdvancedSongInput,
  completeAdvancedSong,
  type SimpleSongInput,
  selectSimpleSong,
} from "./song-recipes";
import { type SongTitleInput, songTitles } from "./song-titles";

/** The first row whose pattern the system prompt matches tells what is being prepared. */
const MANNERS = [
  {
    pattern: /sound-effect generation/,
    detail: "closely recorded and detailed, with natural movement and a clear sense of space",
    spareTags: ["Foley", "Detailed", "Natural"],
  },
  {
    pattern: /tone type is Alarm/,
    detail: "an insistent repeating figure that builds in urgency, bright and clear",
    spareTags: [],
  },
  {
    pattern: /tone type is Ringtone/,
    detail: "a short memorable motif, recognisable from its first note, bright and clear",
    spareTags: [],
  },
  {
    pattern: /type is instrument/,
    detail: "played solo with expressive dynamics, closely recorded with a warm tone",
    spareTags: ["Solo", "Expressive", "Studio"],
  },
  {
    pattern: /name it/,
    detail: "with a steady groove, a balanced arrangement and a warm, polished mix",
    spareTags: ["Groove", "Warm", "Studio"],
  },
];

/** What a small language model would answer: the system prompt tells which reply is wanted. */
export function composeReply({ prompt: request, system }: TextPayload, jobId: string): string {
  const [, input] = /^Input JSON:\n(\{.*\})/ms.exec(request) ?? [];
  if (input) return JSON.stringify(songReply(JSON.parse(input), jobId));

  const manner = MANNERS.find(({ pattern }) => pattern.test(system ?? ""));
  const wish = request.trim().replace(/[.\s]+$/, "");
  if (!manner || !system) return `${wish}, rich in detail and clearly recorded.`;

  const words = keywords(wish);
  const title = nameOf(wish) || "Sketch";
  const prompt = `${wish.split(/\s+/).slice(0, 44).join(" ")}, ${manner.detail}.`;
  if (!system.includes("named tags")) return JSON.stringify({ title, prompt });

  const known = vocabulary(system);
  const isCovered = (word: string) => known.some((tag) => keywords(tag).includes(word));
  const tags = [...known, ...words.filter((word) => !isCovered(word))].slice(0, 4);
  const spare = manner.spareTags.filter((tag) => !tags.includes(tag));
  return JSON.stringify({
    title,
    prompt,
    tags: [...tags, ...spare].slice(0, Math.max(3, tags.length)),
  });
}

/** Text jobs have no seed. Without the job's id, each genre would have one surprise. */
function songReply(input: SimpleSongInput | AdvancedSongInput | SongTitleInput, jobId: string) {
  const random = seededRandom(jobId);
  if ("task" in input) return { titleCandidates: songTitles(input, random) };
  return input.mode === "simple"
    ? selectSimpleSong(input, random)
    : completeAdvancedSong(input, random);
}

function vocabulary(system: string): string[] {
  const [, list = "[]"] = /tags field only: (\[(?:"(?:[^"\\]|\\.)*",?)*\])/.exec(system) ?? [];
  return JSON.parse(list);
}
