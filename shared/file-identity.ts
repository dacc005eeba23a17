export const FILE_IDENTITY_FIELDS = [
  "expectedDevice",
  "expectedInode",
  "expectedSize",
  "expectedMtimeNs",
  "expectedCtimeNs",
] as const;

/** One file at one moment. Decimal texts, because a number can't hold these 64-bit values. */
export type FileIdentity = Record<(typeof FILE_IDENTITY_FIELDS)[number], string>;

type ExactStats = Record<"dev" | "ino" | "size" | "mtimeNs" | "ctimeNs", bigint>;

/** Takes the answer of a `stat` with `{ bigint: true }`. */
export function fileIdentity({ dev, ino, size, mtimeNs, ctimeNs }: ExactStats): FileIdentity {
  const unsigned = (value: bigint) => String(BigInt.asUintN(64, value));
  return {
    expectedDevice: unsigned(dev),
    expectedInode: unsigned(ino),
    expectedSize: unsigned(size),
    expectedMtimeNs: unsigned(mtimeNs),
    expectedCtimeNs: unsigned(ctimeNs),
  };
}

export function sameIdentity(one: FileIdentity, other: FileIdentity): boolean {
  return FILE_IDENTITY_FIELDS.every((field) => one[field] === other[field]);
}
