import { isAbsolute } from "node:path";
import { fieldChecks } from "../../shared/fields";
import { FILE_IDENTITY_FIELDS } from "../../shared/file-identity";
import { isOneOf } from "../../shared/guards";
import type { HelperControls } from "../../shared/instruments/helper-contract";
import { LIVE_BUFFER_FRAMES, LIVE_CONTROL_RANGES } from "../../shared/instruments/live-controls";
import { MAX_LIVE_PROMPTS } from "../../shared/instruments/live-prompts";
import { LIVE_PROMPT_KINDS } from "../../shared/instruments/live-session";
import { BANK_SLOTS } from "../../shared/instruments/vorel-banks";
import type { NamedFile } from "./checked-file";
import { Refusal } from "./refusal";

export type Request = Record<string, unknown>;

export const check = fieldChecks((sentence) => new Refusal("invalid_request", sentence));

export function parseControls(value: unknown): HelperControls {
  const given = check.requireRecord("controls", value);
  const flag = (name: string) => check.requireBoolean(name, given[name]);
  const amount = (name: string, { min, max }: { min: number; max: number }) =>
    check.finiteNumber(name, given[name], min, max);
  const ranges = LIVE_CONTROL_RANGES;
  return {
    temperature: amount("temperature", ranges.temperature),
    topK: amount("topK", ranges.topK),
    cfgMusicCoCa: amount("cfgMusicCoCa", ranges.promptStrength),
    cfgNotes: amount("cfgNotes", ranges.noteStrength),
    cfgDrums: amount("cfgDrums", ranges.drumStrength),
    drumless: flag("drumless"),
    volumeDb: amount("volumeDb", ranges.volumeDb),
    muted: flag("muted"),
    bufferFrames: check.memberOf("bufferFrames", given.bufferFrames, LIVE_BUFFER_FRAMES),
    autoStrumEnabled: flag("autoStrumEnabled"),
    midiGateEnabled: flag("midiGateEnabled"),
  };
}

export function parseRevisions(request: Request) {
  return {
    promptRevision: wholeNumber("promptRevision", request.promptRevision, 1),
    blendRevision: wholeNumber("blendRevision", request.blendRevision, 1),
  };
}

export function parsePrompts(value: unknown) {
  return list("prompts", value, 1, MAX_LIVE_PROMPTS).map((item) => {
    const { id, kind, text } = check.requireRecord("prompt", item);
    return {
      id: check.nonEmptyString("id", id),
      kind: check.memberOf("kind", kind, LIVE_PROMPT_KINDS),
      text: kind === "text" ? check.nonEmptyString("text", text) : undefined,
    };
  });
}

/** In the order of `ids`. */
export function parseWeights(value: unknown, ids: string[]): number[] {
  const entries = list("weights", value, ids.length, ids.length).map((item) =>
    check.requireRecord("weight", item),
  );
  const weights = ids.map((id) =>
    check.finiteNumber("weight", entries.find((entry) => entry.id === id)?.weight, 0, 1),
  );
  if (weights.some((weight) => weight > 0)) return weights;
  throw new Refusal("invalid_request", "weights must have a positive sum");
}

export function parseNotes({ sequence, notes }: Request) {
  return {
    sequence: wholeNumber("sequence", sequence, 0),
    notes: list("notes", notes, 0, 128).map((note) => check.integerBetween("note", note, 0, 127)),
  };
}

export function parseFile(request: Request): NamedFile {
  const fields = ["path", ...FILE_IDENTITY_FIELDS].map((name) => [
    name,
    check.nonEmptyString(name, request[name]),
  ]);
  return Object.fromEntries(fields);
}

export function parseBankPath({ bankIndex, path }: Request): string {
  if (!isOneOf(bankIndex, BANK_SLOTS)) throw new Refusal("invalid_bank_index");
  if (typeof path !== "string" || !isAbsolute(path)) throw new Refusal("invalid_bank_path");
  return path;
}

function wholeNumber(field: string, value: unknown, min: number) {
  return check.integerBetween(field, value, min, Number.MAX_SAFE_INTEGER);
}

function list(field: string, value: unknown, min: number, max: number): unknown[] {
  if (Array.isArray(value) && value.length >= min && value.length <= max) return value;
  throw new Refusal("invalid_request", `${field} must be a list of ${min} to ${max} entries`);
}
