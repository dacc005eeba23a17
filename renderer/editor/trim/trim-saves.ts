import type { VariationTrim } from "../../../shared/kinds/generated-audio-views";
import { apiErrorCode, isApiError } from "../../api/api-client";
import { generatedAudioProjectApi } from "../../api/generated-audio-api";
import type { ProjectView, VariationView } from "../../api/generated-audio-views";
import { notify } from "../../page-kit/notify";
import { usePresetLeaveGuard } from "../../page-kit/preset-guard";
import type { UnsavedWork } from "../../page-kit/unsaved-work";
import { Store } from "../../ui/store";
import { currentVariationTrim, sameTrim } from "./trim-model";
import { TrimSaveQueue, type TrimSaveState } from "./trim-save-queue";

/** The editor of an item, while it is on screen. */
interface OpenPage {
  onSaved(variation: VariationView): void;
  /** Only the host can tell what it holds now, and whether the take is still there. */
  onFailed(): void;
}

type Item = Pick<ProjectView, "id" | "projectKind" | "title">;

interface Entry {
  item: Item;
  queue: TrimSaveQueue;
  /** The user has been told of its failure, on the page or by a notice. */
  told: boolean;
}

/** Why nothing has left: exports are made from the stored trim. */
export const TRIM_NOT_SAVED = "Couldn’t save the trim. Try again.";

const OF_WINDOW = new WeakMap<object, TrimSaves>();

/** The save queues of this window, which its leave guard waits for. */
export function useTrimSaves() {
  const guard = usePresetLeaveGuard();
  let saves = OF_WINDOW.get(guard);
  if (!saves) {
    saves = new TrimSaves();
    OF_WINDOW.set(guard, saves);
    guard.watchUnsavedWork(saves);
  }
  return saves;
}

/** One queue per take. It outlives its page until the trim is stored or the take is gone. */
class TrimSaves implements UnsavedWork {
  /** By variation id, like the states. */
  readonly #entries = new Map<string, Entry>();
  readonly states = new Store<Record<string, TrimSaveState | undefined>>({});
  /** By item id. */
  readonly #pages = new Map<string, OpenPage>();

  /** Answers the function to call when the page closes. */
  open(itemId: string, page: OpenPage) {
    this.#pages.set(itemId, page);
    return () => {
      this.#pages.delete(itemId);
      for (const [variationId, entry] of this.#entries) {
        if (entry.item.id !== itemId) continue;
        entry.told = this.states.current[variationId] === "error";
        if (entry.queue.isSettled()) this.forget(variationId);
      }
    };
  }

  trimQueueForVariation({ id, projectKind, title }: Item, variation: VariationView) {
    const item = { id, projectKind, title };
    const queue =
      this.#entries.get(variation.id)?.queue ??
      new TrimSaveQueue(
        currentVariationTrim(variation),
        (trim) => this.#save(item, variation.id, trim),
        (state) => this.#report(variation.id, state),
      );
    this.#entries.set(variation.id, { item, queue, told: false });
    return queue;
  }

  /** Saves what is unsaved of these takes, and answers whether all their trims are stored. */
  async retry(...variationIds: string[]) {
    const saves = variationIds.map((id) => this.#entries.get(id)?.queue.retry() ?? true);
    return !(await Promise.all(saves)).includes(false);
  }

  forget(variationId: string) {
    this.#entries.get(variationId)?.queue.dispose();
    this.#entries.delete(variationId);
    this.states.set({ [variationId]: undefined });
  }

  unsavedTitles() {
    const unsaved = [...this.#entries.values()].filter(({ queue }) => !queue.isSettled());
    return [...new Set(unsaved.map(({ item }) => item.title))];
  }

  async flush() {
    await this.retry(...this.#entries.keys());
  }

  async #save(item: Item, variationId: string, trim: VariationTrim) {
    const { id, projectKind } = item;
    const api = generatedAudioProjectApi(projectKind);
    const saved = await api.saveVariationTrim(id, variationId, trim).catch(async (error) => {
      if (await isTakeGone(error, item, variationId)) this.forget(variationId);
      this.#pages.get(id)?.onFailed();
      throw error;
    });
    if (!sameTrim(saved.trim, trim)) {
      throw new Error("The saved trim did not match the requested frames.");
    }
    this.#pages.get(id)?.onSaved(saved);
  }

  #report(variationId: string, state: TrimSaveState) {
    this.states.set({ [variationId]: state });
    const entry = this.#entries.get(variationId);
    if (!entry || this.#pages.has(entry.item.id)) return;
    if (entry.queue.isSettled()) this.forget(variationId);
    else if (state === "error" && !entry.told) {
      entry.told = true;
      notify.error(`Trim save failed for “${entry.item.title}”. Open it to try again.`);
    }
  }
}

/** The host refuses the trim of a deleted take like any other that doesn't fit, so ask which it is. */
async function isTakeGone(refusal: unknown, { id, projectKind }: Item, variationId: string) {
  const isNotFound = (error: unknown) => isApiError(error) && error.status === 404;
  if (apiErrorCode(refusal) !== "invalid_trim") return isNotFound(refusal);
  return generatedAudioProjectApi(projectKind)
    .getProject(id)
    .then(({ variations }) => !variations.some((take) => take.id === variationId), isNotFound);
}
