// The library list and the sweep before every claim, in a library of 1,000 Sound FX projects.
import { getTableColumns } from "drizzle-orm";
import { closeDatabase, getPglite } from "../../main/db/database";
import { soundFxVariations } from "../../main/db/schema";
import { listProjects } from "../../main/generated-audio/project-views";
import { REGISTERED_KINDS } from "../../main/generated-audio/registered-kinds";
import { SOUND_FX_KIND } from "../../main/generated-audio/sound-fx/sound-fx-projects";
import { compare, printRatio } from "./support/measure";
import { openSoundFxLibrary } from "./support/sound-fx-library";

const PROJECT_COUNT = 1000;
/** One pass is so short that it would mostly measure the collection of the others' garbage. */
const PASSES = 20;

await openSoundFxLibrary(PROJECT_COUNT);

const plainColumns = Object.values(getTableColumns(soundFxVariations))
  .map(({ name }) => name)
  .filter((name) => !name.endsWith("prompt"));

const { list, plainRead, sweeps } = await compare({
  async list() {
    const listed = await listProjects(SOUND_FX_KIND);
    if (listed.length !== PROJECT_COUNT) throw new Error(`Listed ${listed.length} projects.`);
  },
  plainRead: () => getPglite().query(`select ${plainColumns.join()} from sound_fx_variations`),
  async sweeps() {
    for (let pass = 0; pass < PASSES; pass++) {
      for (const kind of REGISTERED_KINDS) await kind.reconcileAll();
    }
  },
});
printRatio("The list against a plain read of its variations", list, plainRead, 1);
printRatio("The idle sweeps of all kinds against the list", sweeps / PASSES, list, 0.1);
await closeDatabase();
