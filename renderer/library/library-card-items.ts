/*
 * Turns project summaries into the flat items that library cards draw, play and filter. A
 * project's preview variation supplies the variation id, the playback data and the subtitle; when
 * the list also carries whole variations, the matching one supplies the length and the tempo. The
 * helpers share no state. Missing playback data comes back as null and a missing subtitle as an
 * empty string, which the main function turns into an error line or the kind's label.
 */
import type { GeneratedAudioExportRequest } from "../../shared/exports";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import {
  defaultSampleFormat,
  type PlaybackIntent,
} from "../../shared/kinds/generated-audio-recipes";
import type { GeneratedAudioVariationView } from "../../shared/kinds/generated-audio-views";
import { playbackIntentLabel } from "../../shared/kinds/playback-intents";
import { soundFxStyleOptionLabel } from "../../shared/kinds/sound-fx-models";
import { isToneGenerationType, toneTypeDefinition } from "../../shared/kinds/tone-types";
import { getGeneratedAudioOwner } from "../api/generated-audio-owner";
import type { ProjectSummary, VariationView } from "../api/generated-audio-views";
import type { PlayableVariation } from "../playback/engine/preview-track";

/** A project as a list shows it. Its preview variation is the official one, else the latest. */
export interface LibraryCardItem {
  id: string;
  projectKind: GeneratedAudioProjectKind;
  projectId: string;
  variationId: string;
  title: string;
  prompt: string | null;
  bpm: number | null;
  /** The length, the number of variations, or the status of a project without an official one. */
  meta: string;
  /** Null unless `meta` says it. */
  variationCount: number | null;
  /**
   * True when the preview is the official variation and its playback data is complete. A filled
   * `playback` alone isn't enough.
   */
  playable: boolean;
  playback: PlayableVariation | null;
  /** Shown in place of the player. */
  playbackError: string | null;
  defaultExportFormat: GeneratedAudioExportRequest["format"];
  // For the search and the filters.
  subtitle: string;
  tag: string;
  mine: true;
  generationType: string | null;
  playbackIntent: PlaybackIntent | null;
}

/** Some lists carry the whole variations too. */
export type ListedProject = ProjectSummary & { variations?: VariationView[] };

export const MY_CREATIONS = "My creations";

/**
 * Keeps the order of the projects, but can return fewer items than it was given.
 */
export function libraryCardItemsFromProjects(projects: readonly ListedProject[]) {
  return projects.map(libraryCardItemFromProject).filter((item) => item !== null);
}

export function libraryCardItemFromProject(project: ListedProject): LibraryCardItem | null {
  const { id, projectKind, previewVariation: preview, officialVariationId } = project;
  // The editor link and the card's actions need a variation id, so there is no card without one.
  if (!preview) return null;
  const { label, noun } = getGeneratedAudioOwner(projectKind);
  // Undefined when the list carries no variations or none is the preview; the card then takes the
  // summary's progress text and tempo.
  const full = project.variations?.find((variation) => variation.id === preview.id);
  const playback = libraryCardPlayback(project);
  // When another variation is the official one, the preview must not play in its place.
  const playable = officialVariationId === preview.id && playback !== null;
  // The preview's fields differ by kind, hence the test with `in` before reading one.
  const generationType = "generationType" in preview ? preview.generationType : null;
  // Without a whole variation, an official project with 3 variations gets the meta "3 variations"
  // and the count 3; with one, meta is the length and the count is null. The wav default holds for
  // anything but a known tone type, which brings its own format.
  return {
    id,
    projectKind,
    projectId: id,
    variationId: preview.id,
    title: project.title,
    prompt: project.initialPrompt,
    bpm: full?.tempoBpm ?? project.tempoBpm,
    meta: full ? lengthOf(full) : progressOf(project),
    variationCount: !full && officialVariationId ? project.variationCount : null,
    playable,
    playback,
    playbackError:
      officialVariationId && !playable
        ? `The official ${noun} has incomplete waveform metadata.`
        : null,
    defaultExportFormat: isToneGenerationType(generationType)
      ? toneTypeDefinition(generationType).defaultExportFormat
      : "wav",
    subtitle: libraryCardSubtitle(project) || label,
    tag: MY_CREATIONS,
    mine: true,
    generationType,
    playbackIntent: "playbackIntent" in preview ? preview.playbackIntent : null,
  };
}

/**
 * Builds the player's input, or gives null as soon as a part is missing. The caller reports that
 * as incomplete metadata if the project has an official variation.
 */
function libraryCardPlayback({ id, projectKind, previewVariation: preview }: ProjectSummary) {
  if (!preview) return null;
  const { completedGenerationJobId, sourceSampleRateHz, sourceChannelCount } = preview;
  const { sourceFrameCount, trim } = preview;
  if (!completedGenerationJobId || !trim) return null;
  // Compared with null rather than by truth, so a zero passes here, unlike in lengthOf.
  if (sourceSampleRateHz === null || sourceChannelCount === null || sourceFrameCount === null) {
    return null;
  }
  return {
    projectKind,
    projectId: id,
    variationId: preview.id,
    generationJobId: completedGenerationJobId,
    sourceSampleRateHz,
    sourceChannelCount,
    sourceFrameCount,
    trim,
  };
}

/**
 * An empty result makes the caller use the kind's label: a song with neither mood nor subgenre
 * becomes "Song".
 */
function libraryCardSubtitle({ projectKind, previewVariation: preview }: ProjectSummary) {
  if (!preview) return "";
  switch (projectKind) {
    case "song":
      // Dropping the empty parts first avoids a stray space: the mood "Calm" without a subgenre
      // gives "Calm".
      return [preview.mood, preview.subgenre].filter(Boolean).join(" ");
    case "sample":
      return `${defaultSampleFormat(preview.generationType)} ${playbackIntentLabel(preview.playbackIntent)}`;
    case "sound-fx":
      return `${soundFxStyleOptionLabel(preview.style)} ${playbackIntentLabel(preview.playbackIntent)}`;
    case "tone":
      return toneTypeDefinition(preview.generationType).label;
  }
}

/**
 * 7600 frames at 1000 Hz give 7.6 and so "8s". A missing or zero frame count or rate falls back to
 * `seconds`, which also keeps the division from a zero rate.
 */
function lengthOf({ sourceFrameCount, sourceSampleRateHz, seconds }: GeneratedAudioVariationView) {
  const length =
    sourceFrameCount && sourceSampleRateHz ? sourceFrameCount / sourceSampleRateHz : seconds;
  return length === null ? "Length guided by prompt" : `${Math.round(length)}s`;
}

/**
 * Without an official variation the status goes first, however many variations there are.
 */
function progressOf({ officialVariationId, variationCount, status }: ProjectSummary) {
  if (!officialVariationId) return status;
  return variationCount === 1 ? "1 variation" : `${variationCount} variations`;
}
