import type { SongOptionsView } from "../../../shared/kinds/song-views";
import { songTempoOptions } from "../../api/song-requests";
import type { SongLabels } from "./song-draft";

// The lists of both forms. A form stores labels, so here the label is the id.

export function byLabel(choices: readonly { label: string }[]) {
  return choices.map(({ label }) => ({ id: label, label }));
}

export function tempoChoices(options: SongOptionsView, { genre, style }: SongLabels) {
  return songTempoOptions(options, genre, style).map(({ value, label }) => ({ id: value, label }));
}

export function lengthChoices({ lengths }: SongOptionsView) {
  return lengths.map(({ label, seconds }) => ({ id: label, label: `${label} · ${seconds}s` }));
}
