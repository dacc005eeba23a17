// A bank is a safetensors file: the header's length, the header as JSON, then the tensors.
import { writeFile } from "node:fs/promises";
import { isIntegerBetween } from "../../shared/guards";
import { type NamedFile, withCheckedFile } from "./checked-file";
import {
  MOTIF_REACH,
  MOTIF_STEPS,
  type MusicState,
  PROGRESSION_BARS,
  STEPS_PER_PHRASE,
} from "./music/music-state";
import { Refusal } from "./refusal";

const FORMAT = "tolmira-live-state-1";
const MAX_BANK_BYTES = 65_536;

/** All are 32-bit integers. */
const TENSORS = {
  generator: { length: 1, min: -(2 ** 31), max: 2 ** 31 - 1 },
  step: { length: 1, min: 0, max: STEPS_PER_PHRASE - 1 },
  progression: { length: PROGRESSION_BARS, min: 0, max: 6 },
  motif: { length: MOTIF_STEPS, min: -MOTIF_REACH, max: MOTIF_REACH },
} satisfies Record<keyof MusicState, object>;
const NAMES = Object.keys(TENSORS) as (keyof MusicState)[];

export async function saveBank(path: string, modelId: string, state: MusicState) {
  const header: Record<string, object> = { __metadata__: { format: FORMAT, model_id: modelId } };
  const values: number[] = [];
  for (const name of NAMES) {
    const start = values.length * 4;
    const end = values.push(...[state[name]].flat()) * 4;
    header[name] = { dtype: "I32", shape: [TENSORS[name].length], data_offsets: [start, end] };
  }
  const json = JSON.stringify(header);
  const text = Buffer.from(json.padEnd(Math.ceil(json.length / 8) * 8));
  const length = Buffer.alloc(8);
  length.writeUInt32LE(text.length);
  const bytes = Buffer.concat([length, text, Buffer.from(Int32Array.from(values).buffer)]);
  await writeFile(path, bytes, { flag: "wx", mode: 0o600 }).catch((error) => {
    throw new Refusal("bank_write_failed", error.message);
  });
}

export function loadBank(file: NamedFile, modelId: string): Promise<MusicState> {
  return withCheckedFile(
    file,
    { missing: "bank_not_found", changed: "invalid_bank" },
    async (handle, byteSize) => {
      try {
        if (byteSize > MAX_BANK_BYTES) throw new Error("The bank is too large");
        return parseBank(await handle.readFile(), modelId);
      } catch (error) {
        throw new Refusal("invalid_bank", String(error).slice(0, 200));
      }
    },
  );
}

/** No length in the header is trusted: a read beyond the file's end throws. */
function parseBank(bytes: Buffer, modelId: string): MusicState {
  const dataStart = 8 + Number(bytes.readBigUInt64LE());
  const header = JSON.parse(bytes.toString("utf8", 8, dataStart));
  const { format, model_id } = header.__metadata__;
  if (format !== FORMAT || model_id !== modelId) throw new Error("The bank is another model's");

  let offset = 0;
  const [[generator = 0] = [], [step = 0] = [], progression = [], motif = []] = NAMES.map(
    (name) => {
      const { length, min, max } = TENSORS[name];
      const { dtype, shape, data_offsets } = header[name];
      const values = Array.from({ length }, (_, index) =>
        bytes.readInt32LE(dataStart + offset + 4 * index),
      );
      const layout = ["I32", length, offset, offset + 4 * length];
      offset += 4 * length;
      const isSound =
        String([dtype, shape, data_offsets]) === String(layout) &&
        values.every((value) => isIntegerBetween(value, min, max));
      if (!isSound) throw new Error(`The bank's ${name} is damaged`);
      return values;
    },
  );
  if (dataStart + offset !== bytes.length) throw new Error("The bank's tensors don't fill it");
  return { generator, step, progression, motif };
}
