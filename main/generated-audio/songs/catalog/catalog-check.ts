import { MAX_TEMPO_BPM, MIN_TEMPO_BPM } from "../../../../shared/kinds/generated-audio-recipes";
import {
  type CatalogChoice,
  type SongGenre,
  type SongSubgenre,
  subgenreInstrumentPool,
} from "./catalog-records";

interface SongCatalog {
  genres: SongGenre[];
  styles: CatalogChoice[];
  moods: CatalogChoice[];
}

/** A catalogue that passes leaves no draw without a candidate, and no choice without a song. */
export function validateSongCatalog(catalog: SongCatalog) {
  const { genres, styles, moods } = catalog;
  const subgenres = genres.flatMap((genre) => genre.subgenres);
  const problems = [
    ...duplicateChoices("style", styles),
    ...duplicateChoices("mood", moods),
    ...duplicateChoices("genre", genres),
    ...genres.flatMap((genre) => [
      ...tempoProblems(genre),
      ...genre.subgenres.flatMap((subgenre) => subgenreProblems(subgenre, catalog)),
    ]),
    ...duplicateChoices("subgenre", subgenres),
    ...unreachable(
      "style",
      styles,
      subgenres.flatMap(({ styleIds }) => styleIds),
    ),
    ...unreachable(
      "mood",
      moods,
      subgenres.flatMap(({ moodIds }) => moodIds),
    ),
  ];
  if (problems.length > 0) throw new Error(`Invalid Song catalog: ${problems.join("; ")}`);
}

function subgenreProblems(subgenre: SongSubgenre, { styles, moods }: SongCatalog) {
  const { id, styleIds, moodIds, productions, recordingMedia, effects } = subgenre;
  const pool = subgenreInstrumentPool(subgenre);
  const mustDefine = (what: string, lists: string[][]) =>
    problemIf(
      lists.some((list) => list.length === 0),
      `${id} must define ${what}`,
    );
  const unknown = (noun: string, ids: string[], known: CatalogChoice[]) =>
    ids
      .filter((listed) => !known.some((choice) => choice.id === listed))
      .map((listed) => `${id} references unknown ${noun} ${listed}`);

  return [
    ...tempoProblems(subgenre),
    ...duplicates(`${id} style IDs`, styleIds),
    ...duplicates(`${id} mood IDs`, moodIds),
    ...mustDefine("Style compatibility and automatic Mood candidates", [styleIds, moodIds]),
    ...unknown("style", styleIds, styles),
    ...unknown("mood", moodIds, moods),
    ...duplicates(`${id} instrument pool`, pool),
    ...mustDefine("required, supporting, and accent instruments", [
      subgenre.required,
      subgenre.supporting,
      subgenre.accents,
    ]),
    ...problemIf(
      pool.length < 6 || pool.length > 10,
      `${id} instrument pool must contain 6 to 10 items`,
    ),
    ...duplicates(`${id} productions`, productions),
    ...duplicates(`${id} recording media`, recordingMedia),
    ...duplicates(`${id} effects`, effects),
    ...mustDefine("production, recording media, and effects", [
      productions,
      recordingMedia,
      effects,
    ]),
  ];
}

function tempoProblems({ id, tempoBpm }: SongGenre | SongSubgenre) {
  return problemIf(
    Object.values(tempoBpm).some((bpm) => bpm < MIN_TEMPO_BPM || bpm > MAX_TEMPO_BPM),
    `${id} BPM anchors must be between ${MIN_TEMPO_BPM} and ${MAX_TEMPO_BPM}`,
  );
}

function unreachable(noun: string, choices: CatalogChoice[], listedIds: string[]) {
  return choices.flatMap(({ id }) =>
    problemIf(!listedIds.includes(id), `${noun} ${id} is unreachable`),
  );
}

function duplicateChoices(noun: string, choices: CatalogChoice[]) {
  return [
    ...duplicates(
      `${noun} IDs`,
      choices.map(({ id }) => id),
    ),
    ...duplicates(
      `${noun} labels`,
      choices.map(({ label }) => label),
    ),
  ];
}

function duplicates(listName: string, list: string[]) {
  return problemIf(new Set(list).size < list.length, `${listName} contains duplicates`);
}

function problemIf(isWrong: boolean, problem: string) {
  return isWrong ? [problem] : [];
}
