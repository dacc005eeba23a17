import { appendFileSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { parseSafetensorsMetadata } from "@huggingface/hub";
import { expect, it } from "vitest";
import { fileIdentity } from "../../shared/file-identity";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { runFfmpeg } from "../ffmpeg/ffmpeg";
import { loadBank, saveBank } from "./bank";
import { listenTo } from "./listening";
import { factoryState } from "./music/music-state";

const named = (path: string) => ({ path, ...fileIdentity(statSync(path, { bigint: true })) });
const state = { ...factoryState(), generator: -7, step: 99 };

async function savedBank() {
  const path = join(temporaryFolder(), "bank");
  await saveBank(path, "small", state);
  return path;
}

it("writes a bank that it loads again, and that another reader of safetensors opens", async () => {
  const path = await savedBank();
  expect(await loadBank(named(path), "small")).toEqual(state);

  const bytes = readFileSync(path);
  const serveRange: typeof fetch = async (_url, init) => {
    const [from = 0, to = 0] = (new Headers(init?.headers).get("Range")?.match(/\d+/g) ?? []).map(
      Number,
    );
    const headers = { "content-range": `bytes ${from}-${to}/${bytes.length}`, etag: "1" };
    return new Response(bytes.subarray(from, to + 1), { status: 206, headers });
  };
  expect(
    await parseSafetensorsMetadata({ repo: "a/b", path: "bank.safetensors", fetch: serveRange }),
  ).toMatchObject({
    header: { __metadata__: { model_id: "small" }, motif: { dtype: "I32", shape: [32] } },
  });
});

it.each<[string, (bytes: Buffer) => Buffer]>([
  [
    "another model's",
    (bytes) => Buffer.from(bytes.toString("latin1").replace("small", "large"), "latin1"),
  ],
  ["longer than its tensors", (bytes) => Buffer.concat([bytes, Buffer.alloc(4)])],
  ["lying about its header", (bytes) => bytes.fill(255, 0, 8)],
  ["out of range", (bytes) => bytes.fill(100, bytes.length - 4)],
])("refuses a bank that is %s", async (_, damage) => {
  const path = await savedBank();
  writeFileSync(path, damage(readFileSync(path)));
  await expect(loadBank(named(path), "small")).rejects.toMatchObject({ code: "invalid_bank" });
});

async function soundFile(name: string, formula: string) {
  const path = join(temporaryFolder(), name);
  await runFfmpeg(["-f", "lavfi", "-i", `aevalsrc='${formula}':d=6`, path]);
  return path;
}

it("hears a file's pitch, brightness and pulse", async () => {
  const drone = await listenTo(named(await soundFile("drone.flac", "sin(2*PI*110*t)/2")), "prompt");
  const beeps = await listenTo(
    named(await soundFile("beeps.m4a", "sin(2*PI*1319*t)*exp(-20*mod(t,0.6))/2")),
    "prefill",
  );
  expect(drone).toMatchObject({
    key: { tonic: 9 },
    pulseBpm: undefined,
    centroidHz: expect.closeTo(110, -1),
  });
  expect(beeps).toMatchObject({
    key: { tonic: 4 },
    pulseBpm: expect.closeTo(100, -0.5),
    centroidHz: expect.closeTo(1319, -2),
  });
});

it("refuses a file that has changed since the host saw it", async () => {
  const file = named(await soundFile("tone.wav", "sin(900*t)"));
  appendFileSync(file.path, "x");
  await expect(listenTo(file, "prompt")).rejects.toMatchObject({ code: "invalid_audio_prompt" });
});
