/*
 * Connects the host's channels to the code that serves them. Requests go through `answer`, which
 * turns the sender into a window under a given set of roles, so a handler starts with a checked
 * window and one untyped value. One-way events go through `hear`, whose handlers get the raw event
 * and check the sender themselves. The instrument services are loaded inside the handlers, so
 * registering the channels does not wait for them.
 */
import { type BrowserWindow, clipboard, ipcMain } from "#desktop";
import type { ApiSession } from "../../shared/api";
import { CHANNELS } from "../../shared/bridge-channels";
import { isInstrumentId } from "../../shared/instruments";
import { getServerAuth } from "../frame/auth";
import { reportDiagnosticError } from "../frame/diagnostics";
import {
  API_RENDERER_ROLES,
  type BridgeContext,
  getTrustedRenderer,
  INSTRUMENT_RENDERER_ROLES,
  instrumentRendererRoles,
  MAIN_RENDERER_ROLES,
  type RendererRoles,
} from "../frame/trusted-renderers";
import { selectSongAudioInput } from "../generated-audio/songs/audio-inputs/chosen-files";
import { instrumentServices } from "../instruments/instrument-services";
import { declareMenuActions } from "../native/menu-state";
import { onboardingCompleted } from "../upkeep/onboarding";
import { registerAppThemeIpc } from "../windows/app-theme-windows";
import { showModelsPage, takeMcpProject } from "../windows/main-window";
import { closeMainWindowSafely } from "../windows/main-window-leave";
import { openSecondaryWindow } from "../windows/secondary-windows";
import { registerExportChannels } from "./export-channels";
import { selectProjectImage } from "./project-image-dialog";
import { handleRendererDiagnosticIpc } from "./renderer-diagnostics";
import { registerStorageChannels } from "./storage-location-channels";

/** The host's side of the bridge. Installed once, before the first window exists. */
export function registerIpcHandlers(serverOrigin: string) {
  // `ipcMain.handle` takes one handler per channel, so a second run of this function would throw.
  registerAppThemeIpc();
  registerStorageChannels();
  registerExportChannels();
  registerInstrumentChannels();

  // This answer carries the access token, so it is bound to the API roles and not to those of the
  // main window.
  answer(CHANNELS.getApiSession, API_RENDERER_ROLES, (): ApiSession => {
    return { baseUrl: serverOrigin, authToken: getServerAuth() };
  });
  answer(CHANNELS.takeMcpProject, MAIN_RENDERER_ROLES, takeMcpProject);
  answer(CHANNELS.writeClipboardText, MAIN_RENDERER_ROLES, (_window, text) => {
    // The type of the page's value is unknown until here. A number or an object is refused, not
    // turned into text.
    if (typeof text !== "string") throw new Error("Clipboard text must be a string");
    return clipboard.writeText(text);
  });
  // The names of the secondary windows are fixed here and in the next channel, so the page cannot
  // ask for another one.
  answer(CHANNELS.openDocumentationWindow, MAIN_RENDERER_ROLES, () =>
    openSecondaryWindow("documentation"),
  );
  answer(CHANNELS.openLicenseNotices, MAIN_RENDERER_ROLES, () => openSecondaryWindow("licenses"));
  answer(CHANNELS.requestMainWindowClose, MAIN_RENDERER_ROLES, async (window) => {
    await closeMainWindowSafely(window);
  });
  answer(CHANNELS.selectSongAudioInput, MAIN_RENDERER_ROLES, selectSongAudioInput);
  answer(CHANNELS.selectProjectImage, MAIN_RENDERER_ROLES, selectProjectImage);

  // The window is taken from the checked event and not from the page's value, so a page declares
  // actions for its own window only.
  hear(CHANNELS.setMenuEnabled, "Rejected menu state IPC", (event, actions) =>
    declareMenuActions(getTrustedRenderer(event).window, actions),
  );
  hear(
    CHANNELS.reportRendererError,
    "Rejected renderer diagnostic IPC",
    handleRendererDiagnosticIpc,
  );
}

function registerInstrumentChannels() {
  answer(CHANNELS.openInstrumentWindow, MAIN_RENDERER_ROLES, async (_window, id) => {
    // Narrows the page's value before the services are loaded, so an unknown id costs no loading.
    if (!isInstrumentId(id)) throw new Error("Unknown instrument window");
    const { openInstrumentWindow } = await instrumentServices.load();
    return openInstrumentWindow(id, onboardingCompleted);
  });
  answer(CHANNELS.showModelsPage, INSTRUMENT_RENDERER_ROLES, () => showModelsPage());
  // The channel itself fixes the instrument as "jam", so the page sends only the session id.
  answer(
    CHANNELS.selectJamAudioPrompt,
    instrumentRendererRoles("jam"),
    async (window, sessionId) => {
      const { selectInstrumentAudioPrompt } = await instrumentServices.load();
      return selectInstrumentAudioPrompt(window, { instrumentId: "jam", sessionId });
    },
  );
  answer(
    CHANNELS.selectVorelPrefillAudio,
    instrumentRendererRoles("vorel"),
    async (window, sessionId) =>
      (await instrumentServices.load()).selectVorelPrefillAudio(window, sessionId),
  );
  // Here the first argument says which role may ask.
  ipcMain.handle(
    CHANNELS.selectInstrumentAudioPrompt,
    async (event, id: unknown, sessionId, promptId) => {
      // The id has to be narrowed before the sender is checked, because it selects the roles for
      // that check. With "vorel", the sender must hold one of the roles of
      // `instrumentRendererRoles("vorel")`, whatever else it sends. "jam" is refused here, as it
      // has a channel of its own.
      if (id !== "collider" && id !== "vorel") {
        throw new Error("Unknown instrument audio prompt picker");
      }
      const { window } = getTrustedRenderer(event, instrumentRendererRoles(id));
      const { selectInstrumentAudioPrompt } = await instrumentServices.load();
      return selectInstrumentAudioPrompt(window, { instrumentId: id, sessionId, promptId });
    },
  );
}

/** A request that only trusted pages of these roles may make. */
function answer(
  channel: string,
  roles: RendererRoles,
  handle: (window: BrowserWindow, value: unknown) => unknown,
) {
  // The sender is checked on each call, before `handle` runs. Just one value is passed on, so a
  // channel with more arguments has to register itself, as the prompt picker with its three does.
  ipcMain.handle(channel, (event, value) => handle(getTrustedRenderer(event, roles).window, value));
}

/** An event is never answered, so its refusal goes to the log. */
function hear(
  channel: string,
  refusalScope: string,
  handle: (event: BridgeContext, value: unknown) => void,
) {
  ipcMain.on(channel, (event, value) => {
    try {
      // The result is not awaited, so what reaches the log here is a synchronous throw.
      handle(event, value);
    } catch (error) {
      reportDiagnosticError(refusalScope, error);
    }
  });
}
