import type { TextPayload } from "./wire";

const FILLERS = new Set(
  `a an the and or but of in on at to for from by with without into onto over under through like as
   some very that which this it its is are be then while me my please make create generate sound
   sounds bpm second seconds`.split(/\s+/),
);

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
export function composeReply({ prompt: request, system }: TextPayload): string {
  const manner = MANNERS.find(({ pattern }) => pattern.test(system ?? ""));
  const wish = request.trim().replace(/[.\s]+$/, "");
  if (!manner || !system) return `${wish}, rich in detail and clearly recorded.`;

  const words = keywords(wish);
  const title = [...words.slice(0, 4), ...(words.length < 2 ? ["Sketch"] : [])].join(" ");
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

/** The words that carry meaning, once each, in Title Case. */
function keywords(text: string) {
  const words = text.toLowerCase().match(/\p{L}[\p{L}\p{M}'’-]{1,23}/gu) ?? [];
  return [...new Set(words)]
    .filter((word) => !FILLERS.has(word))
    .map((word) => word.replace(/^\p{L}/u, (first) => first.toUpperCase()));
}

function vocabulary(system: string): string[] {
  const [, list = "[]"] = /tags field only: (\[(?:"(?:[^"\\]|\\.)*",?)*\])/.exec(system) ?? [];
  return JSON.parse(list);
}
