import fs from "node:fs";
import { promisify } from "node:util";
import { MIB } from "../../shared/byte-units";
import { namingUnreadablePath } from "./relocation/relocation-errors";
import { TimeSlices } from "./time-slices";

/** One file that is open for reading, in chunks that all pass through the same buffer. */
export interface FileReader {
  descriptor: number;
  /** Empty at the end of the file. Its bytes last until the next call. */
  nextChunk(): Promise<Buffer>;
}

interface SizedFile {
  path: string;
  size: number;
}

const CHUNK_BYTES = MIB;
/** One fewer than Node has threads for files, so that requests are served meanwhile. */
const LANES = Math.max(1, (Number(process.env.UV_THREADPOOL_SIZE) || 4) - 1);
/** Up to here, the trips to a thread cost more than the reading or writing itself. */
const SMALL_FILE_BYTES = 256 * 1024;

/** Neither follows a link nor waits for the writer of a pipe. */
export const READ_WITHOUT_FOLLOWING =
  fs.constants.O_RDONLY | fs.constants.O_NOFOLLOW | fs.constants.O_NONBLOCK;

/**
 * Works through many files, a few at a time. After a failure nothing new begins, and it is raised
 * only when the rest has ended, so that a clean-up finds nobody still writing.
 */
export async function forEachFile<File>(
  files: File[],
  work: (file: File, buffer: Buffer) => Promise<void>,
) {
  const queue = files.values();
  const slices = new TimeSlices();
  const failures: unknown[] = [];

  async function lane() {
    const buffer = Buffer.allocUnsafe(CHUNK_BYTES);
    for (const file of queue) {
      if (slices.isOver()) await slices.next();
      if (failures.length > 0) return;
      await work(file, buffer).catch((error) => failures.push(error));
    }
  }

  await Promise.all(Array.from({ length: LANES }, lane));
  if (failures.length > 0) throw failures[0];
}

export async function withFileReader<Result>(
  { path, size }: SizedFile,
  buffer: Buffer,
  work: (reader: FileReader) => Promise<Result>,
): Promise<Result> {
  const calls = callsFor(size);
  let descriptor: number;
  try {
    descriptor = await calls.open(path, READ_WITHOUT_FOLLOWING);
  } catch (error) {
    throw namingUnreadablePath(error, path);
  }
  try {
    const nextChunk = async () => buffer.subarray(0, await calls.read(descriptor, buffer));
    return await work({ descriptor, nextChunk });
  } finally {
    await calls.close(descriptor);
  }
}

/** The new file is private until it is whole, and then gets its mode. It is not synced. */
export async function writeNewFile(
  { path, size, mode }: SizedFile & { mode: number },
  reader: FileReader,
  onBytes: (count: number) => void,
) {
  const calls = callsFor(size);
  const descriptor = await calls.open(path, "wx", 0o600);
  try {
    for (let chunk = await reader.nextChunk(); chunk.length > 0; chunk = await reader.nextChunk()) {
      await calls.writeAll(descriptor, chunk);
      onBytes(chunk.length);
    }
    fs.fchmodSync(descriptor, mode);
  } finally {
    await calls.close(descriptor);
  }
}

const read = promisify(fs.read);

const THREADED_CALLS = {
  open: promisify(fs.open),
  read: async (descriptor: number, buffer: Buffer) =>
    (await read(descriptor, buffer, 0, buffer.length, null)).bytesRead,
  writeAll: promisify(fs.writeFile),
  close: promisify(fs.close),
};

const DIRECT_CALLS = {
  open: fs.openSync,
  read: (descriptor: number, buffer: Buffer) => fs.readSync(descriptor, buffer),
  writeAll: fs.writeFileSync,
  close: fs.closeSync,
};

function callsFor(size: number) {
  return size <= SMALL_FILE_BYTES ? DIRECT_CALLS : THREADED_CALLS;
}
