// A program that moves the library and pulls its own plug at a given moment.
// Arguments: the application's data folder, the destination, the moment.
import { app } from "#desktop";
import { initDatabase } from "../../db/database";
import type { StorageLocationDescriptor } from "../../storage/relocation/storage-descriptor";
import { createStorageLocationController } from "../../storage/relocation/storage-location-controller";
import { initSettings } from "../../storage/settings";
import { libraryControllerConfig } from "../../upkeep/library-location";

const [userData = "", destination = "", lastMoment] = process.argv.slice(2);
const real = libraryControllerConfig.descriptor;

function reach(moment: string) {
  if (moment === lastMoment) process.kill(process.pid, "SIGKILL");
}

const descriptor: StorageLocationDescriptor = {
  ...real,
  writeJournal(journal) {
    reach("renamed");
    real.writeJournal?.(journal);
  },
  async afterMove(destinationRoot, sourceRoot) {
    reach("journal synced");
    const undo = await real.afterMove?.(destinationRoot, sourceRoot);
    reach("paths rewritten");
    return undo;
  },
  commitLocations(preferred, active) {
    real.commitLocations(preferred, active);
    reach("settings written");
  },
};

app.setPath("userData", userData);
await initSettings();
await initDatabase();
await createStorageLocationController({ ...libraryControllerConfig, descriptor }).select(
  destination,
  ({ phase, completedBytes }) => reach(completedBytes > 0 ? `midway ${phase}` : phase),
);
process.exit(0);
