// The library list and the sweep before every claim, in a library of 1,000 Sound FX and 1,000 songs.

import { getTableColumns, getTableName, type Table } from "drizzle-orm";
import { closeDatabase, getPglite } from "../../main/db/database";
import { songVariations, soundFxVariations } from "../../main/db/schema";
import { listProjects } from "../../main/generated-audio/project-views";
import { REGISTERED_KINDS } from "../../main/generated-audio/registered-kinds";
import { SONG_KIND } from "../../main/generated-audio/songs/song-projects";
import { SOUND_FX_KIND } from "../../main/generated-audio/sound-fx/sound-fx-projects";
import { compare, printRatio } from "./support/measure";
import { addSongs } from "./support/song-library";
import { openSoundFxLibrary } from "./support/sound-fx-library";

const PROJECT_COUNT = 1000;
/** One pass is so short that it would mostly measure the collection of the others' garbage. */
const PASSES = 20;

await openSoundFxLibrary(PROJECT_COUNT);
// The songs join the Sound FX in the same database, so the sweeps face both sets at once.
await addSongs(PROJECT_COUNT);

function readPlainly(table: Table) {
  // `name` is the column's name in the database and not the key in the schema, so it can go
  // straight into the SQL. Columns whose name ends in `prompt` are left out of the plain read.
  const columns = Object.values(getTableColumns(table))
    .map(({ name }) => name)
    .filter((name) => !name.endsWith("prompt"));
  return getPglite().query(`select ${columns.join()} from ${getTableName(table)}`);
}

const { list, plainRead, songs, plainSongs, sweeps } = await compare(
  {
    // The check makes the run fail if the list is short, since an incomplete one would look fast.
    async list() {
      const listed = await listProjects(SOUND_FX_KIND);
      if (listed.length !== PROJECT_COUNT) throw new Error(`Listed ${listed.length} projects.`);
    },
    plainRead: () => readPlainly(soundFxVariations),
    songs: () => listProjects(SONG_KIND),
    plainSongs: () => readPlainly(songVariations),
    async sweeps() {
      // Twenty passes make up one measured run, so the result is divided by `PASSES` below. For
      // example, 40 ms for `sweeps` means 2 ms a pass, which against a list of 20 ms gives 0.1.
      for (let pass = 0; pass < PASSES; pass++) {
        for (const kind of REGISTERED_KINDS) await kind.reconcileAll();
      }
    },
  },
  3,
);
printRatio("The list against a plain read of its variations", list, plainRead, 1);
printRatio("The songs against a plain read of their variations", songs, plainSongs, 1);
printRatio("The idle sweeps of all kinds against the list", sweeps / PASSES, list, 0.1);
await closeDatabase();
