/*
 * Hands the preview store to the routes that keep the player, and gives components a hook that
 * renders them when its status changes but not when time runs. One store lives as long as the
 * provider and is closed on leaving those routes.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import { useLocation } from "react-router";
import { previewTrackKey } from "../engine/preview-track";
import {
  createPersistentPreviewStore,
  IDLE_PREVIEW_STATE,
  type PersistentPreviewState,
  type PersistentPreviewStore,
} from "./preview-store";

/** The state without the two fields that move while sound runs. See `store.followTime`. */
export type PreviewStatus = Omit<PersistentPreviewState, "currentTime" | "seek">;

/** Holds the store on the routes that keep the player, and nothing elsewhere. */
export const PersistentPreviewContext = createContext<PersistentPreviewStore | null>(null);

export function PersistentPreviewProvider({ children }: { children: ReactNode }) {
  // React calls the function itself, once and without arguments, so the store gets the default
  // media session.
  const [store] = useState(createPersistentPreviewStore);
  const keepsPlayer = isPersistentPlayerRoute(useLocation().pathname);
  useLayoutEffect(() => {
    // As a cleanup this runs when a kept route gives way to another kind, or on unmount. Moving
    // between two kept routes leaves the sound playing.
    if (keepsPlayer) return () => store.close();
  }, [store, keepsPlayer]);
  return (
    <PersistentPreviewContext value={keepsPlayer ? store : null}>
      {children}
    </PersistentPreviewContext>
  );
}

/** With a track's key, the state is the idle one for as long as the store holds anything else. */
export function usePersistentPreview(trackKey?: string) {
  const store = useContext(PersistentPreviewContext);
  const shown = useRef<PreviewStatus>(IDLE_PREVIEW_STATE);
  const subscribe = useCallback(
    (listener: () => void) => store?.subscribe(listener) ?? (() => {}),
    [store],
  );
  const state = useSyncExternalStore(subscribe, () => {
    const latest = store?.getSnapshot() ?? IDLE_PREVIEW_STATE;
    const isOtherTrack =
      trackKey !== undefined && (!latest.track || previewTrackKey(latest.track) !== trackKey);
    const next = isOtherTrack ? IDLE_PREVIEW_STATE : latest;
    // React needs the same object back while nothing relevant changed. A change of time or seek
    // alone therefore returns the old snapshot, whose time may be stale, which is why the type
    // leaves those fields out.
    if (STATUS_FIELDS.some((field) => next[field] !== shown.current[field])) shown.current = next;
    return shown.current;
  });
  return { store, state };
}

export function isPersistentPlayerRoute(path: string) {
  // A trailing slash is ignored, and "/" itself, emptied by that, is put back. The pattern takes
  // "/projects/abc/" but not "/projects/abc/edit".
  return PLAYER_ROUTES.has(path.replace(/\/$/, "") || "/") || /^\/projects\/[^/]+\/?$/.test(path);
}

const STATUS_FIELDS = Object.keys(IDLE_PREVIEW_STATE).filter(
  (field): field is keyof PreviewStatus => field !== "currentTime" && field !== "seek",
);

const PLAYER_ROUTES = new Set([
  "/",
  "/studio",
  "/projects",
  "/playlists",
  "/songs",
  "/samples",
  "/sound-fx",
  "/tones",
  "/instruments",
  "/voices",
  "/musicians",
  "/effects",
  "/models",
  "/settings",
  "/settings/models",
]);
