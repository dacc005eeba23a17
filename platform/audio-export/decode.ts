import { access, constants, type FileHandle, open, rm } from "node:fs/promises";
import { MIB } from "../../shared/byte-units";
import { createPcm16WaveHeader, WAVE_HEADER_BYTES } from "../../shared/wave-header";
import { FfmpegRefusal, startFfmpeg } from "../ffmpeg/ffmpeg";
import { ExitError } from "../ffmpeg/helper-program";

/** Only for data that is no audio: the host then knows that trying again is of no use. */
const NO_AUDIO_STATUS = 65;

/** Several times what a model makes. A few hundred kilobytes can unpack to gigabytes of silence. */
const MAX_WAVE_BYTES = 256 * MIB;

/** Decodes a WAV or an MP3, whatever its name, to plain 16-bit PCM in mono or stereo. */
export async function decodeToWave(input: string, output: string, maxBytes = MAX_WAVE_BYTES) {
  await access(input, constants.R_OK);
  const file = await open(output, "wx", 0o600);
  try {
    await writeDecoded(input, file, maxBytes);
  } catch (error) {
    await rm(output, { force: true });
    throw error instanceof FfmpegRefusal ? new ExitError(NO_AUDIO_STATUS, error.message) : error;
  } finally {
    await file.close();
  }
}

/** The header is our own: above 48 kHz ffmpeg writes the extensible one, which the host refuses. */
async function writeDecoded(input: string, file: FileHandle, maxBytes: number) {
  const ffmpeg = startFfmpeg([
    ...["-format_whitelist", "wav,mp3", "-i", `file:${input}`, "-map", "0:a:0"],
    ...["-af", "aformat=channel_layouts=mono|stereo", "-map_metadata", "-1"],
    ...["-c:a", "pcm_s16le", "-f", "wav", "pipe:1"],
  ]);
  let head = Buffer.alloc(0);
  let shape: ReturnType<typeof readStreamHead>;
  let dataBytes = 0;
  for await (let samples of ffmpeg.process.stdout as AsyncIterable<Buffer>) {
    if (!shape) {
      head = Buffer.concat([head, samples]);
      shape = readStreamHead(head);
      if (!shape) continue;
      samples = head.subarray(shape.dataOffset);
      await file.writeFile(new Uint8Array(WAVE_HEADER_BYTES));
    }
    await file.writeFile(samples);
    dataBytes += samples.length;
    if (dataBytes > maxBytes) throw new ExitError(NO_AUDIO_STATUS, "The audio is far too long");
  }
  await ffmpeg.finished;
  if (!shape || dataBytes === 0) throw new ExitError(NO_AUDIO_STATUS, "The file holds no audio");

  const { sampleRateHz, channelCount } = shape;
  const header = createPcm16WaveHeader(sampleRateHz, channelCount, dataBytes / (channelCount * 2));
  await file.write(header, 0, header.length, 0);
}

/** Undefined until the start of the samples has arrived. ffmpeg puts the format chunk first. */
function readStreamHead(head: Buffer) {
  for (let offset = 12; offset + 8 <= head.length; ) {
    if (head.toString("latin1", offset, offset + 4) === "data") {
      return {
        channelCount: head.readUInt16LE(22),
        sampleRateHz: head.readUInt32LE(24),
        dataOffset: offset + 8,
      };
    }
    const size = head.readUInt32LE(offset + 4);
    offset += 8 + size + (size % 2);
  }
}
