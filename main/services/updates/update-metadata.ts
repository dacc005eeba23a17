/*
 * Turns the feed's parsed metadata, of which nothing is taken for granted, into an offer, null or
 * an error. The version is judged first, then the file entry, and last the signature over version
 * and digest. What isn't newer yields null before the rest is read.
 */
import { verify } from "node:crypto";
import { isIntegerBetween, isRecord } from "../../../shared/guards";
import type { UpdateRelease } from "../../../shared/updates";
import type { UpdateFeed } from "../maker-services";

export interface UpdateOffer {
  release: UpdateRelease;
  /**
   * Built from the version and the feed's base URL. The metadata's own `url` only serves to find
   * the entry.
   */
  archiveUrl: URL;
  /** In base64. */
  sha512: string;
}

const STABLE_VERSION = /^\d+\.\d+\.\d+$/;
/**
 * 64 bytes in base64 are 86 characters and two of padding.
 */
const SHA512_IN_BASE64 = /^[A-Za-z0-9+/]{86}==$/;
const MAX_NOTES_LENGTH = 20_000;

/** What the feed offers, once its maker's signature is proven. Null when it is nothing newer. */
export function parseUpdateOffer(
  metadata: unknown,
  currentVersion: string,
  feed: UpdateFeed,
): UpdateOffer | null {
  // Anything but a record counts as empty and fails at the version.
  const info = isRecord(metadata) ? metadata : {};
  const { version, signature } = info;
  if (typeof version !== "string" || !STABLE_VERSION.test(version))
    throw new Error("Invalid stable update version");
  if (!isNewer(version, currentVersion)) return null;

  const offer = publicUpdateRelease(version, info, feed.baseUrl);
  // Size and digest come from the same server as the archive, and alone prove nothing.
  const signed = Buffer.from(`${version}\n${offer.sha512}`);
  // The signed text joins version and digest, so a signature can't be moved to another version.
  // With null, the key's type decides the algorithm.
  if (
    typeof signature !== "string" ||
    !verify(null, signed, feed.publicKey, Buffer.from(signature, "base64"))
  ) {
    throw new Error("The update's signature is missing or wrong");
  }
  return offer;
}

function publicUpdateRelease(
  version: string,
  info: Record<string, unknown>,
  baseUrl: URL,
): UpdateOffer {
  const name = `Tolmira-${version}-arm64.zip`;
  const archiveUrl = new URL(name, baseUrl);
  const files: unknown[] = Array.isArray(info.files) ? info.files : [];
  const { size, sha512 } =
    files.filter(isRecord).find(({ url }) => url === name || url === archiveUrl.href) ?? {};
  if (!isIntegerBetween(size, 1) || typeof sha512 !== "string" || !SHA512_IN_BASE64.test(sha512)) {
    throw new Error("Invalid Tolmira update archive metadata");
  }
  // Counts the raw list, so even an empty second entry is refused.
  if (files.length !== 1) throw new Error("Tolmira updates must contain exactly one archive");
  const notes = notesText(info.releaseNotes).slice(0, MAX_NOTES_LENGTH);
  return { release: { version, notes, bytes: size }, archiveUrl, sha512 };
}

function notesText(notes: unknown) {
  if (!Array.isArray(notes)) return typeof notes === "string" ? notes : "";
  // An entry without text still takes its place, as an empty paragraph.
  return notes.map((entry) => (typeof entry?.note === "string" ? entry.note : "")).join("\n\n");
}

/**
 * The first part that differs decides. 1.10.0 against 1.9.0 gives 0, 1, 0 and is newer; 1.8.10
 * gives 0, -1, 10 and is not.
 */
function isNewer(version: string, current: string) {
  const ours = current.split(".").map((part) => Number.parseInt(part, 10));
  const differences = version.split(".").map((part, index) => Number(part) - (ours[index] ?? 0));
  return (differences.find((difference) => difference !== 0) ?? 0) > 0;
}
