import { useEffect, useEffectEvent } from "react";
import { ALL_MENU_ACTIONS, type MenuAction, type MenuEvent } from "../../shared/menu-actions";
import { reportRendererDiagnostic } from "../api/renderer-diagnostics";

const MENU_ACTION_HANDLERS = {
  "new-song": "onNewSong",
  "new-sample": "onNewSample",
  "new-sound-fx": "onNewSoundFx",
  "new-tone": "onNewTone",
  save: "onSave",
  print: "onPrint",
  close: "onClose",
} as const satisfies Record<MenuAction, string>;

type MenuHandlers = Partial<Record<(typeof MENU_ACTION_HANDLERS)[MenuAction], () => unknown>>;

/** Answers the File menu. Exactly the items that have a handler are enabled. */
export function useMenuActions(handlers: MenuHandlers) {
  const perform = useEffectEvent((action: MenuEvent) => {
    if (action !== "check-for-updates") handlers[MENU_ACTION_HANDLERS[action]]?.();
  });
  useEffect(() => window.electronAPI?.onMenuAction?.((action) => perform(action)), []);

  const enabled = ALL_MENU_ACTIONS.filter(
    (action) => handlers[MENU_ACTION_HANDLERS[action]],
  ).sort();
  const enabledText = enabled.join();
  // The list is new at each render. Its text is not.
  useEffect(() => window.electronAPI?.setMenuEnabled?.(enabled), [enabledText]);
  useEffect(() => () => window.electronAPI?.setMenuEnabled?.([]), []);
}

/** The host asks the page's leave guard first. */
export function requestMainWindowClose() {
  window.electronAPI
    ?.requestMainWindowClose?.()
    .catch((error) => reportRendererDiagnostic("main window close failed", error));
}
