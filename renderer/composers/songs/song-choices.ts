/*
 * Translates the simple form's labels into catalogue ids and back, and works out which subgenres
 * and styles fit the genre. The form holds labels, so lookups go by label on the way out and by id
 * on the way in. Both translations give a complete result or null, never one with gaps.
 */
import { type SongChoices, SURPRISE } from "../../../shared/kinds/song-recipes";
import type { SongOptionsView } from "../../../shared/kinds/song-views";
import { type SongLabels, SURPRISE_LABEL } from "./song-draft";

// The simple form's choices: which go together, and the way between their labels and their ids.

interface Choice<Id> {
  id: Id;
  label: string;
}

export function compatibleSimpleSongChoices(
  options: SongOptionsView,
  labels: Pick<SongLabels, "genre" | "subgenre">,
) {
  const genre = labelled(options.genres, labels.genre);
  const subgenres = genre?.subgenres ?? [];
  const subgenre = labelled(subgenres, labels.subgenre);
  // The narrowest known choice decides: the subgenre alone, else all subgenres of the genre, else
  // those of every genre. A subgenre left over from another genre isn't found, so it doesn't
  // narrow the styles.
  const candidates = subgenre
    ? [subgenre]
    : (genre ? [genre] : options.genres).flatMap((each) => each.subgenres);
  // A style fits when at least one candidate lists it. The catalogue's order is kept.
  const styles = options.styles.filter(({ id }) =>
    candidates.some(({ styleIds }) => styleIds.includes(id)),
  );
  return { subgenres, styles };
}

/** A subgenre, style or mood that the other choices no longer allow becomes a surprise. */
export function withOfferedChoices<Labels extends SongLabels>(
  options: SongOptionsView,
  labels: Labels,
): Labels {
  const { subgenres, styles } = compatibleSimpleSongChoices(options, labels);
  return {
    ...labels,
    subgenre: offeredLabel(subgenres, labels.subgenre),
    style: offeredLabel(styles, labels.style),
    mood: offeredLabel(options.moods, labels.mood),
  };
}

/**
 * Also turns null, or a label that is gone, into the surprise label.
 */
export function offeredLabel(choices: readonly Choice<string>[], label: string | null) {
  return labelled(choices, label)?.label ?? SURPRISE_LABEL;
}

/** Null when a label is not on offer, or doesn't go with the others. */
export function choiceIds(options: SongOptionsView, labels: SongLabels): SongChoices | null {
  const { subgenres, styles } = compatibleSimpleSongChoices(options, labels);
  // Undefined marks a label that wasn't found, and `complete` turns that into null for the whole.
  // Length is looked up without this helper, because it has no surprise.
  const idOf = <Id>(choices: readonly Choice<Id>[], label: string) =>
    label === SURPRISE_LABEL ? SURPRISE : labelled(choices, label)?.id;
  return complete<SongChoices>({
    genreId: idOf(options.genres, labels.genre),
    subgenreId: idOf(subgenres, labels.subgenre),
    styleId: idOf(styles, labels.style),
    moodId: idOf(options.moods, labels.mood),
    tempo: idOf(options.tempos, labels.tempo),
    musicalKey: idOf(options.musicalKeys, labels.musicalKey),
    length: labelled(options.lengths, labels.length)?.id,
  });
}

/** Null when the catalogue has lost one of the ids. */
export function choiceLabels(options: SongOptionsView, ids: SongChoices): SongLabels | null {
  const labelOf = (choices: readonly Choice<string>[], wanted: string) =>
    wanted === SURPRISE ? SURPRISE_LABEL : choices.find(({ id }) => id === wanted)?.label;
  // A surprise genre normally matches no entry and leaves no subgenres, so the ids then resolve
  // only with a surprise subgenre.
  const subgenres = options.genres.find(({ id }) => id === ids.genreId)?.subgenres ?? [];
  return complete<SongLabels>({
    genre: labelOf(options.genres, ids.genreId),
    subgenre: labelOf(subgenres, ids.subgenreId),
    style: labelOf(options.styles, ids.styleId),
    mood: labelOf(options.moods, ids.moodId),
    tempo: labelOf(options.tempos, ids.tempo),
    musicalKey: labelOf(options.musicalKeys, ids.musicalKey),
    length: labelOf(options.lengths, ids.length),
  });
}

export function labelled<Entry extends Choice<unknown>>(
  choices: readonly Entry[],
  label: string | null,
) {
  return choices.find((choice) => choice.label === label);
}

/**
 * Looks for keys that hold undefined. A key that is left out altogether goes unnoticed, so callers
 * must name each one.
 */
function complete<Whole extends object>(parts: Partial<Whole>) {
  return Object.values(parts).includes(undefined) ? null : (parts as Whole);
}
