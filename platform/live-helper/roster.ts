/*
 * Turns words or sound files into styles and keeps a weighted list of them under two revision
 * numbers. A source is made by one of the two functions, and the roster takes it in through
 * `replace`, which alone changes the entries; `reweigh` touches just their weights. Weights belong
 * to entries by position, so both lists must keep the same order. `blend` then gives the mix to
 * play and `report` describes the same state for an answer.
 */
import { basename } from "node:path";
import type { LivePromptKind } from "../../shared/instruments/live-session";
import type { NamedFile } from "./checked-file";
import { listenTo } from "./listening";
import { type Style, styleOfSound, styleOfWords } from "./music/style";
import { Refusal } from "./refusal";
import { parsePrompts, parseRevisions, parseWeights, type Request } from "./requests";

/** Where a style comes from: words, or a file with this label. */
export interface Source {
  kind: LivePromptKind;
  style: Style;
  text?: string;
  label?: string;
}

export function sourceOfWords(text: string): Source {
  return { kind: "text", text, style: styleOfWords(text) };
}

export async function sourceOfFile(file: NamedFile): Promise<Source> {
  const style = styleOfSound(await listenTo(file, "prompt"));
  // The host ends a session over a label with a backslash, or of more than 255 characters.
  return { kind: "audio", style, label: basename(file.path).replaceAll("\\", "_").slice(0, 255) };
}

/** The prompts of Collider or Vorel, with their weights. A refused change leaves all as it was. */
export class Roster {
  /**
   * The first `replace` has to bring both revisions above 0.
   */
  #revisions = { promptRevision: 0, blendRevision: 0 };
  #entries: (Source & { id: string })[] = [];
  #weights: number[] = [];

  blend(): Map<Style, number> {
    // Dividing by the sum turns weights into shares: 1 and 3 become 0.25 and 0.75.
    const sum = this.#weights.reduce((total, weight) => total + weight, 0);
    return new Map(
      this.#entries.map(({ style }, slot) => [style, (this.#weights[slot] ?? 0) / sum]),
    );
  }

  report() {
    return {
      promptRevision: this.#revisions.promptRevision,
      blendRevision: this.#revisions.blendRevision,
      prompts: this.#entries.map(({ id, kind, label }, slot) => ({
        id,
        kind,
        slot,
        status: "ready",
        label,
      })),
      weights: this.#entries.map(({ id }, slot) => ({ id, weight: this.#weights[slot] })),
    };
  }

  /** `loaded` is the file that the request brings for the entry `promptId`. */
  replace(request: Request, loaded?: Source) {
    const revisions = parseRevisions(request);
    if (revisions.promptRevision <= this.#revisions.promptRevision)
      throw new Refusal("stale_prompt_revision");
    this.#assertNewerBlend(revisions.blendRevision);

    const entries = parsePrompts(request.prompts).map(({ id, text }) => {
      // Id and text must both match, so unchanged words keep their style. A file's entry has no
      // text and matches on undefined.
      const known = this.#entries.find((entry) => entry.id === id && entry.text === text);
      // A prompt without text stands for a file: the one just loaded if the request names this id,
      // or else the one already held.
      const source =
        text === undefined
          ? (id === request.promptId && loaded) || known
          : (known ?? sourceOfWords(text));
      if (!source) throw new Refusal("audio_prompt_not_loaded");
      return { ...source, id };
    });
    // Whatever can throw comes before the first assignment, so a refusal leaves entries, weights
    // and revisions as they were.
    this.#weights = parseWeights(
      request.weights,
      entries.map(({ id }) => id),
    );
    this.#entries = entries;
    this.#revisions = revisions;
  }

  removeAudio(request: Request) {
    if (!this.#entries.some(({ id, kind }) => id === request.promptId && kind === "audio")) {
      throw new Refusal("audio_prompt_not_loaded");
    }
    this.replace(request);
  }

  reweigh(request: Request) {
    const revisions = parseRevisions(request);
    // Weights are given per entry, so they fit only the very prompt revision they were made for.
    if (revisions.promptRevision !== this.#revisions.promptRevision)
      throw new Refusal("prompt_revision_mismatch");
    this.#assertNewerBlend(revisions.blendRevision);
    this.#weights = parseWeights(
      request.weights,
      this.#entries.map(({ id }) => id),
    );
    this.#revisions = revisions;
  }

  #assertNewerBlend(blendRevision: number) {
    if (blendRevision <= this.#revisions.blendRevision) throw new Refusal("stale_blend_revision");
  }
}
