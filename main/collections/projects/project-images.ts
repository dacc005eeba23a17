import { closeSync, fstatSync, openSync, readSync } from "node:fs";
import { isIntegerBetween } from "../../../shared/guards";
import { isConfirmedAbsence } from "../../frame/storage-errors";
import type { GeneratedArtifactFile } from "../../inference/artifacts/job-audio";
import { READ_WITHOUT_FOLLOWING } from "../../storage/file-streams";
import { TolmiraProjectError } from "./project-fields";
import { checkedPathInsideProjects, unsafeStorage } from "./project-folders";
import type { ProjectRow } from "./project-rows";

// What a cover image is, and whether the file in a Project's folder is the one that its row records.

export const PROJECT_IMAGE_MAX_BYTES = 10 * 1024 * 1024;

/** The signatures are matched against the first bytes in hexadecimal. */
const FORMATS = [
  { fileName: "cover.png", mediaType: "image/png", signature: /^89504e470d0a1a0a/ },
  { fileName: "cover.jpg", mediaType: "image/jpeg", signature: /^ffd8ff/ },
  { fileName: "cover.webp", mediaType: "image/webp", signature: /^52494646.{8}57454250/ },
];
const SIGNATURE_BYTES = 12;

export const PROJECT_COVER_FILENAMES = FORMATS.map((format) => format.fileName);

export type ImageFormat = (typeof FORMATS)[number];

export interface ProjectImage {
  bytes: Buffer;
  format: ImageFormat;
}

export interface StoredImage {
  format: ImageFormat;
  byteLength: number;
}

export const invalidStoredImage = (message: string) =>
  new TolmiraProjectError(409, message, "invalid_image");

export function imageFormat(bytes: Buffer) {
  const head = bytes.toString("hex", 0, SIGNATURE_BYTES);
  return FORMATS.find(({ signature }) => signature.test(head));
}

/** For an image that the host had made. */
export function projectImageFromBytes(given: Uint8Array): ProjectImage {
  const refusal = (rule: string) =>
    new TolmiraProjectError(400, `Generated Project image must be ${rule}.`, "invalid_image");
  if (!isImageSize(given.length)) throw refusal("no larger than 10 MiB");
  const bytes = Buffer.from(given);
  const format = imageFormat(bytes);
  if (!format) throw refusal("a JPEG, PNG, or WebP file");
  return { bytes, format };
}

export function imageColumns(image: ProjectImage | null) {
  return {
    coverImageFilename: image?.format.fileName ?? null,
    coverImageMediaType: image?.format.mediaType ?? null,
    coverImageByteLength: image?.bytes.length ?? null,
  };
}

export function storedProjectImage(row: ProjectRow): StoredImage | null {
  const { coverImageFilename: name, coverImageMediaType: type, coverImageByteLength } = row;
  if (name === null && type === null && coverImageByteLength === null) return null;
  const format = FORMATS.find(({ fileName, mediaType }) => fileName === name && mediaType === type);
  if (!format || !isImageSize(coverImageByteLength)) {
    throw invalidStoredImage("Stored Project image metadata is invalid.");
  }
  return { format, byteLength: coverImageByteLength };
}

/** The caller closes the descriptor. */
export function openStoredCover(row: ProjectRow): {
  artifact: GeneratedArtifactFile;
  mediaType: string;
} {
  const notFound = () =>
    new TolmiraProjectError(404, "Project image not found.", "image_not_found");
  const image = storedProjectImage(row);
  if (!image) throw notFound();
  const path = checkedPathInsideProjects(row.id, image.format.fileName);
  const fd = openImage(path, notFound);
  try {
    const difference = differenceFrom(image, fd);
    if (difference) throw invalidStoredImage(difference);
  } catch (error) {
    closeSync(fd);
    throw error;
  }
  return {
    artifact: { path, fd, byteLength: image.byteLength },
    mediaType: image.format.mediaType,
  };
}

export function projectImageMatches(path: string, image: StoredImage) {
  let fd: number;
  try {
    fd = openSync(path, READ_WITHOUT_FOLLOWING);
  } catch (error) {
    if (isConfirmedAbsence(error)) return false;
    throw unsafeStorage("Project storage contains an unsafe image file.");
  }
  try {
    return differenceFrom(image, fd) === null;
  } finally {
    closeSync(fd);
  }
}

export function openImage(path: string, refusal: () => Error) {
  try {
    return openSync(path, READ_WITHOUT_FOLLOWING);
  } catch {
    throw refusal();
  }
}

function differenceFrom({ format, byteLength }: StoredImage, fd: number) {
  const stats = fstatSync(fd);
  if (!stats.isFile() || stats.size !== byteLength) return "Stored Project image is invalid.";
  const head = Buffer.alloc(SIGNATURE_BYTES);
  const found = imageFormat(head.subarray(0, readSync(fd, head, 0, head.length, 0)));
  return found === format ? null : "Stored Project image format is invalid.";
}

function isImageSize(byteLength: unknown): byteLength is number {
  return isIntegerBetween(byteLength, 1, PROJECT_IMAGE_MAX_BYTES);
}
