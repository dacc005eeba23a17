import { existsSync } from "node:fs";
import { join } from "node:path";
import { isNotNull } from "drizzle-orm";
import { getDb } from "../db/database";
import { songVariations } from "../db/schema";

/** Below the library's root. An input lies there as `<id>.wav`. */
export const SONG_AUDIO_INPUTS_FOLDER = join("audio-inputs", "songs");

/** Whether a song would lose its input if the library changed roots without its files. */
export async function strandsAudioInputs(fromRoot: string, toRoot: string) {
  const named = await getDb()
    .selectDistinct({ id: songVariations.audioInputId })
    .from(songVariations)
    .where(isNotNull(songVariations.audioInputId));
  return named.some(({ id }) => {
    const liesIn = (root: string) => existsSync(join(root, SONG_AUDIO_INPUTS_FOLDER, `${id}.wav`));
    return liesIn(fromRoot) && !liesIn(toRoot);
  });
}
