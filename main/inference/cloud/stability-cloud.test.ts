import dns from "node:dns";
import {
  existsSync,
  readFileSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { isIP } from "node:net";
import { dirname, join } from "node:path";
import tls from "node:tls";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { type CloudStandIn, STAND_IN_KEYS } from "../../../platform/cloud/cloud";
import type { CloudFault } from "../../../platform/cloud/exchange";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { loggedErrors } from "../../frame/testing/logged-errors";
import { readWaveMetadata } from "../artifacts/wave-files";
import { startTestCloud } from "../testing/test-cloud";
import { chunk, formatChunk, riff, waveBytes } from "../testing/wave-bytes";
import { type SendRequest, sendRequest } from "./cloud-transport";
import {
  generateStabilityCoreImage,
  getStabilityCreditBalance,
  pollStabilityResult,
  type StabilityGenerationRequest,
  submitStabilityGeneration,
  validateStabilityApiKey,
} from "./stability-cloud";
import { prepareStabilityAudioInput } from "./stability-upload";

const KEY = STAND_IN_KEYS.stability;
const { signal } = new AbortController();

let cloud: CloudStandIn;
let output: string;
beforeEach(async () => {
  cloud = await startTestCloud();
  output = join(temporaryFolder(), "take.partial");
});

function submit(change: Partial<StabilityGenerationRequest> = {}) {
  const request = { prompt: " rain ", seconds: 1.5, seed: 0, steps: 8, cfg: 1 };
  const source = { audioInputPath: null, audioInputStrength: null };
  return submitStabilityGeneration(KEY, { ...request, ...source, ...change }, output, signal);
}

async function acceptedId() {
  const answer = await submit();
  return answer.status === "accepted" ? answer.requestId : expect.unreachable();
}

const poll = (id: string, send?: SendRequest) => pollStabilityResult(KEY, id, output, signal, send);

it("submits once, waits for the result and writes it to a private file", async () => {
  cloud.next("submission", { pending: true });
  const id = await acceptedId();
  expect(await poll(id)).toEqual({ status: "pending" });
  cloud.release();

  expect(await poll(id)).toEqual({ status: "completed", bytes: statSync(output).size });
  expect(readWaveMetadata(output).frameCount).toBe(1.5 * 44_100);
  expect(statSync(output).mode & 0o777).toBe(0o600);
  expect(cloud.ledger).toMatchObject([
    { fields: { prompt: " rain ", duration: "1.5", seed: "0", output_format: "wav" } },
  ]);
  expect(await getStabilityCreditBalance(KEY)).toEqual({ credits: 980 });
});

it.each([
  [{ prompt: " " }, "prompt must be"],
  [{ seconds: 380.1 }, "duration must be"],
  [{ seed: 2 ** 32 - 1 }, "seed is outside"],
  [{ steps: 3 }, "steps must be"],
  [{ cfg: Number.NaN }, "CFG must be"],
  [{ audioInputPath: "/source.wav" }, "requires an input strength"],
  [{ audioInputStrength: 0 }, "requires source audio"],
])("doesn't send %o", async (change, words) => {
  await expect(submit(change)).rejects.toThrow(words);
  expect(cloud.requests).toEqual([]);
});

const CALLS = {
  account: () => validateStabilityApiKey(KEY),
  balance: () => getStabilityCreditBalance(KEY),
  submission: () => submit(),
  result: async () => poll(await acceptedId()),
  image: () => generateStabilityCoreImage(KEY, "a red moon", 100_000),
};
const answers = (status: number, body?: unknown, type?: string) => ({
  answer: { status, body, type },
});

it.each<[keyof typeof CALLS, CloudFault, string, number, retryable?: true]>([
  ["account", answers(401), "auth", 401],
  ["account", answers(403), "credits", 403],
  ["account", { cut: "before" }, "unavailable", 503, true],
  ["balance", answers(200, { credits: -1 }), "unavailable", 502, true],
  ["submission", answers(402), "credits", 402],
  ["submission", answers(403), "moderation", 403],
  ["submission", answers(404), "invalid_request", 404],
  ["submission", answers(413), "upload_too_large", 413],
  ["submission", answers(421), "invalid_request", 421],
  ["submission", answers(422, { name: "invalid_language" }), "language", 422],
  ["submission", answers(500), "unavailable", 500, true],
  ["submission", answers(202, { id: "A".repeat(64) }), "submission_ambiguous", 502],
  ["submission", { cut: "before" }, "submission_ambiguous", 503],
  ["submission", { redirectTo: "/v1/user/account" }, "submission_ambiguous", 503],
  ["submission", { audioAtOnce: true, cut: "inside" }, "submission_ambiguous", 503],
  ["result", answers(404), "result_expired", 404],
  ["result", answers(429), "rate_limited", 429, true],
  ["result", answers(200), "unavailable", 503, true],
  ["result", { cut: "inside" }, "unavailable", 503, true],
  ["image", answers(403), "moderation", 403],
  ["image", answers(200, "RIFF....WEBP", "image/png"), "submission_ambiguous", 502],
  ["image", answers(200, "RIFF....WAVE", "image/webp"), "submission_ambiguous", 502],
  ["image", answers(200, "RIFF....WEBP".repeat(9000), "image/webp"), "submission_ambiguous", 502],
  ["image", { cut: "inside" }, "submission_ambiguous", 502],
])("a %s that goes wrong (%#) is sent once, and leaves no file", async (kind, fault, ...end) => {
  const [code, status, retryable = false] = end;
  cloud.next(kind, fault);
  await expect(CALLS[kind]()).rejects.toMatchObject({
    code: `stability_${code}`,
    status,
    retryable,
  });
  expect(cloud.requests).toEqual(kind === "result" ? ["submission", kind] : [kind]);
  expect(existsSync(output)).toBe(false);
});

it("doesn't wait for the end of a refusal", { timeout: 45_000 }, async () => {
  cloud.next("submission", { ...answers(402, { name: "payment_required" }), hang: "inside" });
  await expect(submit()).rejects.toMatchObject({ code: "stability_credits" });
});

it("makes a cover that follows from the prompt", async () => {
  const cover = (prompt: string) => generateStabilityCoreImage(KEY, prompt, 100_000);
  const [moon, sea] = [await cover(" moon "), await cover("sea")];
  expect(moon.bytes).not.toEqual(sea.bytes);
  expect(cloud.ledger[0]?.fields).toEqual({ prompt: "moon", output_format: "webp" });
});

it("limits the wait for a result, but not its download", async () => {
  const id = await acceptedId();
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => void vi.useRealTimers());

  cloud.next("result", { hang: "before" }, { hang: "inside" });
  const unanswered = expect(poll(id)).rejects.toThrow("could not be reached");
  await vi.waitUntil(() => cloud.requests.includes("result"), { timeout: 20_000, interval: 5 });
  vi.advanceTimersByTime(30_000);
  await unanswered;

  const onSlowLine: SendRequest = async (request) => {
    const answer = await sendRequest(request);
    vi.advanceTimersByTime(45_000);
    cloud.release();
    return answer;
  };
  expect(await poll(id, onSlowLine)).toMatchObject({ status: "completed" });
});

it.each(["https://example.com", "http://127.0.0.1.example.com", "{url}/path", ""])(
  "sends nothing when its address is set to '%s'",
  async (address) => {
    const errors = loggedErrors();
    vi.stubEnv("TOLMIRA_STABILITY_URL", address.replace("{url}", cloud.url));
    await expect(submit()).rejects.toMatchObject({ status: 503, code: "stability_unavailable" });
    expect(errors.join()).toContain("TOLMIRA_STABILITY_URL");
    expect(cloud.requests).toEqual([]);
  },
);

it.each([1, 2])(
  "knows that nothing was sent when nobody listens at %d addresses, and lets a result wait",
  async (count) => {
    const addresses = ["127.0.0.1", "::1"].slice(0, count);
    const found = addresses.map((address) => ({ address, family: isIP(address) }));
    const lookup = vi.spyOn(dns, "lookup").mockImplementation((...args: unknown[]) => {
      (args.at(-1) as (...answer: unknown[]) => void)(null, found);
    });
    onTestFinished(() => lookup.mockRestore());
    vi.stubEnv("TOLMIRA_STABILITY_URL", "http://localhost:1");
    await expect(submit()).rejects.toMatchObject({ status: 503, code: "stability_unavailable" });
    await expect(poll("0".repeat(64))).rejects.toMatchObject({ retryable: true });
    expect(lookup).toHaveBeenCalledTimes(2);
  },
);

it("knows that nothing was sent to whoever can't prove to be the provider", async () => {
  vi.stubEnv("TOLMIRA_STABILITY_URL", undefined);
  const { port, hostname: host } = new URL(cloud.url);
  const reallyConnect = tls.connect as (options: tls.ConnectionOptions) => tls.TLSSocket;
  const connect = vi
    .spyOn(tls, "connect")
    .mockImplementation((options: unknown) =>
      reallyConnect({ ...(options as tls.ConnectionOptions), host, port: Number(port) }),
    );
  onTestFinished(() => connect.mockRestore());
  await expect(submit()).rejects.toMatchObject({ status: 503, code: "stability_unavailable" });
  expect(connect).toHaveBeenCalledOnce();
});

it("logs a refusal's word, unless that is the key", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  cloud.next("account", {}, answers(400, { name: "bad_secret" }));
  for (const _ of [1, 2]) await expect(validateStabilityApiKey("secret")).rejects.toThrow();
  expect(warn.mock.calls.flat()).toEqual([
    "[cloud] stability answered 401 unauthorized",
    "[cloud] stability answered 400",
  ]);
});

describe("a source", () => {
  const AT_8_KHZ = { sampleRateHz: 8000, channelCount: 1 };

  function source(bytes: Buffer) {
    const path = join(temporaryFolder(), "source.wav");
    writeFileSync(path, bytes);
    return path;
  }

  it("under six seconds goes up with silence after it, and without its other chunks", async () => {
    const samples = Buffer.alloc(5.5 * 44_100 * 4, 7);
    const wave = riff(formatChunk(), chunk("LIST", Buffer.alloc(9)), chunk("data", samples));
    const { path, cleanup } = await prepareStabilityAudioInput(source(wave));
    await submit({ audioInputPath: path, audioInputStrength: 0.7 });
    await cleanup();

    const padded = Buffer.concat([samples], 1_058_400);
    const expected = riff(formatChunk(), chunk("data", padded));
    expect(cloud.ledger[0]?.sourceAudio?.equals(expected)).toBe(true);
    expect(cloud.ledger[0]?.fields.strength).toBe("0.3");
    expect(existsSync(dirname(path))).toBe(false);
  });

  it.each([6, 380])("of %d seconds goes up as it is, and stays", async (seconds) => {
    const path = source(waveBytes(seconds * 8000, AT_8_KHZ));
    const prepared = await prepareStabilityAudioInput(path);
    await submit({ audioInputPath: prepared.path, audioInputStrength: 1 });
    await prepared.cleanup();
    expect(cloud.ledger[0]?.sourceAudio?.equals(readFileSync(path))).toBe(true);
  });

  it("is refused when it is too long, too large or a link", async () => {
    const path = source(waveBytes(380.1 * 8000, AT_8_KHZ));
    await expect(prepareStabilityAudioInput(path)).rejects.toThrow("380 second limit");
    truncateSync(path, 100_000_001);
    await expect(prepareStabilityAudioInput(path)).rejects.toMatchObject({ status: 413 });
    symlinkSync(path, output);
    await expect(prepareStabilityAudioInput(output)).rejects.toThrow("not a regular file");
  });
});
