import type { GeneratedAudioProjectKind } from "./generated-audio";

export const MAX_PLAYLIST_TRACKS = 500;
/** In UTF-16 units, for names and searches alike. */
export const MAX_PLAYLIST_TEXT_LENGTH = 160;
/** A search answers every take of this many items. */
export const MAX_PLAYLIST_SEARCH_ITEMS = 100;

export interface PlaylistSummary {
  id: string;
  name: string;
  /** Grows with every rename and every new track list. A new list must name the one it replaces. */
  revision: number;
  /** Available or not. */
  trackCount: number;
}

export interface Playlist extends PlaylistSummary {
  tracks: PlaylistTrack[];
}

export interface PlaylistTrack {
  /** Of the generation job that made the audio. */
  id: string;
  /** Null once that job is no longer completed audio. */
  audio: PlaylistAudio | null;
}

/** A finished take, with all that the player and the exports need of it. */
export interface PlaylistAudio {
  generationJobId: string;
  projectKind: GeneratedAudioProjectKind;
  /** The item's id. */
  projectId: string;
  variationId: string;
  title: string;
  ordinal: number;
  isOfficial: boolean;
  sourceSampleRateHz: number;
  sourceChannelCount: number;
  sourceFrameCount: number;
  trim: { startFrame: number; endFrame: number };
}
