import { randomUUID } from "node:crypto";
import { beforeEach, expect, it } from "vitest";
import { listInferenceJobs } from "../inference/jobs/job-store";
import { useCloudEngine } from "../inference/testing/cloud-engine";
import { queueIsEmpty } from "../inference/testing/test-engine";
import { setMcpPreferences } from "../services/mcp-preferences";
import { startSampleWorkflow } from "./samples/sample-projects";
import { startSongWorkflow } from "./songs/song-workflow";
import { advancedSong, simpleSong } from "./songs/testing/song-requests";
import { REQUESTS } from "./testing/requests";

const engine = useCloudEngine();

const CLIP = { ...REQUESTS.sample, modelId: "lyria-3-clip-preview" };
const SUNG = { vocalArrangement: "a-cappella", lyricsMode: "custom", lyricsText: "Oh" } as const;

// What Google makes of a request is of no interest here.
beforeEach(() => engine.cloud.next("interaction", ...Array(3).fill({ answer: { status: 429 } })));

it.each([
  [{ seed: 0 }, "seed"],
  [{ negativePrompt: "noise" }, "negativePrompt"],
  [{ qwenFill: { mood: true } }, "qwenFill"],
])("refuses %o", async (change, field) => {
  await expect(startSampleWorkflow({ workflow: { ...CLIP, ...change } })).rejects.toThrow(
    `${field} is not supported by Lyria`,
  );
});

it("stores an a cappella clip without instruments, seed or preparation", async () => {
  await setMcpPreferences({ enabled: true, allowCloud: true });
  const mcp = { requestId: randomUUID(), digest: "d".repeat(64), title: "Choir" };
  const advanced = {
    mode: "advanced",
    type: "instrument",
    instruments: "Tuba",
    negativePrompt: "",
  };
  const { project } = await startSampleWorkflow({
    workflow: { ...CLIP, ...advanced, ...SUNG },
    mcp,
  });

  const sampleRecipe = { type: "music", format: "A cappella", instruments: [], seed: null };
  expect(project).toMatchObject({
    title: "Choir",
    variations: [{ ...SUNG, seconds: 30, sampleRecipe }],
  });
  const prompt = expect.stringContaining(`Musical direction:\n${project.variations[0]?.prompt}\n`);
  expect(await listInferenceJobs()).toMatchObject([
    { submissionSource: "mcp", request: { prompt } },
  ]);
});

it("gives the same choices the same song, for voices alone if asked", async () => {
  const workflow = simpleSong({ modelId: "lyria-3.5", ...SUNG });
  const first = await startSongWorkflow({ workflow });
  await queueIsEmpty();
  const { project } = await startSongWorkflow({ workflow, projectId: first.project.id });

  const [one, other] = project.variations;
  expect(one?.recipe).toEqual(other?.recipe);
  expect(one?.recipe).toMatchObject({ format: "A cappella", instruments: [], production: null });
  expect(Object.values(one?.recipe.qwenFill ?? {})).not.toContain(true);
  expect(one?.prompt).toMatch(/^TrackType: Music \|/);
  expect(project.qwenFillTitle).toBe(false);
});

it("keeps what the user wrote into an advanced song", async () => {
  const written = { title: "Mine", production: "Close and dry", qwenFill: { mood: false } };
  const workflow = advancedSong({ modelId: "lyria-3.5", musicalKey: null, ...written, ...SUNG });
  const recipe = { production: "Close and dry", musicalKey: "C major", durationSeconds: null };
  expect((await startSongWorkflow({ workflow })).project).toMatchObject({
    title: "Mine",
    variations: [{ recipe, prompt: expect.stringContaining("Title: Mine") }],
  });
});
