import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { issueProjectImageSelection } from "../projects/image-selections";

// Beginnings of images: the store reads no further.

export const JPEG = Buffer.from("ffd8ffe000104a464946", "hex");
export const WEBP = Buffer.from("RIFF0000WEBPmore");
export const PNG = pngOfSize(16, 9);

export function pngOfSize(width: number, height: number) {
  const bytes = Buffer.from("89504e470d0a1a0a0000000d494844520000000000000000", "hex");
  bytes.writeUInt32BE(width, 16);
  bytes.writeUInt32BE(height, 20);
  return bytes;
}

export function imageFile(content: Buffer | string, name = "art.png") {
  const path = join(temporaryFolder(), name);
  writeFileSync(path, content);
  return path;
}

export function tokenFor(content: Buffer) {
  return issueProjectImageSelection(imageFile(content)).selectionToken;
}
