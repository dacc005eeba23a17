import { randomInt, randomUUID } from "node:crypto";
import { isOneOf, isRecord } from "../../shared/guards";
import { renderPrompt } from "../sidecar/synthesis/render";
import { type Answer, type BilledRequest, type Exchange, Refusal, type Route } from "./exchange";
import { encodeMp3, noAudio } from "./media";

const MODELS = ["lyria-3-clip-preview", "lyria-3.5"] as const;
const MEMBERS = ["model", "input", "store", "stream", "response_format"];
/** The real models keep to no length either: a clip of "30 s" has lasted 25.6. */
const SHARE_OF_ASKED_LENGTH = 25.6 / 30;

export function googleRoutes(keyBeginning: string, ledger: BilledRequest[]): Route[] {
  function keyOf({ headers }: Exchange) {
    const key = String(headers["x-goog-api-key"]);
    if (key.startsWith(keyBeginning)) return key;
    const message = `API key ${key} not valid. Please pass a valid API key.`;
    const details = [{ reason: "API_KEY_INVALID", domain: "googleapis.com" }];
    const error = { code: 400, message, status: "INVALID_ARGUMENT", details };
    throw new Refusal({ status: 400, body: { error } });
  }

  function listModels(exchange: Exchange): Answer {
    keyOf(exchange);
    return { status: 200, body: { models: [{ name: `models/${MODELS[0]}` }] } };
  }

  async function interact(exchange: Exchange): Promise<Answer> {
    const key = keyOf(exchange);
    const fields = readInteraction(exchange);
    ledger.push({ provider: "gemini", key, path: exchange.path, fields });

    const { model, input } = fields;
    const direction = /Musical direction:\n(.*)/.exec(input)?.[1] ?? input;
    const target = Number(/approximately (\d+) seconds/.exec(input)?.[1] ?? 90);
    const seconds = SHARE_OF_ASKED_LENGTH * (model === "lyria-3.5" ? target : 30);
    const mp3 = await encodeMp3(renderPrompt({ prompt: direction, seconds, seed: randomInt(1e9) }));
    const data = (exchange.fault.undecodable ? noAudio(mp3) : mp3).toString("base64");
    const content = [
      { type: "text", text: notesFor(input) },
      { type: "audio", mime_type: "audio/mpeg", data },
    ];
    const steps = [{ type: "model_output", content }];
    return { status: 200, body: { id: randomUUID(), model, status: "completed", steps } };
  }

  return [
    { kind: "models", method: "GET", path: /^\/v1beta\/models$/, answer: listModels },
    { kind: "interaction", method: "POST", path: /^\/v1beta\/interactions$/, answer: interact },
  ];
}

/** This endpoint has errors of its own form: a word in `code`, and no `status`. */
function refusal(message: string, status = 400, code = "invalid_request") {
  return new Refusal({ status, body: { error: { code, message } } });
}

function readInteraction({ headers, body }: Exchange) {
  const fields = headers["content-type"] === "application/json" && parseJson(body);
  if (!isRecord(fields)) throw refusal("Invalid JSON payload received.");
  const unknown = Object.keys(fields).find((name) => !MEMBERS.includes(name));
  if (unknown) throw refusal(`Unknown parameter '${unknown}'.`);

  const { model, input, response_format: format } = fields;
  if (!isOneOf(model, MODELS)) throw refusal("Model not found.", 404, "not_found");
  if (typeof input !== "string" || input === "") throw refusal("Missing input.");
  if (isRecord(format) && "mime_type" in format) {
    throw refusal(`Audio MIME type ${format.mime_type} is not supported for models/${model}`);
  }
  return { ...fields, model, input };
}

function parseJson(body: Buffer): unknown {
  try {
    return JSON.parse(body.toString());
  } catch {
    return null;
  }
}

function notesFor(input: string) {
  const ownLyrics = input.split("Custom lyrics:\n")[1];
  if (ownLyrics) return ownLyrics;
  if (!input.includes("Include vocals")) return "<instrumental>";
  return "[Verse]\nNobody sings in a stand-in's song\nBut the words are here, so hum along";
}
