/*
 * Takes the three kinds of audio export from an unchecked request to a finished file or folder.
 * The public methods go through `#track`, which refuses work once closing has begun and remembers
 * what is running. The perform methods share one order: parse the request, settle from the library
 * what will be exported, ask for a destination, then write. A bad request or a missing take
 * therefore fails before a dialog opens, and a `null` answer ends as cancelled with nothing
 * written.
 */
import { setMaxListeners } from "node:events";
import type {
  FileExportResult,
  FolderExportResult,
  GeneratedAudioExportRequest,
} from "../../shared/exports";
import { getPlaylist } from "../collections/playlists/playlists";
import { getTolmiraProject } from "../collections/projects/project-detail";
import { withGeneratedArtifactLock } from "../inference/artifacts/generated-artifact-lock";
import {
  type ConvertAudio,
  runNativeAudioToolboxConversion,
  writeGeneratedAudioConvertedExportLocked,
} from "./converted-export";
import {
  CANCELLED,
  type ChooseDestination,
  destinationWithExtension,
  dismissedOnAbort,
  exportedTo,
} from "./destination";
import { sanitizedExportBaseName, suggestedGeneratedAudioExportFileName } from "./export-names";
import {
  parseGeneratedAudioExportRequest,
  parseTolmiraProjectAudioExportRequest,
} from "./export-requests";
import {
  assertVariationAudio,
  EXPORT_LIBRARY,
  type ExportLibrary,
  readProject,
} from "./export-source";
import { writePlaylistArchive } from "./playlist-archive";
import { prepareTolmiraProjectAudioExport, writeTolmiraProjectAudioExport } from "./project-folder";
import { writeGeneratedAudioWaveExportLocked } from "./wave-export";
import { AUDIO_WORDING } from "./wording";

/**
 * What `choose` is told about a take. The name is only a suggestion: the answer may be another
 * path, or `null` to cancel.
 */
export interface GeneratedAudioExportDestinationRequest
  extends Pick<GeneratedAudioExportRequest, "projectKind" | "range" | "format"> {
  suggestedFileName: string;
}

export interface TolmiraProjectAudioExportDestinationRequest {
  suggestedDirectoryName: string;
}

interface GeneratedAudioExporterDependencies extends ExportLibrary {
  getTolmiraProject: typeof getTolmiraProject;
  getPlaylist: typeof getPlaylist;
  convert: ConvertAudio;
}

/** Exports takes, Projects and playlists, any number at a time. */
export class GeneratedAudioExporter {
  readonly #dependencies: GeneratedAudioExporterDependencies;
  readonly #active = new Set<Promise<unknown>>();
  readonly #closing = new AbortController();

  constructor(dependencies: Partial<GeneratedAudioExporterDependencies> = {}) {
    // Later spreads win, so a function passed in replaces its default, and the others stay.
    this.#dependencies = {
      ...EXPORT_LIBRARY,
      getTolmiraProject,
      getPlaylist,
      convert: runNativeAudioToolboxConversion,
      ...dependencies,
    };
    // Many dialogs may be listening to this one signal at a time. Zero lifts the count above which
    // Node warns of a possible listener leak.
    setMaxListeners(0, this.#closing.signal);
  }

  export(value: unknown, choose: ChooseDestination<GeneratedAudioExportDestinationRequest>) {
    return this.#track(choose, (ask) => this.#performExport(value, ask));
  }

  exportTolmiraProject(
    value: unknown,
    choose: ChooseDestination<TolmiraProjectAudioExportDestinationRequest>,
  ) {
    return this.#track(choose, (ask) => this.#performTolmiraProjectExport(value, ask));
  }

  /** `choose` gets the suggested file name. */
  exportPlaylist(value: unknown, choose: ChooseDestination<string>) {
    return this.#track(choose, (ask) => this.#performPlaylistExport(value, ask));
  }

  /** An export that is being written runs to its end; one that waits for its dialog is cancelled. */
  beginShutdown() {
    this.#closing.abort();
  }

  async shutdown() {
    this.beginShutdown();
    // The abort has come first, so `#track` lets nothing new in and the set holds what is still
    // running.
    await Promise.all(this.#active);
  }

  async #track<Request, Result>(
    choose: ChooseDestination<Request>,
    perform: (choose: ChooseDestination<Request>) => Promise<Result>,
  ) {
    const { signal } = this.#closing;
    if (signal.aborted) throw new Error("Audio exports are shutting down");
    // Nothing is awaited between the check above and the `add` below, so an export is either
    // refused or already in the set when `shutdown` reads it.
    const operation = perform(dismissedOnAbort(choose, signal));
    this.#active.add(operation);
    try {
      // Without this `await`, `finally` would remove the operation while it was still running, and
      // a shutdown would not wait for it.
      return await operation;
    } finally {
      this.#active.delete(operation);
    }
  }

  async #performExport(
    value: unknown,
    choose: ChooseDestination<GeneratedAudioExportDestinationRequest>,
  ): Promise<FileExportResult> {
    const { projectKind, projectId, variationId, range, format } =
      parseGeneratedAudioExportRequest(value);
    const { getJobAudioPath, convert } = this.#dependencies;
    const project = await readProject(this.#dependencies, projectKind, projectId);
    if (!project) throw new Error(AUDIO_WORDING.noProject);
    const audio = assertVariationAudio(project, variationId);
    const source = await getJobAudioPath(audio.generationJobId);

    const suggestedFileName = suggestedGeneratedAudioExportFileName(audio.title, range, format);
    const chosenPath = await choose({ projectKind, range, format, suggestedFileName });
    if (chosenPath === null) return CANCELLED;

    const target = destinationWithExtension(chosenPath, format);
    // The lock is taken only after the dialog, so an open dialog doesn't keep others from the
    // source. The file is also first opened here, so a source that vanished meanwhile fails now.
    await withGeneratedArtifactLock(source, () =>
      format === "wav"
        ? writeGeneratedAudioWaveExportLocked(source, target, audio, range)
        : writeGeneratedAudioConvertedExportLocked(source, target, audio, range, format, convert),
    );
    return exportedTo(target);
  }

  async #performTolmiraProjectExport(
    value: unknown,
    choose: ChooseDestination<TolmiraProjectAudioExportDestinationRequest>,
  ): Promise<FolderExportResult> {
    const { projectId } = parseTolmiraProjectAudioExportRequest(value);
    const project = await this.#dependencies.getTolmiraProject(projectId);
    // Members are resolved before asking, so a Project without any official take throws here and
    // shows no dialog.
    const prepared = await prepareTolmiraProjectAudioExport(project, this.#dependencies);
    const root = await choose({ suggestedDirectoryName: prepared.suggestedDirectoryName });
    return root === null ? CANCELLED : writeTolmiraProjectAudioExport(root, prepared);
  }

  async #performPlaylistExport(
    value: unknown,
    choose: ChooseDestination<string>,
  ): Promise<FileExportResult> {
    // The playlist id is wrapped as a `projectId` to pass through the same parser, and so must
    // meet the same rules.
    const { projectId: playlistId } = parseTolmiraProjectAudioExportRequest({ projectId: value });
    const playlist = await this.#dependencies.getPlaylist(playlistId);
    // A track without audio adds nothing to the flattened list, so a shorter list means that one
    // is unavailable: with 2 tracks and 1 missing, 1 < 2 throws instead of archiving a part. An
    // empty playlist needs its own check, as 0 < 0 is false.
    const tracks = playlist.tracks.flatMap(({ audio }) => audio ?? []);
    if (tracks.length === 0 || tracks.length < playlist.tracks.length) {
      throw new Error("Playlist must contain available audio for every track");
    }

    // This name is also given to the list inside the archive, so choosing another ZIP name in the
    // dialog doesn't change the `.m3u8`.
    const baseName = sanitizedExportBaseName(playlist.name, "Playlist");
    const chosenPath = await choose(`${baseName}.zip`);
    if (chosenPath === null) return CANCELLED;

    const destination = destinationWithExtension(chosenPath, "zip");
    await writePlaylistArchive(destination, baseName, tracks, this.#dependencies);
    return exportedTo(destination);
  }
}
