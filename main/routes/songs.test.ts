/*
 * Checks the song routes from request to stored result, with a test engine behind them. The first
 * tests cover creation, refusals and presets; the group after them follows an audio input from a
 * chosen file or a sample to its WAV on disk. Some tests end by looking at the disk or the list of
 * songs, to prove that refused requests left nothing there.
 */
import { appendFileSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { describe, expect, it } from "vitest";
import { IMPORT_TOKEN_HEADER } from "../../shared/kinds/song-audio-inputs";
import { byRecipeField, EMPTY_QWEN_FILL } from "../../shared/kinds/song-recipes";
import { updateVariationTrim } from "../generated-audio/project-edits";
import { SAMPLE_KIND } from "../generated-audio/samples/sample-projects";
import { issueSongAudioInputSelection } from "../generated-audio/songs/audio-inputs/chosen-files";
import {
  songAudioInputPath,
  songAudioInputsDirectory,
} from "../generated-audio/songs/audio-inputs/input-paths";
import { METADATA, storedTake } from "../generated-audio/testing/stored-takes";
import { finalizeJob } from "../generated-audio/variation-audio";
import { cutNextWriteShort, failRenamesTo, turnReadOnly } from "../inference/testing/failing-disk";
import { notices, useTestEngine } from "../inference/testing/test-engine";
import { waveBytes } from "../inference/testing/wave-bytes";
import { songsRouter } from "./songs";
import { serveRouter, type TestApi } from "./testing/serve-router";

useTestEngine({ models: ["stable-audio-3-medium"] });
const serve = () => serveRouter("/api/songs", songsRouter);
const NOBODY = crypto.randomUUID();

it("makes a song of nothing but a mode, and warns only an advanced one of the missing model", async () => {
  const api = await serve();
  const { status, body } = await api.post("/", { mode: "simple" });
  // The defaults of a simple song show here: C major, a medium length of 240 seconds, and a genre
  // drawn at random.
  expect([status, body.project.variations[0]]).toMatchObject([
    201,
    {
      musicalKey: "C major",
      seconds: 240,
      audioInput: null,
      recipe: { sources: { genre: "random" } },
    },
  ]);
  const warning = expect.objectContaining({ title: "Qwen unavailable" });
  expect(await notices()).not.toContainEqual(warning);

  // Both flags are set, but genre has a value of its own. The blank mood doesn't count as one, so
  // mood is the field left to fill.
  const advanced = await api.post("/", {
    mode: "advanced",
    genre: "Jazz",
    mood: " ",
    qwenFill: { genre: true, mood: true },
  });
  expect(advanced.body.project.variations[0].recipe.qwenFill).toEqual({
    ...EMPTY_QWEN_FILL,
    mood: true,
  });
  expect(await notices()).toContainEqual(warning);
});

it("names the first rule that a request breaks", async () => {
  const api = await serve();
  const mode = "advanced";
  // Several values lie just beyond a limit: 161 characters for 160, 0.04 for 0.05, 119.5 for 120.
  // The first row is refused for its name, as a simple song has no seed, and the last for the
  // Lyria model, before the type of the flag matters.
  const refusals: [change: object, error: string, path?: string][] = [
    [{ seed: 1 }, "Unexpected song request field: seed"],
    [{ title: "x" }, "Unexpected song request field: title", `/${NOBODY}/variations`],
    [{ title: "x".repeat(161) }, "Title must be between 1 and 160 characters."],
    [{ prompt: "a\u200b" }, "Prompt contains unsupported characters."],
    [{ musicalKey: "" }, "musicalKey must be surprise or a supported musical key"],
    [{ subgenreId: 1 }, "subgenreId must be a string"],
    [{ modelId: "stable-audio-3-small-music" }, "modelId must identify a supported song model"],
    [{ audioInputId: NOBODY }, "audioInputId and audioInputStrength must be sent together"],
    [
      { audioInputId: NOBODY, audioInputStrength: 0.04 },
      "audioInputStrength must be between 0.05 and 0.95",
    ],
    [{ mode, seed: -1 }, "seed must be an integer between 0 and 2147483647"],
    [{ mode, durationSeconds: 119.5 }, "durationSeconds must be between 120 and 380"],
    [{ mode, qwenFill: { tempo: "yes" } }, "qwenFill.tempo must be a boolean"],
    [{ mode, modelId: "lyria-3.5", qwenFill: { mood: 1 } }, "qwenFill is not supported by Lyria"],
  ];
  for (const [change, error, path] of refusals) {
    expect(await api.post(path, { mode: "simple", ...change })).toEqual({
      status: 400,
      body: { error, code: "invalid_song_request" },
    });
  }
  expect((await api.put(`/${NOBODY}/title`, {})).body.error).toBe("title must be a string");
  // A valid body for an unknown song gets past the parsing and fails at the lookup.
  expect((await api.post(`/${NOBODY}/variations`, { mode })).body.code).toBe("song_not_found");
  expect((await api.get()).body).toEqual({ songs: [] });
});

it("keeps a preset as it was typed, if the catalogue has its choices", async () => {
  const api = await serve();
  // A preset must come back as typed, so the spaces in direction and duration and the empty tempo
  // have to survive, and the numbers stay text.
  const draft = {
    ...{ direction: " rain ", mode: "advanced", modelId: "stable-audio-3-medium" },
    ...{ genreId: "rock", subgenreId: "post-rock", styleId: "building", moodId: "dark" },
    ...{ tempo: "slow", musicalKey: "surprise", length: "long" },
    catalogVersion: (await api.get("/options")).body.catalogVersion,
    advanced: {
      ...byRecipeField((field) => field),
      duration: " 150.5",
      tempo: "",
      seed: "7",
      musicalKey: "A minor",
    },
    fills: { ...EMPTY_QWEN_FILL, recordingMedium: true },
  };
  await api.post("/presets", { name: "Rain", draft });
  expect((await api.get("/presets")).body.presets[0].draft).toEqual(draft);

  // Each change breaks the draft in one place. With genreId on surprise, the subgenre post-rock
  // has no genre to belong to.
  for (const [change, error] of [
    [{ catalogVersion: "old" }, "Song preset catalog version is not current."],
    [{ genreId: "surprise" }, "subgenreId is not supported for the selected genre."],
    [{ styleId: "vintage" }, "Song genre, subgenre, and style choices are incompatible."],
    [
      { advanced: { ...draft.advanced, duration: "119" } },
      "advanced.duration must be a number between 120 and 380.",
    ],
    [{ fills: {} }, "fills.format must be a boolean."],
  ] as const) {
    const { body } = await api.post("/presets", { name: "Other", draft: { ...draft, ...change } });
    expect(body).toEqual({ error, code: "invalid_preset" });
  }
});

describe("an audio input", () => {
  // Frames are at 44.1 kHz unless the shape says otherwise, so 44,100 of them last one second.
  const wave = (frames: number, shape = {}) =>
    waveBytes(frames, { sampleRateHz: 44_100, ...shape });

  function chosenFile(now?: number) {
    // The tab among spaces and the zero-width character put the display name to the test, which
    // comes out as "my hum.mp3".
    const path = join(homedir(), "my \t hu\u200cm.mp3");
    mkdirSync(homedir(), { recursive: true });
    // Needn't be audio, because the source route streams the bytes as they are.
    writeFileSync(path, "any bytes");
    return { path, selectionToken: issueSongAudioInputSelection(path, now).selectionToken };
  }

  // Goes through both steps: the selection token buys the file and an import token, and the import
  // token goes with the WAV upload.
  async function upload(api: TestApi, body: Buffer, type = "audio/wav") {
    const source = await fetch(`${api.url}/audio-inputs/source`, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ selectionToken: chosenFile().selectionToken }),
    });
    expect(await source.text()).toBe("any bytes");
    const headers = {
      "Content-Type": type,
      [IMPORT_TOKEN_HEADER]: `${source.headers.get(IMPORT_TOKEN_HEADER)}`,
    };
    const send = () =>
      fetch(`${api.url}/audio-inputs`, { method: "POST", headers, body: new Uint8Array(body) });
    const answer = await send();
    // The token is spent after one upload, even a refused one, so each use of this helper checks
    // that as well.
    expect((await send()).status).toBe(404);
    return { status: answer.status, ...((await answer.json()) as { audioInput: { id: string } }) };
  }

  it("is stored under the chosen file's name, and can be deleted until a song names it", async () => {
    const api = await serve();
    const { audioInput } = await upload(api, wave(66_150));
    // 66,150 frames at 44,100 per second make 1.5 seconds.
    expect(audioInput).toMatchObject({ displayName: "my hum.mp3", durationSeconds: 1.5 });
    expect(readFileSync(songAudioInputPath(audioInput.id)).equals(wave(66_150))).toBe(true);
    // The id is accepted in capitals too, and finds the same file.
    expect((await api.delete(`/audio-inputs/${audioInput.id.toUpperCase()}`)).status).toBe(200);
    expect(readdirSync(songAudioInputsDirectory())).toEqual([]);

    const { id } = (await upload(api, wave(44_100))).audioInput;
    // From here on a song refers to the input, so deleting it is a conflict.
    await api.post("/", { mode: "simple", audioInputId: id, audioInputStrength: 0.5 });
    expect((await api.delete(`/audio-inputs/${id}`)).body.code).toBe("audio_input_in_use");
  });

  it("leaves nothing behind when it is refused", async () => {
    const api = await serve();
    // Each of the WAVs has one fault. 44,099 frames are one short of a second, while 48,000 at 48
    // kHz last a full second and fail for their rate alone.
    for (const [bytes, ending] of [
      [wave(44_099), "between 1 and 380 seconds long."],
      [wave(48_000, { sampleRateHz: 48_000 }), "44.1 kHz audio."],
      [wave(44_100, { channelCount: 3 }), "mono or stereo audio."],
      [Buffer.from("no audio"), "a 44.1 kHz 16-bit PCM WAV file."],
      [Buffer.alloc(0), "between 1 byte and 72 MiB."],
    ] as const) {
      expect(await upload(api, bytes)).toMatchObject({
        status: 400,
        error: `Song audio input must be ${ending}`,
      });
    }
    expect(await upload(api, wave(44_100), "audio/x-wav")).toMatchObject({ status: 415 });
    // One byte over 72 MiB. It carries no import token and still gets the 413, since the size is
    // refused before the token is read.
    const tooLarge = await fetch(`${api.url}/audio-inputs`, {
      method: "POST",
      headers: { "Content-Type": "audio/wav" },
      body: new Uint8Array(72 * 1024 * 1024 + 1),
    });
    expect(tooLarge.status).toBe(413);
    // A full disk can show in a write or in a rename; both have to give the same answer and leave
    // no file.
    for (const fillDisk of [cutNextWriteShort, () => failRenamesTo(".wav", "ENOSPC")]) {
      await fillDisk();
      expect(await upload(api, wave(44_100))).toMatchObject({
        status: 507,
        error: expect.stringContaining("Not enough free disk space"),
      });
    }
    turnReadOnly();
    expect(await upload(api, wave(44_100))).toMatchObject({
      status: 503,
      error: expect.stringContaining("cannot write to the library location"),
    });
    expect(readdirSync(songAudioInputsDirectory())).toEqual([]);
  });

  it("is read only once, in time, and while it is the file that was chosen", async () => {
    const api = await serve();
    const source = ({ selectionToken }: { selectionToken: string }) =>
      api.post("/audio-inputs/source", { selectionToken });
    const changed = chosenFile();
    appendFileSync(changed.path, "!");
    expect((await source(changed)).body.error).toBe(
      "Song audio input selection changed after it was selected",
    );
    // The failed attempt used the token up.
    expect((await source(changed)).status).toBe(404);
    // A selection made a minute ago is past its time, which gives a 410 rather than a 404.
    expect((await source(chosenFile(Date.now() - 60_000))).status).toBe(410);
  });

  it("is the trimmed part of a sample, if that lasts three seconds", async () => {
    const api = await serve();
    const take = await storedTake(SAMPLE_KIND, {
      job: { status: "running" },
      preparation: { status: "running" },
    });
    const ids = { sampleProjectId: take.projectId, variationId: take.variationId };
    const importSample = async () => (await api.post("/audio-inputs/from-sample", ids)).body;
    // The take is still running, so it has no finished audio to import.
    expect((await importSample()).code).toBe("song_audio_input_sample_unavailable");

    // Two channels of 140,000 frames, a little over three seconds. The rising values stay below
    // 30,011, so they fit in 16 bits, and a cut at the wrong frame would show.
    const samples = Int16Array.from({ length: 2 * 140_000 }, (_, index) => index % 30_011);
    writeFileSync(take.outputPath, waveBytes(samples, { sampleRateHz: 44_100 }));
    await finalizeJob(SAMPLE_KIND, {
      ...take,
      result: {},
      metadata: { ...METADATA, frameCount: 140_000 },
    });
    const trimTo = (endFrame: number) =>
      updateVariationTrim(SAMPLE_KIND, take.projectId, take.variationId, {
        startFrame: 100,
        endFrame,
      });
    // From 100 to 132,399 is 132,299 frames, one less than the 132,300 that make three seconds at
    // 44.1 kHz.
    await trimTo(132_399);
    expect((await importSample()).error).toBe(
      "Draft is too short. Audio inputs must be at least 3 seconds long.",
    );
    await trimTo(132_400);
    const stored = readFileSync(songAudioInputPath((await importSample()).audioInput.id));
    // Skips the 44-byte WAV header. A stereo frame of 16-bit samples takes 4 bytes, so the trim's
    // start at frame 100 is byte 400.
    expect(stored.subarray(44).equals(new Uint8Array(samples.buffer, 400, 132_300 * 4))).toBe(true);
  });
});
