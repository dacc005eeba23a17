// Projects and playlists in a library of 5,000 items, and in one of 500.

import { listPlaylistAudio } from "../../main/collections/playlists/playlist-audio";
import {
  createPlaylist,
  getPlaylist,
  setPlaylistTracks,
} from "../../main/collections/playlists/playlists";
import { setTolmiraProjectMembership } from "../../main/collections/projects/memberships";
import { getTolmiraProject } from "../../main/collections/projects/project-detail";
import { insertProjectRow } from "../../main/collections/projects/project-rows";
import { closeDatabase, getDb } from "../../main/db/database";
import { inferenceJobs, soundFxProjects } from "../../main/db/schema";
import { listProjects } from "../../main/generated-audio/project-views";
import { SOUND_FX_KIND } from "../../main/generated-audio/sound-fx/sound-fx-projects";
import { isAudioJob } from "../../main/inference/jobs/job-rows";
import { MAX_PLAYLIST_TRACKS } from "../../shared/playlists";
import { compare, printRatio } from "./support/measure";
import { openSoundFxLibrary } from "./support/sound-fx-library";

const MEMBER_COUNT = 20;

/**
 * Each call ends by closing the database, so the two libraries have to be measured one after the
 * other.
 */
const small = await measureLibrary(500);
const large = await measureLibrary(5000);
printRatio("A Project of 20 against the full lists", large.project, large.lists, 0.1);
printRatio("A search for everything against the full lists", large.search, large.lists, 1);
// The large library has ten times the items, but the playlist does not grow with it. A cost that
// followed the library would come out near 10, well over the goal of 3.
printRatio("Reading 500 tracks, large library against small", large.read, small.read, 3);
printRatio("Replacing 500 tracks, large library against small", large.replace, small.replace, 3);

/** All items are Sound FX, so that their list stands for all four. */
async function measureLibrary(itemCount: number) {
  await openSoundFxLibrary(itemCount);
  const project = await insertProjectRow({
    id: crypto.randomUUID(),
    name: "Film",
    coverGradient: "dusk",
  });
  for (const { id } of await getDb().select().from(soundFxProjects).limit(MEMBER_COUNT)) {
    await setTolmiraProjectMembership(project.id, "sound-fx", id, true);
  }
  // The limit keeps the playlist at one length in both libraries, as long as the small one has
  // that many audio jobs.
  const jobs = await getDb()
    .select()
    .from(inferenceJobs)
    .where(isAudioJob)
    .limit(MAX_PLAYLIST_TRACKS);
  const trackIds = jobs.map((job) => job.id);
  const { id } = await createPlaylist({ name: "Night" });
  // Counts along with the playlist's own revision, which goes up with each replacement. One run of
  // `replace` uses two numbers, first 0 and 1, then 2 and 3, so nothing else may change this
  // playlist during the comparison.
  let revision = 0;

  const times = await compare(
    {
      lists: () => listProjects(SOUND_FX_KIND),
      project: () => getTolmiraProject(project.id),
      search: () => listPlaylistAudio(),
      async replace() {
        // Emptied first, so that every track is new and has to be checked.
        await setPlaylistTracks(id, { revision: revision++, trackIds: [] });
        await setPlaylistTracks(id, { revision: revision++, trackIds });
      },
      // The playlist is created without tracks and nothing but `replace` fills it, so this stands
      // after it. `replace` ends with the full list, never with the empty one.
      read: () => getPlaylist(id),
    },
    3,
  );
  // Without this, the database of this library would still be open when the next call sets up its
  // own.
  await closeDatabase();
  return times;
}
