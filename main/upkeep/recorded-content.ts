import { activeLibraryStorageBase, libraryRoot } from "../library/storage-root";
import { expectRecordedAudio } from "../library/stored-job-paths";
import { modelRoot } from "../models/storage-root";
import { getSetting } from "../storage/settings";

/**
 * Tells each store whether earlier runs have left something in it, so that a root which is missing
 * counts as a drive that is away. No table lists the models, but setup ends only with some.
 */
export async function expectRecordedContent({ isSetUp }: { isSetUp: boolean }) {
  const base = activeLibraryStorageBase();
  if (base !== null) {
    await expectRecordedAudio(base, [libraryRoot.unresolvedRootForStorageBase(base)]);
  }
  if (isSetUp) modelRoot.expectContentUnder(getSetting("activeModelStorageLocation"));
}
