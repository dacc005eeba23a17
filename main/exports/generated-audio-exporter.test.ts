/*
 * Exercises `GeneratedAudioExporter` with real files: single takes, Projects and playlists,
 * through success, refusal, failure and shutdown. `setUp` builds a library with one item and an
 * exporter over it, and `exportTo` answers for the dialog with a fixed path. Failures come from
 * shell bodies given to the audio helper, from source files that are deleted or changed, or from a
 * `syncFile` call that rejects. Most checks compare the export folder's listing and bytes, since a
 * failed export has to leave both as they were.
 */
import { randomUUID } from "node:crypto";
import {
  linkSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { promisify } from "node:util";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import yauzl from "yauzl";
import type { TolmiraProjectDetail } from "../../shared/kinds/project-detail";
import type { Playlist } from "../../shared/playlists";
import { installAudioHelper } from "../frame/testing/audio-helpers";
import { loggedErrors } from "../frame/testing/logged-errors";
import { deferred } from "../frame/waiting";
import { chunk, formatChunk, riff, waveBytes } from "../inference/testing/wave-bytes";
import { syncFile } from "../storage/durable-files";
import { setSetting } from "../storage/settings";
import { removableDrive } from "../storage/testing/removable-drive";
import { runNativeAudioToolboxConversion } from "./converted-export";
import { suggestedGeneratedAudioExportFileName } from "./export-names";
import { GeneratedAudioExporter } from "./generated-audio-exporter";
import { exportLibrary } from "./testing/export-library";

// With `spy: true` the module keeps its real behaviour, so files are synced as usual until a test
// queues another outcome.
vi.mock("../storage/durable-files", { spy: true });

type Dependencies = ConstructorParameters<typeof GeneratedAudioExporter>[0];

async function setUp(dependencies: Dependencies = {}) {
  const world = await exportLibrary();
  const item = world.addItem("Night Drive");
  // The spread order lets a test replace `convert` alone and keep the library's own functions.
  const exporter = new GeneratedAudioExporter({ ...world.library, ...dependencies });
  const request = { ...item.ids, range: "trimmed", format: "wav" };
  const at = (name: string) => join(world.folder, name);
  // The second argument plays the dialog and ignores the suggested name. `change` can replace any
  // request field, including the ids with those of another item.
  const exportTo = (path: string | null, change = {}) =>
    exporter.export({ ...request, ...change }, async () => path);
  return { ...world, item, exporter, request, at, exportTo };
}
type World = Awaited<ReturnType<typeof setUp>>;

/** What the usual item is, trimmed. */
const TRIMMED = riff(formatChunk(), chunk("data", waveBytes(4410).subarray(44 + 400, 44 + 9220)));

/** The next sync fails, as on a drive that has taken the bytes and then loses them. */
function failNextSync() {
  // One call rejects and later ones sync as usual. The reset drops a rejection that was never
  // used, which would otherwise fail a later test.
  const sync = vi.mocked(syncFile).mockRejectedValueOnce(new Error("EIO: fsync"));
  onTestFinished(() => void sync.mockReset());
}

describe("a single take", () => {
  it("is written trimmed under a plain header, and untrimmed byte for byte", async () => {
    const { addItem, at, exportTo, listFolder } = await setUp();
    // More than one buffer of samples, behind a chunk that only the whole copy keeps.
    const samples = waveBytes(700_000).subarray(44);
    const wave = riff(formatChunk(), chunk("LIST", Buffer.from("odd")), chunk("data", samples));
    const { ids } = addItem("Long", { wave, trim: { startFrame: 3, endFrame: 699_990 } });
    // This path already carries its extension, so the old file may be replaced and the capital
    // letters stay. `Cut` has no extension and is given `.wav`.
    writeFileSync(at("Whole.WAV"), "old");

    expect(await exportTo(at("Cut"), ids)).toEqual({ status: "exported", fileName: "Cut.wav" });
    await exportTo(at("Whole.WAV"), { ...ids, range: "untrimmed" });

    // A frame is 4 bytes here, two channels of 16 bits, so frame 3 begins at byte 12 and the
    // exclusive end 699,990 falls at byte 2,799,960.
    const cut = riff(formatChunk(), chunk("data", samples.subarray(12, 699_990 * 4)));
    expect(readFileSync(at("Cut.wav")).equals(cut)).toBe(true);
    expect(readFileSync(at("Whole.WAV")).equals(wave)).toBe(true);
    expect(statSync(at("Whole.WAV")).mode & 0o777).toBe(0o600);
    expect(listFolder()).toEqual(["Cut.wav", "Whole.WAV"]);
  });

  it.each(["aiff", "flac", "aac", "m4r"])("goes through the real helper as %s", async (format) => {
    const { at, exportTo, listFolder } = await setUp();
    installAudioHelper("audio-export");
    await exportTo(at("Take.mp3"), { format });
    // `.mp3` doesn't belong to any of these formats, so it stays as part of the name and the right
    // extension is added after it.
    expect(listFolder()).toEqual([`Take.mp3.${format}`]);
    expect(statSync(at(`Take.mp3.${format}`)).mode & 0o777).toBe(0o600);
  });

  it("has its folder synced, and stays also where a share can't do that", async () => {
    const { at, exportTo, listFolder } = await setUp();
    const log = loggedErrors();
    const noFolders = new Error("EINVAL: fsync");
    // The first sync is for the file and succeeds, the second is for its folder and fails. The
    // export must stand and the error only reach the log.
    vi.mocked(syncFile).mockResolvedValueOnce(undefined).mockRejectedValueOnce(noFolders);
    await exportTo(at("Take.wav"));
    expect([listFolder(), log.join()]).toEqual([["Take.wav"], expect.stringContaining("EINVAL")]);
  });

  it("comes from the preview's finished job while a newer attempt runs", async () => {
    const { item, at, exportTo } = await setUp();
    // The variation by itself now has no completed audio, so the export is refused until a preview
    // names the finished job.
    Object.assign(item.variation, { status: "running", generationJobId: randomUUID() });
    await expect(exportTo(at("a.wav"))).rejects.toThrow("Variation does not have completed audio");

    const completedGenerationJobId = item.audio.generationJobId;
    item.project.previewVariation = { ...item.variation, completedGenerationJobId };
    await exportTo(at("a.wav"));
    expect(readFileSync(at("a.wav"))).toEqual(TRIMMED);
  });

  // Each row spoils one field of a valid request. The version 7 UUID is already refused as an id,
  // while a random version 4 one passes parsing and fails at the lookup. `toString` is inherited
  // by ordinary objects, so it would slip through a format check that accepted inherited keys.
  it.each([
    [{ more: 1 }, "Audio export request is invalid"],
    [{ projectKind: "voice" }, "project kind is invalid"],
    [{ projectId: "01890a5d-ac96-774b-bcce-b302099a8057" }, "project ID is invalid"],
    [{ range: "half" }, "range is invalid"],
    [{ format: "toString" }, "format is invalid"],
    [{ projectId: randomUUID() }, "project not found"],
    [{ variationId: randomUUID() }, "variation not found"],
  ])("refuses %o before any dialog", async (change, message) => {
    const { exporter, request } = await setUp();
    const choose = vi.fn();
    await expect(exporter.export({ ...request, ...change }, choose)).rejects.toThrow(message);
    expect(choose).not.toHaveBeenCalled();
  });

  // The first title has nothing left after cleaning and takes the fallback. The second loses its
  // path separators, colon and direction override. The third is cut between whole emoji: 1 + 44 ×
  // 4 is 177 bytes, and one more emoji would make 181, beyond the limit.
  it.each([
    [" . . ", "Tolmira audio"],
    ["../a/b:c\u202e", "a-b-c"],
    [`a${"🎹".repeat(60)}`, `a${"🎹".repeat(44)}`],
  ])("suggests a harmless name for the title %s", (title, base) => {
    expect(suggestedGeneratedAudioExportFileName(title, "trimmed", "m4r")).toBe(
      `${base}-trimmed.m4r`,
    );
  });
});

describe("a failed export leaves the folder as it was", () => {
  // In these bodies `$2` is the helper's input and `$3` its output. Twelve bytes that begin with
  // `fLaC` are enough to pass the exporter's validation, so the rows that keep this default fail
  // for their own reason.
  const FLAC = 'printf fLaC12345678 >"$3"';
  it.each<{ when: string; helper?: string; arrange?(world: World): unknown; message: string }>([
    { when: "the helper fails half way", helper: `${FLAC}; exit 1`, message: "conversion failed" },
    { when: "the helper writes nothing", helper: "true", message: "ENOENT" },
    { when: "the helper writes too little", helper: 'echo >"$3"', message: "not a regular file" },
    { when: "the helper writes nonsense", helper: 'cp "$2" "$3"', message: "failed validation" },
    { when: "the helper leaves a link", helper: 'ln -s "$2" "$3"', message: "ELOOP" },
    { when: "the source is gone", arrange: ({ item }) => rmSync(item.path), message: "ENOENT" },
    {
      when: "the source is other audio",
      // This is a valid WAV with 4000 frames where the item's record says 4410, so only the
      // comparison with the record can refuse it.
      arrange: ({ item }) => writeFileSync(item.path, waveBytes(4000)),
      message: "does not match persisted metadata",
    },
  ])("when $when", async ({ helper = FLAC, arrange, message }) => {
    const world = await setUp();
    installAudioHelper("audio-export", helper);
    // The chosen path already holds a file that may be replaced, so a failure has to preserve its
    // bytes as well as leave no extra entry beside it.
    writeFileSync(world.at("Take.flac"), "precious");
    arrange?.(world);
    const exported = world.exportTo(world.at("Take.flac"), { format: "flac" });
    await expect(exported).rejects.toThrow(message);
    expect(world.listFolder()).toEqual(["Take.flac"]);
    expect(readFileSync(world.at("Take.flac"), "utf8")).toBe("precious");
  });

  it.each(["wav", "flac"])("when a %s can't be synced before it takes its name", async (format) => {
    const { at, exportTo, listFolder } = await setUp();
    installAudioHelper("audio-export", FLAC);
    const path = at(`Take.${format}`);
    writeFileSync(path, "old");
    // In both formats a sync of the new file comes before it takes the final name, so this failure
    // must find the old file still in place.
    failNextSync();
    await expect(exportTo(path, { format })).rejects.toThrow("fsync");
    expect([listFolder(), readFileSync(path, "utf8")]).toEqual([[`Take.${format}`], "old"]);
  });

  it("never replaces a file that the dialog didn't ask about, also one that appears meanwhile", async () => {
    const { at, exportTo, listFolder } = await setUp();
    installAudioHelper("audio-export", `${FLAC}; printf precious >"\${3%/*}/../Take.flac"`);
    writeFileSync(at("Take.wav"), "precious");
    for (const format of ["wav", "flac"]) {
      // The dialog was answered with `Take`, so it can't have asked about `Take.wav` or
      // `Take.flac`, and neither may be overwritten.
      await expect(exportTo(at("Take"), { format })).rejects.toThrow("already has the chosen name");
      expect(readFileSync(at(`Take.${format}`), "utf8")).toBe("precious");
    }
    expect(listFolder()).toEqual(["Take.flac", "Take.wav"]);
  });

  it("refuses its source, the library, and what is no plain file", async () => {
    const { item, addItem, root, at, exportTo } = await setUp();
    const other = addItem("Other");
    symlinkSync(root, at("shortcut"));
    symlinkSync(other.path, at("link.wav"));
    linkSync(item.path, at("twin.wav"));
    // `twin.wav` is a hard link, so it is the source itself under a path outside the library,
    // which comparing paths wouldn't show. `shortcut` is a symbolic link to the library's root, so
    // a path through it must be resolved before its location is judged. The last row uses a file
    // as its parent folder.
    for (const [path, message] of [
      ["Take.wav", "must be absolute"],
      [item.path, "cannot replace its immutable source"],
      [at("twin.wav"), "cannot replace its immutable source"],
      [other.path.replace(root, at("shortcut")), "inside the library"],
      [at("shortcut/new.wav"), "inside the library"],
      [at("link.wav"), "not a regular file"],
      [at("twin.wav/Take.wav"), "directory is invalid"],
    ] as const) {
      // The second argument of `expect` labels a failure with the path of its row.
      await expect(exportTo(path), path).rejects.toThrow(message);
    }
    expect(readFileSync(other.path)).toEqual(other.wave);
  });
});

it("keeps a finished export although the library's drive has gone meanwhile", async () => {
  const drive = removableDrive();
  const { at, exportTo, listFolder } = await setUp({
    // The drive goes right after the real conversion, while the source's lock is still held, so
    // validating, placing the file and releasing the lock all happen without it.
    async convert(...conversion) {
      await runNativeAudioToolboxConversion(...conversion);
      drive.unplug();
    },
  });
  installAudioHelper("audio-export");
  setSetting("activeLibraryStorageLocation", drive.base);
  await exportTo(at("Take"), { format: "flac" });
  expect(listFolder()).toEqual(["Take.flac"]);
});

it("waits for a running export at shutdown, but not for an open dialog", async () => {
  // `converting` reports that the conversion has begun and `asked` that the dialog is open.
  // `mayFinish` holds the conversion back until the shutdown is under way.
  const [converting, mayFinish, asked] = [deferred(), deferred(), deferred()];
  const { exporter, request, at, exportTo, listFolder } = await setUp({
    async convert(_source, output) {
      converting.resolve();
      await mayFinish.promise;
      writeFileSync(output, "fLaC12345678");
    },
  });
  const running = exportTo(at("Take.flac"), { format: "flac" });
  // This dialog never answers, as its promise only resolves `asked`, so the export can end only by
  // being cancelled.
  const waiting = exporter.export(request, () => new Promise(() => asked.resolve()));
  await Promise.all([converting.promise, asked.promise]);

  // Not awaited yet, because it can't settle before `mayFinish` does. The cancelled dialog and the
  // refused new export are checked while the conversion is still held.
  const shutdown = exporter.shutdown();
  expect(await waiting).toEqual({ status: "cancelled" });
  await expect(exportTo(at("Late.wav"))).rejects.toThrow("Audio exports are shutting down");
  mayFinish.resolve();
  await shutdown;
  // Looked at before `running` is awaited, so the file is there because the shutdown waited for
  // it.
  expect(listFolder()).toEqual(["Take.flac"]);
  await running;
});

describe("a Project", () => {
  async function setUpProject() {
    const world = await exportLibrary();
    const add = (title: string) => world.addItem(title);
    const [song, unofficial, twin, tone] = [add("A/B"), add("Draft"), add("A/B"), add("Bell")];
    // A member without an official variation is skipped and not an error. Of four members three
    // remain, which gives 3 × 2 = 6 files and 1 skipped item.
    unofficial.project.officialVariationId = null;
    const listed = (...items: (typeof song)[]) => items.map(({ ids }) => ({ id: ids.projectId }));
    const members = { songs: listed(song, unofficial, twin), tones: listed(tone) };
    const detail = { name: "../Film", samples: [], soundFx: [], ...members };
    const exporter = new GeneratedAudioExporter({
      ...world.library,
      getTolmiraProject: async () => detail as unknown as TolmiraProjectDetail,
    });
    const exportInto = (folder: string) =>
      exporter.exportTolmiraProject({ projectId: randomUUID() }, async () => folder);
    return { ...world, tone, exportInto };
  }

  it("becomes a new folder each time, with both ranges of every official take", async () => {
    const { folder, exportInto, listFolder } = await setUpProject();
    const name = "Film - Tolmira Export";
    const counts = { itemCount: 3, fileCount: 6, skippedItemCount: 1 };
    expect(await exportInto(folder)).toEqual({
      status: "exported",
      directoryName: name,
      ...counts,
    });
    const both = (base: string) => [`${base}-trimmed.wav`, `${base}-untrimmed.wav`];
    // Skipped members use up no number: both songs titled `A/B` become 01 and 02 although `Draft`
    // is listed between them. The numbers also keep their equal names apart.
    const songs = ["/Songs", ...both("/Songs/01-A-B"), ...both("/Songs/02-A-B")];
    const paths = ["", ...songs, "/Tones", ...both("/Tones/01-Bell")];
    expect(listFolder()).toEqual(paths.map((path) => name + path));
    expect(readFileSync(join(folder, name, "Tones/01-Bell-trimmed.wav"))).toEqual(TRIMMED);

    // The first export holds the plain name and this folder holds number 2, so the next free one
    // is 3.
    mkdirSync(join(folder, `${name} 2`));
    expect(await exportInto(folder)).toMatchObject({ directoryName: `${name} 3` });
  });

  it("gets its name only once its files are synced", async () => {
    const { folder, exportInto, listFolder } = await setUpProject();
    // The first sync follows the first WAV, so the staging folder already has content that must be
    // removed.
    failNextSync();
    await expect(exportInto(folder)).rejects.toThrow("fsync");
    expect(listFolder()).toEqual([]);
  });

  it("leaves nothing when its last member is gone, and stays out of the library", async () => {
    const { folder, root, tone, exportInto, listFolder } = await setUpProject();
    await expect(exportInto(root)).rejects.toThrow("inside the library");
    // Tones come after songs in the folder order, so the missing file belongs to the last member
    // to be written.
    rmSync(tone.path);
    await expect(exportInto(folder)).rejects.toThrow("ENOENT");
    expect(listFolder()).toEqual([]);
  });
});

describe("a playlist", () => {
  async function setUpPlaylist() {
    const world = await exportLibrary();
    const items = ["Ночь: 🌙", "..."].map((title) => world.addItem(title));
    const playlist = { name: "Road/Trip", tracks: items.map(({ audio }) => ({ audio })) };
    const exporter = new GeneratedAudioExporter({
      ...world.library,
      getPlaylist: async () => playlist as Playlist,
    });
    // The dialog accepts the suggested name, so the resulting file name also shows what was
    // suggested.
    const run = () =>
      exporter.exportPlaylist(randomUUID(), async (name) => join(world.folder, name));
    return { ...world, items, playlist, run };
  }

  it("becomes an archive of its trimmed tracks and a list in their order", async () => {
    const { folder, run, listFolder } = await setUpPlaylist();
    expect(await run()).toEqual({ status: "exported", fileName: "Road-Trip.zip" });
    expect(listFolder()).toEqual(["Road-Trip.zip"]);
    // A trimmed take has (9220 - 400) / 4 = 2205 frames, listed as 0.050 seconds. The title of
    // dots cleans to nothing and becomes `Track`, both in the file name and in the list.
    expect(await unzipped(join(folder, "Road-Trip.zip"))).toEqual({
      "01 - Ночь- 🌙.wav": TRIMMED,
      "02 - Track.wav": TRIMMED,
      "Road-Trip.m3u8": Buffer.from(
        "#EXTM3U\n#EXTINF:0.050,Ночь- 🌙\n01 - Ночь- 🌙.wav\n#EXTINF:0.050,Track\n02 - Track.wav\n",
      ),
    });
  });

  it("fails as a whole for one track that is gone or unavailable", async () => {
    const { items, playlist, run, listFolder } = await setUpPlaylist();
    rmSync(`${items[1]?.path}`);
    await expect(run()).rejects.toThrow("ENOENT");
    // The track now has no audio record at all, which is refused before the dialog, unlike the
    // deleted file above, which fails during writing.
    Object.assign(playlist.tracks[1] ?? {}, { audio: null });
    await expect(run()).rejects.toThrow("must contain available audio for every track");
    expect(listFolder()).toEqual([]);
  });
});

async function unzipped(path: string) {
  const zip = await promisify<Buffer, yauzl.ZipFile>(yauzl.fromBuffer)(readFileSync(path));
  const entries: yauzl.Entry[] = [];
  // Entries arrive by themselves since `lazyEntries` isn't set. They are gathered first and opened
  // afterwards, which works because the archive is held in memory.
  await new Promise((done) => zip.on("entry", (entry) => entries.push(entry)).on("end", done));
  const files: Record<string, Buffer> = {};
  for (const entry of entries) {
    const stream = await new Promise<NodeJS.ReadableStream>((resolve, reject) =>
      zip.openReadStream(entry, (error, opened) => (error ? reject(error) : resolve(opened))),
    );
    files[entry.fileName] = await buffer(stream);
  }
  return files;
}
