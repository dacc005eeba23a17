import { createWriteStream } from "node:fs";
import { join } from "node:path";
import { Readable } from "node:stream";
import { finished, pipeline } from "node:stream/promises";
import { WAVE_HEADER_BYTES } from "../../shared/wave-header";
import { withGeneratedArtifactLock } from "../inference/artifacts/generated-artifact-lock";
import type { ExportDestination } from "./destination";
import { paddedOrdinal, sanitizedExportBaseName } from "./export-names";
import {
  type ExportLibrary,
  type GeneratedAudioExportSource,
  openExportSource,
  trimmedFrameCount,
} from "./export-source";
import { exportThroughFolder } from "./staging";
import { waveExportBytes } from "./wave-export";

/** Stored, not deflated: audio hardly shrinks, and deflating takes twelve times as long. */
const ENTRY_OPTIONS = { compress: false, mode: 0o100600 };
/** Small pieces are collected sooner, and their checksums keep the event loop's turns short. */
const PIECE_BYTES = 128 * 1024;

/** A ZIP of the trimmed tracks, and `<baseName>.m3u8`, which plays them in their order. */
export function writePlaylistArchive(
  destination: ExportDestination,
  baseName: string,
  tracks: readonly GeneratedAudioExportSource[],
  library: ExportLibrary,
) {
  return exportThroughFolder(destination, ".tolmira-playlist-", async (folder) => {
    const { default: yazl } = await import("yazl");
    const zip = new yazl.ZipFile();
    const archive = zip.outputStream as Readable;
    // Unheard, an error of the archive or of a track is uncaught, and the output never ends.
    const fail = (error: Error) => archive.destroy(error);
    zip.on("error", fail);

    let reading: Readable | undefined;
    const list = ["#EXTM3U"];
    for (const [index, audio] of tracks.entries()) {
      const title = sanitizedExportBaseName(audio.title, "Track");
      const name = `${paddedOrdinal(index, tracks.length)} - ${title}.wav`;
      const frameCount = trimmedFrameCount(audio);
      const size = WAVE_HEADER_BYTES + frameCount * audio.sourceChannelCount * 2;
      list.push(`#EXTINF:${(frameCount / audio.sourceSampleRateHz).toFixed(3)},${title}`, name);
      zip.addReadStreamLazy(name, { ...ENTRY_OPTIONS, size }, (provide) => {
        if (archive.destroyed) return;
        reading = Readable.from(trackBytes(audio, library), { objectMode: false });
        provide(null, reading.on("error", fail));
      });
    }
    zip.addBuffer(Buffer.from(`${list.join("\n")}\n`), `${baseName}.m3u8`, ENTRY_OPTIONS);
    zip.end();

    const path = join(folder, "playlist.zip");
    const output = createWriteStream(path, { flags: "wx", mode: 0o600 });
    try {
      await pipeline(archive, output);
    } finally {
      // Nothing may still be opening or holding a file when the folder is removed.
      const streams = reading ? [reading.destroy(), output] : [output];
      await Promise.allSettled(streams.map((stream) => finished(stream)));
    }
    return path;
  });
}

/** The lock is needed only to open the file: it never changes, and can be read once deleted. */
async function* trackBytes(audio: GeneratedAudioExportSource, library: ExportLibrary) {
  const path = await library.getJobAudioPath(audio.generationJobId);
  const source = await withGeneratedArtifactLock(path, () => openExportSource(path, audio));
  try {
    for await (const bytes of waveExportBytes(source, audio, "trimmed")) {
      // The archive's streams keep pieces waiting, so each gets memory of its own.
      for (let offset = 0; offset < bytes.length; offset += PIECE_BYTES) {
        yield Buffer.from(bytes.subarray(offset, offset + PIECE_BYTES));
      }
    }
  } finally {
    await source.file.close();
  }
}
