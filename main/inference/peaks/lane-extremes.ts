// The least and the greatest of eight 16-bit samples at a time. JavaScript has no vector
// instructions and takes several times as long over a long WAV, so this one loop is WebAssembly,
// written out below because it is too small to deserve a compiler.

export const LANES = 8;
export const FOLDED_LANES = 2;

/** Where `fold` leaves its answer, and where the caller's samples may begin. Counted in samples. */
export const MINIMA_AT = 0;
export const MAXIMA_AT = LANES;
export const SAMPLES_AT = 2 * LANES;

export interface LaneScanner {
  memory: Int16Array<ArrayBuffer>;
  /**
   * Finds the extremes of the even and of the odd samples, from the eight at `first` to the eight
   * at `last`. Those last eight may overlap the ones before them.
   */
  fold(first: number, last: number): void;
}

export function createLaneScanner(sampleCapacity: number): LaneScanner {
  const memory = new WebAssembly.Memory({
    initial: Math.ceil(((SAMPLES_AT + sampleCapacity) * 2) / PAGE_BYTES),
  });
  compiled ??= new WebAssembly.Module(assemble());
  const { exports } = new WebAssembly.Instance(compiled, { host: { memory } });
  return { memory: new Int16Array(memory.buffer), fold: exports.fold as LaneScanner["fold"] };
}

const PAGE_BYTES = 65_536;

let compiled: WebAssembly.Module | undefined;

// The codes of the binary format.
const I32 = 0x7f;
const V128 = 0x7b;
const END = 0x0b;
const LOOP = [0x03, 0x40];
const REPEAT_IF = [0x0d, 0];
const I32_LESS = 0x49;
const I32_ADD = 0x6a;
const I32_SHIFT_LEFT = 0x74;
const V128_LOAD = [0xfd, 0x00, 0, 0];
const V128_STORE = [0xfd, 0x0b, 0, 0];
const I8X16_SHUFFLE = [0xfd, 0x0d];
const I16X8_MIN = [0xfd, 0x96, 0x01];
const I16X8_MAX = [0xfd, 0x98, 0x01];
const get = (local: number) => [0x20, local];
const set = (local: number) => [0x21, local];
const setAndKeep = (local: number) => [0x22, local];
const constant = (below64: number) => [0x41, below64];
const shiftLanesDown = (lanes: number) => [
  ...I8X16_SHUFFLE,
  ...Array.from({ length: 16 }, (_, byte) => byte + lanes * 2),
];

function foldInstructions() {
  const [position, last, minima, maxima, samples] = [0, 1, 2, 3, 4];
  const loadSamplesAt = (index: number) => [get(index), constant(1), I32_SHIFT_LEFT, V128_LOAD];
  const foldInHalf = (extremes: number, keepExtreme: number[], lanes: number) => [
    [get(extremes), get(extremes), get(extremes), shiftLanesDown(lanes)],
    [keepExtreme, set(extremes)],
  ];
  // biome-ignore format: one statement a line
  return [
    loadSamplesAt(last), setAndKeep(minima), set(maxima),
    LOOP,
      loadSamplesAt(position), set(samples),
      get(minima), get(samples), I16X8_MIN, set(minima),
      get(maxima), get(samples), I16X8_MAX, set(maxima),
      get(position), constant(LANES), I32_ADD, setAndKeep(position),
      get(last), I32_LESS, REPEAT_IF,
    END,
    foldInHalf(minima, I16X8_MIN, 4), foldInHalf(minima, I16X8_MIN, 2),
    foldInHalf(maxima, I16X8_MAX, 4), foldInHalf(maxima, I16X8_MAX, 2),
    constant(MINIMA_AT * 2), get(minima), V128_STORE,
    constant(MAXIMA_AT * 2), get(maxima), V128_STORE,
    END,
  ].flat(3);
}

function assemble() {
  // A size takes two bytes of seven bits each, the low ones first.
  const sized = (bytes: number[]) => [0x80 | (bytes.length & 0x7f), bytes.length >> 7, ...bytes];
  const name = (text: string) => sized([...Buffer.from(text)]);
  const sectionOfOne = (id: number, entry: number[]) => [id, ...sized([1, ...entry])];
  return Uint8Array.from([
    ...[0x00, 0x61, 0x73, 0x6d, 1, 0, 0, 0], // "\0asm", version 1
    ...sectionOfOne(1, [0x60, ...sized([I32, I32]), 0]), // a type: two integers, no result
    ...sectionOfOne(2, [...name("host"), ...name("memory"), 0x02, 0, 1]), // an imported memory
    ...sectionOfOne(3, [0]), // a function of that type
    ...sectionOfOne(7, [...name("fold"), 0x00, 0]), // its export
    ...sectionOfOne(10, sized([1, 3, V128, ...foldInstructions()])), // its three locals and code
  ]);
}
