import { type SongTempoId, SURPRISE } from "../../../../shared/kinds/song-recipes";

export interface CatalogChoice {
  id: string;
  /** What the user picks, and what the audio model reads. */
  label: string;
}

interface SubgenreSeed extends CatalogChoice {
  /** The instruments without which it isn't this music. A full ensemble begins with them. */
  required: string[];
  supporting: string[];
  accents: string[];
  productions: string[];
  recordingMedia: string[];
  effects: string[];
  /** The only styles that it may be combined with. */
  styleIds: string[];
  /** What a surprise is drawn from. The user may choose any mood. */
  moodIds: string[];
}

export interface GenreSeed extends CatalogChoice {
  tempoBpm: Record<SongTempoId, number>;
  subgenres: SubgenreSeed[];
}

export type SongSubgenre = SubgenreSeed & Pick<GenreSeed, "tempoBpm">;

export interface SongGenre extends GenreSeed {
  /** Every style of one of its subgenres. */
  styleIds: string[];
  subgenres: SongSubgenre[];
}

export function buildGenre(seed: GenreSeed): SongGenre {
  return {
    ...seed,
    styleIds: [...new Set(seed.subgenres.flatMap(({ styleIds }) => styleIds))],
    subgenres: seed.subgenres.map((subgenre) => ({ ...subgenre, tempoBpm: { ...seed.tempoBpm } })),
  };
}

export function subgenreInstrumentPool({ required, supporting, accents }: SongSubgenre) {
  return [...required, ...supporting, ...accents];
}

/** The genre's subgenres that a choice of subgenre and style leaves. */
export function fittingSubgenres(
  genre: SongGenre,
  { subgenreId, styleId }: { subgenreId: string; styleId: string },
) {
  return genre.subgenres.filter(
    ({ id, styleIds }) =>
      (subgenreId === SURPRISE || id === subgenreId) &&
      (styleId === SURPRISE || styleIds.includes(styleId)),
  );
}
