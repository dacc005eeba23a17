/*
 * Takes samples, sound effects and tones through the life of a generated project, over the HTTP
 * API and with a scripted sidecar in place of real inference. createProject posts a request and
 * answers functions bound to that project, and the tests steer by waiting for the status of its
 * latest variation. Each scriptSidecar call sets up the steps that follow it, so the order of
 * scripting, requesting and waiting matters. What the API says is compared with the files in the
 * library, before and after a kill.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { REQUESTS } from "../main/generated-audio/testing/requests";
import { GENERATED_AUDIO_COLLECTIONS, GENERATED_AUDIO_LIST_KEYS } from "../shared/generated-audio";
import type { InferenceJobStatus } from "../shared/inference";
import type {
  AcceptedVariation,
  GeneratedAudioProjectSummary,
  GeneratedAudioProjectView,
} from "../shared/kinds/generated-audio-views";
import type { Application } from "./rig/application";
import { launch } from "./rig/launch";
import { scriptSidecar } from "./rig/sidecar-script";

const KINDS = ["sample", "sound-fx", "tone"] as const;
type Kind = (typeof KINDS)[number];

// Starting the application takes longer than anything in here, so the kinds share each start.

it("makes, varies, edits and deletes a project of each kind, and a power cut changes nothing", async () => {
  const app = await launch();
  const lives = [];
  // One kind after another, because they all script the same sidecar and would disturb each other
  // side by side.
  for (const kind of KINDS) lives.push({ kind, ...(await liveThrough(app, kind)) });

  await app.kill();
  await app.start();
  for (const { kind, project, left, keeper, keeperAudio } of lives) {
    // The list answers a project without its variations, so the summary is the full view with that
    // one field taken off.
    const { variations: _, ...summary } = left;
    expect(await project.read()).toEqual(left);
    expect(await listProjects(app, kind)).toEqual([summary]);
    expect((await project.audio(keeper)).equals(keeperAudio)).toBe(true);
    // Only the kept take may have files; the deleted, failed and stopped ones must have left none.
    expect(filesOf(app, kind)).toEqual(filesOfJob(keeper.generationJobId));

    await app.api.delete(project.path);
    // filesOf throws when its folder is missing, so the deletion has to empty the folder and leave
    // it in place.
    expect([await listProjects(app, kind), filesOf(app, kind)]).toEqual([[], []]);
  }
});

it("makes everything that waited when the power was cut during a preparation", async () => {
  const app = await launch();
  // Stalls the first preparation, so the two projects requested afterwards have to queue behind
  // it.
  scriptSidecar(app, { jobs: [{ kind: "qwen", stall: true }] });
  const interrupted = await createProject(app, "sound-fx");
  const waiting = [await createProject(app, "sample"), await createProject(app, "tone")];
  await expect
    .poll(async () => (await interrupted.read()).variations[0]?.preparationStatus)
    .toBe("running");

  await app.kill();
  // Cleared while the application is down, or the new start could stall again.
  scriptSidecar(app, {});
  await app.start();
  // The cut-off preparation isn't repeated: the take is rendered from the prompt as it was
  // requested, and its status says so.
  expect(await interrupted.reaches("completed")).toMatchObject({
    preparationStatus: "interrupted",
    prompt: expect.stringContaining(`| Prompt: ${REQUESTS["sound-fx"].prompt} |`),
  });
  // These had not begun when the power went, so their preparation runs as usual.
  for (const project of waiting) {
    expect((await project.reaches("completed")).preparationStatus).toBe("completed");
  }
});

/** Three takes: one is made and deleted, one fails, is retried and kept, one is stopped. */
async function liveThrough(app: Application, kind: Kind) {
  const reply = JSON.stringify({ title: "Night Glass", prompt: "a rich prompt", tags: ["Cold"] });
  scriptSidecar(app, { jobs: [{ kind: "qwen", reply }] });
  const project = await createProject(app, kind);
  const first = await project.reaches("completed");
  expect(first).toMatchObject({
    isOfficial: true,
    prompt: expect.stringContaining("a rich prompt"),
  });
  // Title and tags come from the scripted reply. A tone is not checked for tags, as spreading
  // false adds nothing to the object.
  expect(await project.read()).toMatchObject({
    title: "Night Glass",
    ...(kind !== "tone" && { tags: [{ name: "Cold" }] }),
  });

  scriptSidecar(app, {
    jobs: [{ kind: "stable-audio", fail: { code: "boom", message: "Boom" } }],
  });
  await project.addVariation();
  const failed = await project.reaches("failed");
  scriptSidecar(app, {});
  await app.api.post(`${project.variation(failed)}/retry`);
  const second = await project.reaches("completed");
  // A retry keeps the variation's id but gets a new job, which points back to the failed one.
  // Files are named after the job, so the new id is the one that counts later.
  expect(second).toMatchObject({
    id: failed.id,
    retryOfJobId: failed.generationJobId,
    isOfficial: false,
  });

  // Without the stall the take could finish before the cancellation reaches it.
  scriptSidecar(app, { jobs: [{ kind: "stable-audio", stall: true }] });
  await project.addVariation();
  await app.api.post(`${project.variation(await project.reaches("running"))}/cancel`);
  const stopped = await project.reaches("cancelled");

  const trim = { startFrame: 100, endFrame: 20_000 };
  await app.api.put(`${project.variation(second)}/trim`, trim);
  await app.api.put(`${project.path}/official-variation`, { variationId: second.id });
  // The title comes back as "The keeper": outer spaces are dropped and inner runs become one
  // space.
  await app.api.put(`${project.path}/title`, { title: " The  keeper " });
  // Both are fetched now, as the first take is about to be deleted and the second is compared
  // again after the restart.
  const [firstAudio, secondAudio] = [await project.audio(first), await project.audio(second)];
  expect(secondAudio.length).toBeGreaterThan(2 * 44_100 * 2);
  expect(secondAudio.equals(firstAudio)).toBe(false);
  await app.api.delete(project.variation(first));
  await app.api.delete(project.variation(stopped));
  const left = await project.read();
  // The array has to match in length too, so exactly one variation is left. It keeps ordinal 2:
  // deleting the first doesn't renumber.
  expect(left).toMatchObject({
    title: "The keeper",
    variations: [{ ordinal: 2, isOfficial: true, trim }],
  });

  // The keeper was read before the trim and the change of official take, so use it only for its
  // ids; "left" has the present state.
  return { project, left, keeper: second, keeperAudio: secondAudio };
}

async function createProject(app: Application, kind: Kind) {
  const collection = `/api/${GENERATED_AUDIO_COLLECTIONS[kind]}`;
  const accepted = await app.api.post<AcceptedVariation>(collection, REQUESTS[kind]);
  const path = `${collection}/${accepted.project.id}`;
  const read = async () =>
    (await app.api.get<{ project: GeneratedAudioProjectView }>(path)).project;
  const variation = ({ id }: { id: string }) => `${path}/variations/${id}`;
  return {
    path,
    read,
    variation,
    addVariation: () => app.api.post(`${path}/variations`, REQUESTS[kind]),
    /** Waits until the latest variation has this status, and answers it. */
    reaches: (status: InferenceJobStatus) =>
      app.process.until(`a ${status} variation`, async () => {
        // Answers the variation itself once the status fits, and false until then. A status that
        // passes between two polls is missed, so a wait for "running" needs a stalled job.
        const latest = (await read()).variations.at(-1);
        return latest?.status === status && latest;
      }),
    audio: async (take: { id: string }) =>
      Buffer.from(await (await app.api.fetch(`${variation(take)}/audio`)).arrayBuffer()),
  };
}

async function listProjects({ api }: Application, kind: Kind) {
  const path = `/api/${GENERATED_AUDIO_COLLECTIONS[kind]}`;
  const answer = await api.get<Record<string, GeneratedAudioProjectSummary[]>>(path);
  // A missing list fails the test and is not mistaken for a kind without projects.
  return answer[GENERATED_AUDIO_LIST_KEYS[kind]] ?? expect.fail("The answer has no list.");
}

function filesOf({ home }: Application, kind: Kind) {
  const folder = join(home, "Tolmira/Library/generations", GENERATED_AUDIO_COLLECTIONS[kind]);
  return readdirSync(join(folder, REQUESTS[kind].modelId)).sort();
}

/**
 * In the order that filesOf sorts them: the WAV's name is the beginning of the other one and so
 * comes first.
 */
function filesOfJob(jobId: string) {
  return [`${jobId}.wav`, `${jobId}.wav.peaks.dat`];
}
