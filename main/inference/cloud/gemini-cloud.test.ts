import { describe, expect, it, onTestFinished, vi } from "vitest";
import { STAND_IN_KEYS } from "../../../platform/cloud/cloud";
import type { CloudFault } from "../../../platform/cloud/exchange";
import { MIB } from "../../../shared/byte-units";
import { startTestCloud } from "../testing/test-cloud";
import { waveBytes } from "../testing/wave-bytes";
import { generateLyria, validateGeminiApiKey } from "./gemini-cloud";
import { parseLyriaResponse } from "./lyria-response";

const KEY = STAND_IN_KEYS.gemini;
const PROMPT = "Target duration: approximately 2 seconds.\n\nCustom lyrics:\nÇa va’ 🎵";

const generate = () => generateLyria(KEY, "lyria-3.5", PROMPT, new AbortController().signal);
const answers = (status: number, error?: object) => ({ answer: { status, body: { error } } });

it("asks for no format, and gets an MP3 with its notes", async () => {
  const { ledger } = await startTestCloud();
  expect(await generate()).toMatchObject({ mimeType: "audio/mpeg", text: "Ça va’ 🎵" });
  expect(ledger.map(({ fields }) => fields)).toEqual([
    { model: "lyria-3.5", input: PROMPT, store: false, stream: false },
  ]);
});

it.each<[string, CloudFault]>([
  ["billing", answers(402)],
  ["billing", answers(400, { code: 400, status: "FAILED_PRECONDITION" })],
  ["billing", answers(403, { details: [null, { reason: "BILLING_DISABLED" }] })],
  ["billing", answers(400, { code: "failed_precondition" })],
  ["generation_failed", answers(400, { code: "prohibited_content" })],
  ["auth", answers(400, { details: [{ reason: "API_KEY_INVALID" }] })],
  ["auth", answers(401)],
  ["rate_limited", answers(429)],
  ["invalid_request", answers(400, { code: "invalid_request" })],
  ["invalid_response", { answer: { status: 200, body: "<html>" } }],
  ["invalid_response", { answer: { status: 200, body: Buffer.alloc(128 * MIB + 1, " ") } }],
  ["submission_ambiguous", answers(500)],
  ["submission_ambiguous", { cut: "inside" }],
  ["submission_ambiguous", { redirectTo: "/v1beta/interactions" }],
])("a generation ends as %s (%#), and is sent once", async (code, fault) => {
  const cloud = await startTestCloud();
  cloud.next("interaction", fault);
  await expect(generate()).rejects.toMatchObject({ code: `gemini_${code}` });
  expect(cloud.requests).toEqual(["interaction"]);
});

it("knows that nothing was sent when nobody listens", async () => {
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv("TOLMIRA_GEMINI_URL", "http://127.0.0.1:1");
  await expect(generate()).rejects.toMatchObject({ code: "gemini_unavailable" });
});

it("checks a key without a word about billed requests", async () => {
  const cloud = await startTestCloud();
  await validateGeminiApiKey(KEY);
  await expect(validateGeminiApiKey("wrong")).rejects.toThrow("Google rejected the API key.");
  cloud.next("models", answers(503), { cut: "before" }, answers(200));
  for (const code of ["gemini_unavailable", "gemini_unavailable", "gemini_invalid_response"]) {
    await expect(validateGeminiApiKey(KEY)).rejects.toMatchObject({ code });
  }
});

describe("an answer", () => {
  const WAVE = waveBytes(100_001, { channelCount: 1 });
  const MP3 = Buffer.alloc(44, 0xff);
  const audio = (data: Buffer | string, mime_type?: string) => ({
    type: "audio",
    mime_type,
    data: typeof data === "string" ? data : data.toString("base64"),
  });
  const note = (text: string) => ({ type: "text", text });
  const completed = (...content: unknown[]) => ({
    status: "completed",
    steps: [
      { type: "thought", content: [note("Hm")] },
      { type: "model_output", content },
    ],
  });

  it("gives its last audio and its notes, in the older flat form too", async () => {
    const parsed = await parseLyriaResponse(
      completed(note("A"), audio(MP3), note("B"), audio(WAVE, "audio/wav"), audio("")),
    );
    expect([parsed.audio.equals(WAVE), parsed.text]).toEqual([true, "A\n\nB"]);
    expect(await parseLyriaResponse({ status: "completed", outputs: [7, audio(MP3)] })).toEqual({
      audio: MP3,
      mimeType: "audio/mpeg",
      text: "",
    });
  });

  it("keeps its audio when its notes are endless, and cuts them", async () => {
    const { audio: bytes, text } = await parseLyriaResponse(
      completed(audio(MP3), note("a".repeat(64_001))),
    );
    expect([bytes, text.length]).toEqual([MP3, 64_000]);
  });

  const paddedSlice = Buffer.alloc(48 * 1024 - 1, 0xff).toString("base64");

  it.each([
    ["could not generate", { status: "cancelled" }],
    ["complete foreground result", null],
    ["unsupported audio format", completed(audio(Buffer.from("OggS".repeat(11)), "audio/mp3"))],
    ["no audio", completed(note("Sorry"), audio(""))],
    ["invalid audio data", completed(audio("_".repeat(64)))],
    ["invalid audio data", completed(audio(`${"/".repeat(63)}\n`))],
    ["invalid audio data", completed(audio(`${"/".repeat(63)}=`))],
    ["invalid audio data", completed(audio(`${paddedSlice}////`))],
    ["invalid audio size", completed(audio(MP3.subarray(1)))],
  ])("is refused with '%s' (%#)", async (words, answer) => {
    await expect(parseLyriaResponse(answer)).rejects.toThrow(words);
  });
});
