import { randomUUID } from "node:crypto";
import { lstatSync, mkdirSync } from "node:fs";
import { open, rename, unlink } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { desc, eq } from "drizzle-orm";
import { isRfcUuid } from "../../../../shared/guards";
import {
  SONG_AUDIO_INPUT_MAX_FRAMES,
  SONG_AUDIO_INPUT_SAMPLE_RATE_HZ,
  type SongAudioInputView,
} from "../../../../shared/kinds/song-audio-inputs";
import { collapseWhitespace, isReadableName, visibleText } from "../../../../shared/text";
import { type Database, getDb } from "../../../db/database";
import { songAudioInputs } from "../../../db/schema";
import { reportDiagnosticError } from "../../../frame/diagnostics";
import { hasErrorCode } from "../../../frame/error-codes";
import { isDiskFull, unlessUnreachable } from "../../../frame/storage-errors";
import {
  MalformedWaveError,
  readPcm16WaveLayoutFromFileDescriptor,
} from "../../../inference/artifacts/wave-files";
import { ensureLibraryIsWritable } from "../../../inference/library-gate";
import { withLibraryWrite } from "../../../library/relocation-guard";
import { syncFolder } from "../../../storage/durable-files";
import {
  audioInputNotFound,
  invalidAudioInput,
  noRoomForAudioInput,
  wrongAudioInputSize,
} from "./input-errors";
import { songAudioInputPath, songAudioInputsDirectory } from "./input-paths";

export const SONG_AUDIO_INPUT_MAX_UPLOAD_BYTES = 72 * 1024 * 1024;

/** Keeps a WAV byte for byte. The row comes last, so it never names a file that a power cut took. */
export function storeSongAudioInput(chunks: Uint8Array[], name: string) {
  return withLibraryWrite("importing audio", async () => {
    const displayName = parseDisplayName(name);
    const byteLength = chunks.reduce((sum, chunk) => sum + chunk.byteLength, 0);
    if (byteLength < 1 || byteLength > SONG_AUDIO_INPUT_MAX_UPLOAD_BYTES)
      throw wrongAudioInputSize();
    const folder = songAudioInputsDirectory();
    await ensureLibraryIsWritable();

    const id = randomUUID();
    const partialPath = join(folder, `${id}.partial`);
    const path = songAudioInputPath(id);
    try {
      // The asynchronous twin reports a full disk as a missing folder.
      mkdirSync(folder, { recursive: true });
      const layout = await writeCheckedWave(partialPath, chunks, byteLength);
      await rename(partialPath, path);
      await syncFoldersUpward(folder);
      const [row] = await getDb()
        .insert(songAudioInputs)
        .values({ id, displayName, ...layout, byteLength })
        .returning();
      if (!row) throw new Error("Storing a song audio input returned no row");
      return toView(row);
    } catch (error) {
      await Promise.all([partialPath, path].map(removeQuietly));
      throw isDiskFull(error) ? noRoomForAudioInput() : error;
    }
  });
}

export async function loadSongAudioInput(id: string, db: Database = getDb()) {
  if (!isRfcUuid(id)) return null;
  const [row] = await db.select().from(songAudioInputs).where(eq(songAudioInputs.id, id));
  return row ? toView(row) : null;
}

/** An input that a song can be made from: both its row and its file are there. */
export async function requireSongAudioInput(id: string) {
  const input = await loadSongAudioInput(id);
  if (!input) throw audioInputNotFound();
  const path = songAudioInputPath(input.id);
  if (!unlessUnreachable(() => lstatSync(path))?.isFile()) {
    throw audioInputNotFound("Song audio input file is no longer available.");
  }
  return input;
}

/** The newest first. */
export async function listSongAudioInputs(offset: number, limit: number) {
  const rows = await getDb()
    .select()
    .from(songAudioInputs)
    .orderBy(desc(songAudioInputs.createdAt), desc(songAudioInputs.id))
    .offset(offset)
    .limit(limit);
  return rows.map(toView);
}

export function parseDisplayName(name: string) {
  const displayName = collapseWhitespace(visibleText(basename(name)));
  if (!isReadableName(displayName, 255)) {
    throw invalidAudioInput("Song audio input name must be between 1 and 255 characters");
  }
  return displayName;
}

async function writeCheckedWave(path: string, chunks: Uint8Array[], byteLength: number) {
  const file = await open(path, "wx+", 0o600);
  try {
    const { bytesWritten } = await file.writev(chunks, 0);
    // A disk that fills up takes what it can, and fails only the next write.
    if (bytesWritten < byteLength) throw noRoomForAudioInput();
    const layout = storableLayout(file.fd);
    await file.datasync();
    return layout;
  } catch (error) {
    // This is also how a file is refused that declares more audio than it holds.
    if (!(error instanceof MalformedWaveError)) throw error;
    throw invalidAudioInput("Song audio input must be a 44.1 kHz 16-bit PCM WAV file.");
  } finally {
    await file.close();
  }
}

function storableLayout(fd: number) {
  const { sampleRateHz, channelCount, frameCount } = readPcm16WaveLayoutFromFileDescriptor(fd);
  if (sampleRateHz !== SONG_AUDIO_INPUT_SAMPLE_RATE_HZ)
    throw invalidAudioInput("Song audio input must be 44.1 kHz audio.");
  if (channelCount > 2) throw invalidAudioInput("Song audio input must be mono or stereo audio.");
  if (frameCount < sampleRateHz || frameCount > SONG_AUDIO_INPUT_MAX_FRAMES) {
    throw invalidAudioInput("Song audio input must be between 1 and 380 seconds long.");
  }
  return { sampleRateHz, channelCount, frameCount };
}

/** Any of them may have been made just now: the folder, its parent, the library and two above. */
async function syncFoldersUpward(folder: string) {
  for (let level = 0, path = folder; level < 5; level++, path = dirname(path))
    await syncFolder(path);
}

async function removeQuietly(path: string) {
  try {
    await unlink(path);
    await syncFolder(dirname(path));
  } catch (error) {
    if (!hasErrorCode(error, "ENOENT"))
      reportDiagnosticError("Removing a song audio input file", error);
  }
}

function toView(row: typeof songAudioInputs.$inferSelect): SongAudioInputView {
  const durationSeconds = row.frameCount / SONG_AUDIO_INPUT_SAMPLE_RATE_HZ;
  return { ...row, durationSeconds, createdAt: row.createdAt.toISOString() };
}
