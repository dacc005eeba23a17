/*
 * Leads the user through a change of storage location and turns the outcome into an answer for the
 * page. `select` takes the longest way: it gets an estimate, shows the folder picker with it and
 * hands the folder to the store, and a lack of space leads back to the picker. `useDefaultFolder`
 * asks for a yes first, while `reset` goes straight to the store. No state is kept between
 * requests beyond the options.
 */
import { join } from "node:path";
import { type BrowserWindow, dialog } from "#desktop";
import { GIB, MIB } from "../../shared/byte-units";
import type { StorageMoveResult } from "../../shared/storage-location";
import { assertNotShuttingDown } from "../frame/application-state";
import { isolatedDataHome } from "../frame/data-home";
import { reportDiagnosticError } from "../frame/diagnostics";
import { sendToWindow } from "../frame/send-to-window";
import {
  StorageLocationError,
  storageRelocationFailureMessage,
} from "../storage/relocation/relocation-errors";
import type { StorageProgressListener } from "../storage/relocation/storage-descriptor";
import type { StorageLocationController } from "../storage/relocation/storage-location-controller";

export interface StorageLocationTexts {
  pickerTitle: string;
  pickerButtonLabel: string;
  /** What is copied: "the current library". */
  moveNoun: string;
  /**
   * Heads the box that follows a pick with too little space.
   */
  chooseAnotherMessage: string;
  useDefaultMessage: string;
  leftBehindDetail: string;
}

export interface StorageLocationRequestOptions {
  /**
   * Narrowed to the members used here, so a plain object can stand in for the controller.
   */
  store: Pick<
    StorageLocationController,
    "moveEstimate" | "select" | "reset" | "useDefaultFolder" | "assertUnreachable"
  >;
  texts: StorageLocationTexts;
  progressChannel: string;
  /**
   * A function and not a value, because setup can start while a dialog is open.
   */
  isSetupRunning: () => boolean;
  dialogs?: Pick<typeof dialog, "showOpenDialog" | "showMessageBox">;
}

const CANCELLED: StorageMoveResult = { status: "cancelled" };
const SETUP_IS_RUNNING: StorageMoveResult = {
  status: "failed",
  message: "Cancel setup before changing storage.",
};

/**
 * The dialogs around a change of one store's location. Failures become answers; only a request
 * during the shutdown is refused. A dialog can stand open for long, so what was tested before it
 * is tested again after it.
 */
export class StorageLocationRequests {
  readonly #options: Required<StorageLocationRequestOptions>;

  constructor(options: StorageLocationRequestOptions) {
    // The given options are spread last, so dialogs passed in replace the real ones. A key set to
    // undefined would replace them too.
    this.#options = { dialogs: dialog, ...options };
  }

  async select(window: BrowserWindow): Promise<StorageMoveResult> {
    const { store } = this.#options;
    if (this.#mustWaitForSetup()) return SETUP_IS_RUNNING;
    let requiredBytes: number;
    try {
      // Comes before the picker, whose message names the space needed. The outer parentheses are
      // needed because a statement that starts with a brace is read as a block.
      ({ requiredBytes } = store.moveEstimate());
    } catch (failure) {
      return failureAnswer(failure);
    }

    // Each round ends in a return unless the store lacks space and the user wants another try. The
    // estimate is taken once and serves all rounds.
    for (;;) {
      const folder = await this.#pickFolder(window, requiredBytes);
      if (folder === undefined) return CANCELLED;
      if (this.#mustWaitForSetup()) return SETUP_IS_RUNNING;
      try {
        // Without the `await`, a rejection would leave the method past this `catch`, and the user
        // would be offered no other location.
        return await store.select(folder, this.#progressSender(window));
      } catch (failure) {
        if (!isLackOfSpace(failure)) return failureAnswer(failure);
        if (!(await this.#wantsAnotherLocation(window, failure))) return CANCELLED;
      }
    }
  }

  async reset(window: BrowserWindow): Promise<StorageMoveResult> {
    if (this.#mustWaitForSetup()) return SETUP_IS_RUNNING;
    return this.#options.store.reset(this.#progressSender(window)).catch(failureAnswer);
  }

  async useDefaultFolder(window: BrowserWindow): Promise<StorageMoveResult> {
    const { store, texts, dialogs } = this.#options;
    if (this.#mustWaitForSetup()) return SETUP_IS_RUNNING;
    try {
      // Throws while the store's folder can still be reached, so the question below comes up only
      // for a missing drive.
      store.assertUnreachable();
    } catch (failure) {
      return failureAnswer(failure);
    }

    // Cancel is both the default button and the answer to a dismissal, so pressing Enter or Escape
    // changes nothing.
    const { response } = await dialogs.showMessageBox(window, {
      type: "warning",
      title: "Use Default Folder",
      message: texts.useDefaultMessage,
      detail: texts.leftBehindDetail,
      buttons: ["Use Default Folder", "Cancel"],
      defaultId: 1,
      cancelId: 1,
    });
    if (response !== 0) return CANCELLED;
    if (this.#mustWaitForSetup()) return SETUP_IS_RUNNING;
    return store.useDefaultFolder().catch(failureAnswer);
  }

  /** Throws once the shutdown has begun. */
  #mustWaitForSetup() {
    assertNotShuttingDown();
    return this.#options.isSetupRunning();
  }

  async #pickFolder(window: BrowserWindow, requiredBytes: number) {
    const { texts, dialogs } = this.#options;
    // With an isolated data home the picker starts in its "storage" folder. Otherwise undefined
    // leaves the starting point to the system.
    const isolatedHome = isolatedDataHome();
    const { canceled, filePaths } = await dialogs.showOpenDialog(window, {
      title: texts.pickerTitle,
      message:
        requiredBytes > 0
          ? `Choose a location with at least ${formatStorageBytes(requiredBytes)} of free space.`
          : "Choose a location with enough free space.",
      buttonLabel: texts.pickerButtonLabel,
      properties: ["openDirectory", "createDirectory"],
      defaultPath: isolatedHome ? join(isolatedHome, "storage") : undefined,
    });
    // Anything but exactly one folder counts as a dismissal, so no path or two paths both end as
    // "cancelled".
    return canceled || filePaths.length !== 1 ? undefined : filePaths[0];
  }

  /**
   * Enter picks another location here, as trying again does no harm. Dismissing the box means no.
   */
  async #wantsAnotherLocation(window: BrowserWindow, space: LackOfSpace) {
    const { texts, dialogs } = this.#options;
    const free = formatStorageBytes(space.availableBytes);
    const needed = formatStorageBytes(space.requiredBytes);
    const { response } = await dialogs.showMessageBox(window, {
      type: "warning",
      title: "Not Enough Storage Space",
      message: texts.chooseAnotherMessage,
      detail: `The selected location has ${free} free, but Tolmira needs at least ${needed} to copy ${texts.moveNoun}. Choose a folder on a drive with more available space, such as an external hard drive.`,
      buttons: ["Choose Another Location", "Cancel"],
      defaultId: 0,
      cancelId: 1,
    });
    return response === 0;
  }

  #progressSender(window: BrowserWindow): StorageProgressListener {
    return (progress) => {
      // The store calls this listener in the middle of a move. A throw would land in the store's
      // work, so it is logged and the move goes on.
      try {
        sendToWindow(window, this.#options.progressChannel, progress);
      } catch (error) {
        reportDiagnosticError("Reporting storage move progress", error);
      }
    };
  }
}

type LackOfSpace = { requiredBytes: number; availableBytes: number };

/**
 * Both counts must be known because the next dialog prints them. With a null in either, the
 * failure gets the plain answer. A count of 0 passes, since the test is against null and not for
 * truth.
 */
function isLackOfSpace(failure: unknown): failure is LackOfSpace {
  return (
    failure instanceof StorageLocationError &&
    failure.code === "disk" &&
    failure.requiredBytes !== null &&
    failure.availableBytes !== null
  );
}

/**
 * The log gets the failure itself and the page only a sentence. It takes just the failure, so it
 * can be handed to `catch` directly.
 */
function failureAnswer(failure: unknown): StorageMoveResult {
  reportDiagnosticError("Changing storage location", failure);
  return { status: "failed", message: storageRelocationFailureMessage(failure) };
}

/**
 * The unit is chosen before rounding. Less than one GIB gives whole MB, and from there on GB with
 * one decimal, so exactly one GIB reads "1.0 GB". A negative count is shown as "0 MB".
 */
function formatStorageBytes(bytes: number) {
  return bytes < GIB
    ? `${(Math.max(0, bytes) / MIB).toFixed(0)} MB`
    : `${(bytes / GIB).toFixed(1)} GB`;
}
