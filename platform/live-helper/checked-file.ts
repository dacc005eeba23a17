import { constants, type FileHandle, open } from "node:fs/promises";
import { type FileIdentity, fileIdentity, sameIdentity } from "../../shared/file-identity";
import { Refusal } from "./refusal";

export type NamedFile = FileIdentity & { path: string };

/** Lends the open file to `read`, if it is the one that the host saw, before and afterwards. */
export async function withCheckedFile<Result>(
  file: NamedFile,
  codes: { missing: string; changed: string },
  read: (handle: FileHandle, byteSize: number) => Promise<Result>,
): Promise<Result> {
  // Without O_NONBLOCK, a pipe in the file's place would never open.
  const flags = constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK;
  const handle = await open(file.path, flags).catch((error) => {
    throw new Refusal(error.code === "ENOENT" ? codes.missing : codes.changed);
  });
  async function assertUnchanged() {
    const stats = await handle.stat({ bigint: true });
    if (!stats.isFile() || !sameIdentity(fileIdentity(stats), file))
      throw new Refusal(codes.changed);
  }
  try {
    await assertUnchanged();
    const result = await read(handle, Number(file.expectedSize));
    await assertUnchanged();
    return result;
  } finally {
    await handle.close();
  }
}
