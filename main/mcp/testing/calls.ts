import { randomUUID } from "node:crypto";

const SOUND = {
  mood: "Warm",
  production: "close",
  recordingMedium: "tape",
  effects: "dry, no added effects",
};
const MUSIC = {
  format: "Band",
  genre: "Funk",
  subgenre: "Nu-Funk",
  style: "Modern",
  tempoBpm: 100,
  musicalKey: "A minor",
  instruments: "bass, drums",
  ...SOUND,
};
const STABLE = { modelId: "stable-audio-3-medium", durationSeconds: 5, seed: 7 };
const LYRIA = { modelId: "lyria-3-clip-preview", lyricsMode: "instrumental", lyricsText: "" };
const SAMPLE = { ...MUSIC, type: "music", playbackIntent: "loop", tags: ["Funk", "Dusty"] };

const CALLS = {
  sample: { name: "generate_sample", fields: { ...STABLE, ...SAMPLE } },
  lyriaSample: { name: "generate_sample", fields: { ...LYRIA, ...SAMPLE } },
  effect: {
    name: "generate_sfx",
    fields: { ...STABLE, ...SOUND, style: "natural", playbackIntent: "one-shot", tags: ["Door"] },
  },
  tone: {
    name: "generate_tone",
    fields: {
      ...STABLE,
      ...MUSIC,
      type: "ringtone",
      openingStyle: "immediate",
      endingStyle: "clean",
    },
  },
  song: { name: "generate_song", fields: { ...STABLE, ...MUSIC, durationSeconds: 120 } },
  lyriaSong: { name: "generate_song", fields: { ...LYRIA, ...MUSIC } },
} as const;

export type CallName = keyof typeof CALLS;

/** A complete call for a new item. A change to undefined leaves its field out. */
export function generationCall(what: CallName, changes: object = {}) {
  const { name, fields } = CALLS[what];
  const input = {
    requestId: randomUUID(),
    title: "From Afar",
    prompt: "a slow groove",
    ...fields,
    ...changes,
  };
  return { name, arguments: JSON.parse(JSON.stringify(input)) as Record<string, unknown> };
}

/** A result's text: the JSON of a success or a refusal, or the helper's own sentence. */
// biome-ignore lint/suspicious/noExplicitAny: a test reads what it likes from an answer
export function answerOf(result: object): any {
  const [{ text }] = (result as { content: [{ text: string }] }).content;
  return text.startsWith("{") ? JSON.parse(text) : text;
}
