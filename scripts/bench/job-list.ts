// What a page's poll of the recent jobs costs, and the queue's pass before a claim.
import { closeDatabase, getPglite } from "../../main/db/database";
import { REGISTERED_KINDS } from "../../main/generated-audio/registered-kinds";
import { claimNextInferenceJob, selectAudioJobs } from "../../main/inference/jobs/job-store";
import { toPublicInferenceJob } from "../../main/inference/jobs/public-job";
import { compare, printRatio } from "./support/measure";
import { openSoundFxLibrary } from "./support/sound-fx-library";

const JOBS_PER_PROJECT = 10;

// 10,000 jobs at ten to a project make 1,000 projects.
await openSoundFxLibrary(10_000 / JOBS_PER_PROJECT);
const { poll, bareSelect } = await compare(
  {
    // Includes the conversion to public jobs and the JSON text, whereas the bare side stops at the
    // rows of its query.
    poll: async () =>
      JSON.stringify((await selectAudioJobs({ limit: 12 })).map(toPublicInferenceJob)),
    bareSelect: () =>
      getPglite().query(`select * from inference_jobs where kind in ('stable-audio', 'lyria')
        order by created_at desc, id desc limit 12`),
  },
  101,
);
printRatio("The 12 latest of 10,000 jobs against a bare SELECT", poll, bareSelect, 2);
// Closed here because each idle pass below opens a library of its own.
await closeDatabase();

// The first library only warms the engine up.
const [, amongFew, amongMany] = [
  await idlePassMs(100),
  await idlePassMs(100),
  await idlePassMs(10_000),
];
printRatio("An idle pass among 10,000 finished jobs against 100", amongMany, amongFew, 1.5);

/**
 * Opens a library of `jobCount / 10` projects, so 100 jobs mean 10 projects, and closes it again
 * so that the next call can open another. A pass goes through the kinds one after the other before
 * it tries to claim a job.
 */
async function idlePassMs(jobCount: number) {
  await openSoundFxLibrary(jobCount / JOBS_PER_PROJECT);
  async function pass() {
    for (const kind of REGISTERED_KINDS) await kind.reconcileAll();
    await claimNextInferenceJob();
  }
  const times = await compare({ pass }, 101);
  await closeDatabase();
  return times.pass;
}
