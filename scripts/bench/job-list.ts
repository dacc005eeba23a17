// What a page's poll of the job list costs, and the queue's pass before a claim.
import { closeDatabase, getPglite } from "../../main/db/database";
import { REGISTERED_KINDS } from "../../main/generated-audio/registered-kinds";
import { publicJobListJson } from "../../main/inference/jobs/job-list";
import { claimNextInferenceJob } from "../../main/inference/jobs/job-store";
import { compare, printRatio } from "./support/measure";
import { openSoundFxLibrary } from "./support/sound-fx-library";

const JOBS_PER_PROJECT = 10;

await openSoundFxLibrary(5000 / JOBS_PER_PROJECT);
const { full, unchanged, bareSelect } = await compare({
  write: () => getPglite().query("update app_preferences set id = id"),
  full: publicJobListJson,
  bareSelect: () => getPglite().query("select * from inference_jobs"),
  unchanged: publicJobListJson,
});
printRatio("The list of 5,000 jobs against a bare SELECT *", full, bareSelect, 2);
printRatio("The unchanged list against the full one", unchanged, full, 0.01);
await closeDatabase();

// The first library only warms the engine up.
const [, amongFew, amongMany] = [
  await idlePassMs(100),
  await idlePassMs(100),
  await idlePassMs(10_000),
];
printRatio("An idle pass among 10,000 finished jobs against 100", amongMany, amongFew, 1.5);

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
