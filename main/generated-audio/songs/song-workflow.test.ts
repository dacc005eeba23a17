import { rmSync } from "node:fs";
import { expect, it } from "vitest";
import type { SongWorkflowInput } from "../../../shared/kinds/song-recipes";
import { fail, reply, succeed } from "../../inference/testing/fake-sidecar";
import {
  notices,
  QWEN_MODEL,
  queueIsEmpty,
  useTestEngine,
} from "../../inference/testing/test-engine";
import { waveBytes } from "../../inference/testing/wave-bytes";
import { setMcpPreferences } from "../../services/mcp-preferences";
import { renameProject } from "../project-edits";
import { listProjects } from "../project-views";
import { cancelVariation, retryVariation } from "../workflows";
import { songAudioInputPath } from "./audio-inputs/input-paths";
import { storeSongAudioInput } from "./audio-inputs/song-audio-inputs";
import { getSongProject, SONG_KIND } from "./song-projects";
import { startSongWorkflow } from "./song-workflow";
import {
  advancedSong,
  CLASSIC_ROCK_REPLY,
  FULL_DIRECTION,
  simpleSong,
} from "./testing/song-requests";

const engine = useTestEngine({ models: ["stable-audio-3-medium", QWEN_MODEL] });

const json = (value: object) => reply(JSON.stringify(value));
const PREPARED = json(CLASSIC_ROCK_REPLY);
const NAMED = json({ titleCandidates: ["Tin Roof", "Second Choice", "Third Choice"] });
const NONSENSE = reply("As a language model, I");
const ONLY_DIRECTION = json({ direction: "Bigger riffs" });
const UNTITLED = expect.stringMatching(/^Untitled - /);
const [FAILED, PARTLY] = ["Song preparation failed", "Song preparation partially applied"];

const LONG_LIST = "x".repeat(1990);
/** Its prompt comes within a few characters of the limit. */
const BRIM_FULL = advancedSong({
  prompt: `${FULL_DIRECTION} ${"y".repeat(3845)}`,
  instruments: LONG_LIST,
  effects: LONG_LIST,
});

async function finished(workflow: SongWorkflowInput, projectId?: string) {
  const { project } = await startSongWorkflow({ workflow, projectId });
  await queueIsEmpty();
  return getSongProject(project.id);
}

const complaints = async () =>
  (await notices()).map(({ title }) => title).filter((title) => title.startsWith("Song prep"));
const audioPayloads = () =>
  engine.sidecar.submissions.flatMap((job) => (job.kind === "stable-audio" ? job.payload : []));

it.each([
  {
    when: "both replies are usable",
    replies: [PREPARED, NAMED],
    direction: CLASSIC_ROCK_REPLY.direction,
    says: "Title: Tin Roof | Format: Band",
  },
  {
    when: "the third tries are",
    replies: [ONLY_DIRECTION, NONSENSE, PREPARED, NONSENSE, NONSENSE, NAMED],
    direction: CLASSIC_ROCK_REPLY.direction,
    says: "BPM: 70",
  },
  {
    when: "only a direction is",
    replies: [NONSENSE, NONSENSE, ONLY_DIRECTION, NAMED],
    direction: "Bigger riffs",
    notice: PARTLY,
  },
  { when: "nothing is", replies: Array(6).fill(NONSENSE), title: UNTITLED, notice: FAILED },
  {
    when: "the preparation fails",
    replies: [fail("out_of_memory")],
    title: UNTITLED,
    notice: FAILED,
  },
  {
    when: "only a title is wanted",
    workflow: advancedSong(),
    replies: [NAMED],
    direction: FULL_DIRECTION,
  },
  {
    when: "the title job fails",
    workflow: advancedSong(),
    replies: [fail("out_of_memory")],
    direction: FULL_DIRECTION,
    title: UNTITLED,
  },
  {
    when: "the user said it all",
    workflow: advancedSong({ title: " Mine " }),
    replies: [],
    direction: FULL_DIRECTION,
    title: "Mine",
  },
  {
    when: "every reply would make the prompt too long",
    workflow: { ...BRIM_FULL, qwenFill: { mood: true } },
    replies: [...Array(3).fill(json({ mood: "m".repeat(160) })), NAMED],
    direction: BRIM_FULL.prompt,
    says: "y | Instruments",
    notice: FAILED,
  },
])("makes the song when $when", async (row) => {
  const {
    workflow = simpleSong({ prompt: "riffs" }),
    direction = "riffs",
    title = "Tin Roof",
  } = row;
  engine.sidecar.next(...row.replies);
  const song = await finished(workflow);

  const { submissions } = engine.sidecar;
  expect(submissions).toHaveLength(row.replies.length + 1);
  expect(song).toMatchObject({
    title,
    status: "completed",
    previewPrompt: direction,
    variations: [{ isOfficial: true, preparationJobId: submissions.at(-2)?.jobId ?? null }],
  });
  expect(await listProjects(SONG_KIND)).toEqual([{ ...song, variations: undefined }]);
  expect(audioPayloads()[0]?.prompt).toContain(`Prompt: ${direction}`);
  expect(audioPayloads()[0]?.prompt).toContain(row.says ?? "");
  expect(await complaints()).toEqual(row.notice ? [row.notice] : []);
});

it("keeps a name that the user gives meanwhile, also for a further take", async () => {
  const titleJob = engine.sidecar.holdNext();
  const { project } = await startSongWorkflow({ workflow: advancedSong() });
  await titleJob.started;
  await renameProject(SONG_KIND, project.id, "Mine");
  titleJob.finish(NAMED);
  await queueIsEmpty();

  engine.sidecar.next(PREPARED);
  const take = { status: "completed", prompt: expect.stringContaining("Title: Mine") };
  expect(await finished(simpleSong(), project.id)).toMatchObject({
    title: "Mine",
    qwenFillTitle: false,
    variations: [take, take],
  });
  expect(engine.sidecar.submissions).toHaveLength(4);
});

it("gives no two songs one name", async () => {
  engine.sidecar.next(NAMED, succeed(), NAMED);
  await finished(advancedSong());
  expect(await finished(advancedSong())).toMatchObject({ title: "Second Choice" });
});

it("asks the language model nothing for an AI client", async () => {
  await setMcpPreferences({ enabled: true, allowCloud: false });
  const mcp = { requestId: crypto.randomUUID(), digest: "d".repeat(64) };
  const { project } = await startSongWorkflow({ workflow: simpleSong(), mcp });
  expect(project).toMatchObject({ qwenFillTitle: false, variations: [{ preparationJobId: null }] });
});

it("follows an input as far as it covers the prepared length, and fails alone without its file", async () => {
  const input = await storeSongAudioInput(
    [waveBytes(60 * 44_100, { sampleRateHz: 44_100 })],
    "hum.wav",
  );
  const workflow = advancedSong({
    title: "Hum",
    qwenFill: { duration: true },
    audioInputId: input.id.toUpperCase(),
    audioInputStrength: 0.95,
  });
  engine.sidecar.next(json({ durationSeconds: 120 }));
  expect((await finished(workflow))?.variations).toMatchObject([
    { audioInput: { id: input.id, displayName: "hum.wav", strength: 0.95, durationSeconds: 60 } },
  ]);
  const path = songAudioInputPath(input.id);
  expect(audioPayloads()).toMatchObject([{ seconds: 120, sigmaMax: 0.7, a2aAudioPath: path }]);

  const preparation = engine.sidecar.holdNext();
  const { project, variationId } = await startSongWorkflow({ workflow });
  await preparation.started;
  rmSync(path);
  preparation.finish(json({ durationSeconds: 120 }));
  await queueIsEmpty();
  expect(await getSongProject(project.id)).toMatchObject({ status: "failed" });
  const missing = { status: 404, code: "song_audio_input_missing" };
  await expect(retryVariation(SONG_KIND, project.id, variationId)).rejects.toMatchObject(missing);
  await expect(startSongWorkflow({ workflow })).rejects.toMatchObject(missing);
  expect(await finished(advancedSong({ title: "Next" }))).toMatchObject({ status: "completed" });
});

it("stops for good when it is cancelled during its title job", async () => {
  engine.sidecar.next(PREPARED);
  const titleJob = engine.sidecar.holdNext();
  const { project, variationId } = await startSongWorkflow({ workflow: simpleSong() });
  await titleJob.started;
  await cancelVariation(SONG_KIND, project.id, variationId);
  await queueIsEmpty();
  expect(await getSongProject(project.id)).toMatchObject({ title: UNTITLED, status: "cancelled" });
  expect([await notices(), audioPayloads()]).toEqual([[], []]);
});
