/*
 * Checks untyped export requests and returns fresh objects holding just the known fields. Requests
 * for a single variation share one identity parser, which takes its error texts from the caller so
 * that each kind of export can word its own failures.
 */
import {
  type ExportedVariation,
  GENERATED_AUDIO_EXPORT_RANGES,
  type GeneratedAudioExportRequest,
  isGeneratedAudioExportFormat,
} from "../../shared/exports";
import { isGeneratedAudioProjectKind } from "../../shared/generated-audio";
import { hasExactKeys, isOneOf, isRfcUuid } from "../../shared/guards";
import { AUDIO_WORDING, type ExportWording } from "./wording";

/**
 * Spread into the key list of each request that names a variation, so a key added here becomes
 * required in them all.
 */
export const VARIATION_KEYS = ["projectKind", "projectId", "variationId"] as const;

export function parseGeneratedAudioExportRequest(value: unknown): GeneratedAudioExportRequest {
  // The key check comes first, as it is what lets the fields below be read from an unknown value.
  if (!hasExactKeys(value, [...VARIATION_KEYS, "range", "format"])) {
    throw new Error("Audio export request is invalid");
  }
  const variation = parseExportedVariation(value, AUDIO_WORDING);
  const { range, format } = value;
  if (!isOneOf(range, GENERATED_AUDIO_EXPORT_RANGES)) {
    throw new Error("Audio export range is invalid");
  }
  if (!isGeneratedAudioExportFormat(format)) throw new Error("Audio export format is invalid");
  return { ...variation, range, format };
}

export function parseTolmiraProjectAudioExportRequest(value: unknown) {
  // The || order matters: the id is read only once the value is known to have that key.
  if (!hasExactKeys(value, ["projectId"]) || !isRfcUuid(value.projectId)) {
    throw new Error("Project audio export request is invalid");
  }
  return { projectId: value.projectId };
}

/**
 * Takes unknown fields and checks them in a fixed order, so with several bad ones the project kind
 * is reported first.
 */
export function parseExportedVariation(
  { projectKind, projectId, variationId }: Record<keyof ExportedVariation, unknown>,
  wording: ExportWording,
): ExportedVariation {
  if (!isGeneratedAudioProjectKind(projectKind)) throw new Error(wording.badProjectKind);
  if (!isRfcUuid(projectId)) throw new Error(wording.badProjectId);
  if (!isRfcUuid(variationId)) throw new Error(wording.badVariationId);
  return { projectKind, projectId, variationId };
}
