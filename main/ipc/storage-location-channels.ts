/*
 * Registers the requests that move the models or the library to another folder. One function does
 * the wiring and is called once per store with a controller, dialog texts and channel names, so
 * both stores go through the same steps. Each call builds its own `StorageLocationRequests` and
 * binds the channels to it. A handler passes on nothing but the sender's window, so the folder
 * comes from a dialog and not from the page.
 */
import { type BrowserWindow, ipcMain } from "#desktop";
import { CHANNELS } from "../../shared/bridge-channels";
import type { StorageMoveResult } from "../../shared/storage-location";
import { getTrustedRenderer, MAIN_RENDERER_ROLES } from "../frame/trusted-renderers";
import type { StorageLocationController } from "../storage/relocation/storage-location-controller";
import { libraryStorageLocation } from "../upkeep/library-location";
import { modelStorageLocation } from "../upkeep/model-location";
import { onboarding } from "../upkeep/onboarding";
import { StorageLocationRequests, type StorageLocationTexts } from "./storage-location-requests";

interface StorageLocationChannelConfig {
  store: StorageLocationController;
  texts: StorageLocationTexts;
  /**
   * The first three are requests from the page. `progress` runs the other way, from the host to
   * the window that asked.
   */
  channels: { select: string; reset: string; useDefaultFolder: string; progress: string };
}

/** Lets the main window's page change where the models and the library lie. */
export function registerStorageChannels() {
  // `moveNoun` is set into a longer sentence, as in "needs at least 1.5 GB to copy the current
  // models", so it needs its article and no full stop.
  registerStorageLocationChannels({
    store: modelStorageLocation,
    texts: {
      pickerTitle: "Choose Model Storage Location",
      pickerButtonLabel: "Use for Models",
      moveNoun: "the current models",
      chooseAnotherMessage: "Choose another model storage location.",
      useDefaultMessage: "Use the default folder for models?",
      leftBehindDetail:
        "The models on the missing drive stay there, and cannot be used from the default folder. You can choose that location again as long as the default folder holds no models.",
    },
    channels: {
      select: CHANNELS.selectModelStorageLocation,
      reset: CHANNELS.resetModelStorageLocation,
      useDefaultFolder: CHANNELS.useDefaultModelFolder,
      progress: CHANNELS.modelStorageProgress,
    },
  });
  // The channel names must differ from those above, since a second handler on the same channel
  // would throw.
  registerStorageLocationChannels({
    store: libraryStorageLocation,
    texts: {
      pickerTitle: "Choose Library Location",
      pickerButtonLabel: "Use for Library",
      moveNoun: "the current library",
      chooseAnotherMessage: "Choose another library location.",
      useDefaultMessage: "Use the default folder for the library?",
      leftBehindDetail:
        "The audio on the missing drive stays there, and cannot be played from the default folder. You can choose that location again as long as you have made no new audio.",
    },
    channels: {
      select: CHANNELS.selectLibraryStorageLocation,
      reset: CHANNELS.resetLibraryStorageLocation,
      useDefaultFolder: CHANNELS.useDefaultLibraryFolder,
      progress: CHANNELS.libraryStorageProgress,
    },
  });
}

function registerStorageLocationChannels({ store, texts, channels }: StorageLocationChannelConfig) {
  const requests = new StorageLocationRequests({
    store,
    texts,
    progressChannel: channels.progress,
    // Both stores ask the same onboarding, so a running setup holds up a move of either one.
    isSetupRunning: () => onboarding.busy(),
  });
  const answer = (channel: string, ask: (window: BrowserWindow) => Promise<StorageMoveResult>) =>
    ipcMain.handle(channel, (event) => ask(getTrustedRenderer(event, MAIN_RENDERER_ROLES).window));

  // The arrow functions keep `requests` as `this`. Passed bare, the methods would lose it and fail
  // on their first private member.
  answer(channels.select, (window) => requests.select(window));
  answer(channels.reset, (window) => requests.reset(window));
  answer(channels.useDefaultFolder, (window) => requests.useDefaultFolder(window));
}
