import { randomBytes, randomInt } from "node:crypto";
import { renderPrompt } from "../sidecar/synthesis/render";
import { type Answer, type BilledRequest, type Exchange, Refusal, type Route } from "./exchange";
import { coverImage, encodeMp3, noAudio, waveSeconds } from "./media";

const STARTING_CREDITS = 1000;
const AUDIO_PRICE = 20;
const IMAGE_PRICE = 3;
const RESULT_LIFETIME_MS = 24 * 60 * 60 * 1000;

type Rule = (value: string) => boolean;

const oneOf =
  (...members: string[]): Rule =>
  (value) =>
    members.includes(value);
const decimal =
  (min: number, max: number): Rule =>
  (value) =>
    /^\d+(\.\d+)?$/.test(value) && Number(value) >= min && Number(value) <= max;
const integer =
  (min: number, max: number): Rule =>
  (value) =>
    !value.includes(".") && decimal(min, max)(value);
const prompt: Rule = (value) => value.length >= 1 && value.length <= 10_000;

const AUDIO_FIELDS = {
  model: oneOf("stable-audio-3"),
  prompt,
  duration: decimal(1, 380),
  seed: integer(0, 4_294_967_294),
  steps: integer(4, 8),
  cfg_scale: decimal(1, 25),
  output_format: oneOf("mp3", "wav"),
};
const IMAGE_FIELDS = { prompt, output_format: oneOf("webp") };

interface HostedResult {
  key: string;
  answer: Answer;
  isPending: boolean;
  expiresAt: number;
}

export function stabilityRoutes(keyBeginning: string, ledger: BilledRequest[]): Route[] {
  const results = new Map<string, HostedResult>();

  function keyOf({ headers }: Exchange) {
    const key = /^Bearer (.+)$/.exec(headers.authorization ?? "")?.[1];
    if (key?.startsWith(keyBeginning)) return key;
    throw refusal(401, "unauthorized", `Incorrect API key provided: ${key}`);
  }

  function creditsOf(key: string) {
    const bills = ledger.filter((line) => line.key === key);
    return bills.reduce((credits, { path }) => credits - priceOf(path), STARTING_CREDITS);
  }

  function bill(line: Omit<BilledRequest, "provider">) {
    if (creditsOf(line.key) < priceOf(line.path)) {
      throw refusal(402, "payment_required", "You lack sufficient credits.");
    }
    ledger.push({ provider: "stability", ...line });
  }

  async function submit(exchange: Exchange): Promise<Answer> {
    const { path, fault } = exchange;
    const key = keyOf(exchange);
    assertAccepts(exchange, "audio/*");
    const { fields, sourceAudio } = await readAudioForm(exchange);
    bill({ key, path, fields, sourceAudio });

    const answer = await audioFor(fields);
    if (fault.undecodable) answer.body = noAudio(answer.body);
    if (fault.audioAtOnce) return answer;
    const id = randomBytes(32).toString("hex");
    const expiresAt = Date.now() + RESULT_LIFETIME_MS;
    const result = { key, answer, isPending: Boolean(fault.pending), expiresAt };
    results.set(id, result);
    void exchange.released.then(() => {
      result.isPending = false;
    });
    return { status: 202, body: { id } };
  }

  function sendResult(exchange: Exchange): Answer {
    const key = keyOf(exchange);
    assertAccepts(exchange, "audio/*");
    const id = exchange.path.split("/").at(-1) ?? "";
    const result = results.get(id);
    if (result?.key !== key || Date.now() > result.expiresAt) {
      throw refusal(404, "generation_not_found", "No such generation.");
    }
    return result.isPending ? { status: 202, body: { id, status: "in-progress" } } : result.answer;
  }

  async function sendImage(exchange: Exchange): Promise<Answer> {
    const key = keyOf(exchange);
    assertAccepts(exchange, "image/*");
    const fields = checkedFields(await readForm(exchange), IMAGE_FIELDS);
    bill({ key, path: exchange.path, fields });
    return { status: 200, type: "image/webp", body: await coverImage(fields.prompt) };
  }

  return [
    {
      kind: "account",
      method: "GET",
      path: /^\/v1\/user\/account$/,
      answer: (exchange) => ({ status: 200, body: { id: `user-${keyOf(exchange).length}` } }),
    },
    {
      kind: "balance",
      method: "GET",
      path: /^\/v1\/user\/balance$/,
      answer: (exchange) => ({ status: 200, body: { credits: creditsOf(keyOf(exchange)) } }),
    },
    {
      kind: "submission",
      method: "POST",
      path: /^\/v2beta\/audio\/stable-audio\/(text|audio)-to-audio$/,
      answer: submit,
    },
    { kind: "result", method: "GET", path: /^\/v2beta\/audio\/results\/\w+$/, answer: sendResult },
    {
      kind: "image",
      method: "POST",
      path: /^\/v2beta\/stable-image\/generate\/core$/,
      answer: sendImage,
    },
  ];
}

function priceOf(path: string) {
  return path.includes("stable-image") ? IMAGE_PRICE : AUDIO_PRICE;
}

function refusal(status: number, name: string, sentence: string) {
  const id = randomBytes(16).toString("hex");
  return new Refusal({ status, body: { id, name, errors: [sentence] } });
}

function badRequest(sentence: string) {
  return refusal(400, "bad_request", sentence);
}

function assertAccepts({ headers }: Exchange, type: string) {
  if (headers.accept !== type) throw badRequest(`accept: must be ${type}`);
}

async function readForm({ headers, body }: Exchange) {
  const type = headers["content-type"] ?? "";
  const malformed = badRequest("content-type: must be multipart/form-data");
  if (!type.startsWith("multipart/form-data")) throw malformed;
  const content = new Response(new Uint8Array(body), { headers: { "content-type": type } });
  return content.formData().catch(() => Promise.reject(malformed));
}

async function readAudioForm(exchange: Exchange) {
  const form = await readForm(exchange);
  if (exchange.path.endsWith("text-to-audio")) return { fields: checkedFields(form, AUDIO_FIELDS) };

  const audio = form.get("audio");
  if (!(audio instanceof Blob)) throw badRequest("audio: required");
  form.delete("audio");
  const sourceAudio = Buffer.from(await audio.arrayBuffer());
  const seconds = waveSeconds(sourceAudio);
  if (!(seconds >= 6 && seconds <= 380)) throw badRequest("audio: must last 6 to 380 seconds");
  return { fields: checkedFields(form, { ...AUDIO_FIELDS, strength: decimal(0, 1) }), sourceAudio };
}

type Fields = Record<string, string> & { prompt: string };

function checkedFields(form: FormData, rules: Record<string, Rule>): Fields {
  const fields: Record<string, string> = {};
  form.forEach((value, name) => {
    if (!Object.hasOwn(rules, name)) throw badRequest(`${name}: unknown field`);
    if (typeof value !== "string" || !rules[name]?.(value)) throw badRequest(`${name}: invalid`);
    fields[name] = value;
  });
  if (!fields.prompt) throw badRequest("prompt: required");
  return { ...fields, prompt: fields.prompt };
}

async function audioFor({ prompt, duration = "190", seed, output_format }: Fields) {
  const wave = renderPrompt({
    prompt: prompt.replaceAll("\r\n", "\n"),
    seconds: Number(duration),
    seed: Number(seed) || randomInt(2 ** 32),
  });
  return output_format === "wav"
    ? { status: 200, type: "audio/wav", body: wave }
    : { status: 200, type: "audio/mpeg", body: await encodeMp3(wave) };
}
