import { MUSICAL_KEY_OPTIONS } from "../../../../shared/kinds/model-parameters";
import { SURPRISE } from "../../../../shared/kinds/song-recipes";
import type { SongOptionsView } from "../../../../shared/kinds/song-views";
import {
  SONG_CATALOG_VERSION,
  SONG_GENRES,
  SONG_LENGTHS,
  SONG_MOODS,
  SONG_STYLES,
} from "./song-catalog";

/** What the pages may choose from. Pools and productions reach them only inside recipes. */
export function songOptions(): SongOptionsView {
  return {
    catalogVersion: SONG_CATALOG_VERSION,
    genres: SONG_GENRES.map((genre) => ({
      id: genre.id,
      label: genre.label,
      subgenres: genre.subgenres.map(({ id, label, styleIds }) => ({ id, label, styleIds })),
      styleIds: genre.styleIds,
      tempoBpm: genre.tempoBpm,
    })),
    styles: SONG_STYLES,
    moods: SONG_MOODS,
    tempos: [
      { id: SURPRISE, label: "Surprise Me" },
      { id: "slow", label: "Slow" },
      { id: "medium", label: "Medium" },
      { id: "fast", label: "Fast" },
      { id: "very-fast", label: "Very Fast" },
    ],
    musicalKeys: MUSICAL_KEY_OPTIONS,
    lengths: SONG_LENGTHS,
  };
}
