import { lstatSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { GENERATED_AUDIO_COLLECTIONS } from "../../shared/generated-audio";
import { unlessAbsent } from "../frame/storage-errors";
import { GENERATIONS_FOLDER } from "../inference/artifacts/generated-artifacts";
import { activeLibraryRootAbs } from "../library/storage-root";
import { pathContains } from "../storage/safe-paths";
import type { GeneratedAudioKind } from "./kind";

/**
 * A job's stored WAV path, provided it is the very path that the library's layout gives the job and
 * no folder on the way is a link. That vouches for the files beside the WAV too.
 */
export function validatedOutputPath(
  { id: kindId, texts }: GeneratedAudioKind,
  { id, modelId, outputPath }: { id: string; modelId: string; outputPath: string },
) {
  const { storedAudio = `${texts.noun} audio` } = texts;
  const refusal = (code: string, reason: string) =>
    new texts.ProjectError(409, `Stored ${storedAudio} ${reason}.`, code);
  const mismatch = () => refusal("invalid_audio_identity", "does not match its generation");
  const unsafe = () => refusal("unsafe_audio_path", "path is invalid");

  if (["", ".", ".."].includes(modelId) || basename(modelId) !== modelId) throw mismatch();
  const root = activeLibraryRootAbs();
  const path = resolve(outputPath);
  if (!pathContains(root, path)) throw unsafe();
  const folder = join(root, GENERATIONS_FOLDER, GENERATED_AUDIO_COLLECTIONS[kindId], modelId);
  if (path !== join(folder, `${id}.wav`)) throw mismatch();
  if (passesLink(root, folder)) throw unsafe();
  return path;
}

function passesLink(root: string, folder: string): boolean {
  if (folder === root) return false;
  const isLink = unlessAbsent(() => lstatSync(folder))?.isSymbolicLink();
  return isLink || passesLink(root, dirname(folder));
}
