import { createCipheriv, createHash } from "node:crypto";
import type { HubFile } from "./repositories";

const CHUNK_BYTES = 64 * 1024;
const BLOCK_BYTES = 16;
const ZEROS = Buffer.alloc(CHUNK_BYTES);

/** The file's bytes from `start` up to `end`. A key stream can begin anywhere and is never stored. */
export function* fileChunks(file: HubFile, start = 0, end = file.size): Generator<Buffer> {
  const counter = Buffer.alloc(BLOCK_BYTES);
  counter.writeBigUInt64BE(BigInt(Math.floor(start / BLOCK_BYTES)), 8);
  const key = createHash("sha256").update(file.seed).digest();
  const stream = createCipheriv("aes-256-ctr", key, counter);
  stream.update(ZEROS.subarray(0, start % BLOCK_BYTES));
  for (let offset = start; offset < end; offset += CHUNK_BYTES) {
    yield stream.update(ZEROS.subarray(0, end - offset));
  }
}

export function fileSha256(file: HubFile) {
  const hash = createHash("sha256");
  for (const chunk of fileChunks(file)) hash.update(chunk);
  return hash.digest("hex");
}

export function objectId(file: HubFile) {
  return sha1(`${file.seed} ${file.size}`);
}

/** Like a real commit, it changes whenever a file does. */
export function commitId(files: HubFile[]) {
  return sha1(files.map((file) => `${file.path} ${objectId(file)}`).join("\n"));
}

function sha1(text: string) {
  return createHash("sha1").update(text).digest("hex");
}
