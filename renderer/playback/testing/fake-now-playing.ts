import { onTestFinished } from "vitest";
import { createNowPlayingSession, type SystemMediaSession } from "../engine/now-playing";

/** A real session over a system that the test can look at, and whose media keys it can press. */
export function fakeNowPlaying() {
  const handlers = new Map<string, MediaSessionActionHandler>();
  const system: SystemMediaSession & { position?: MediaPositionState } = {
    metadata: null,
    playbackState: "none",
    setActionHandler: (action, handler) =>
      void (handler ? handlers.set(action, handler) : handlers.delete(action)),
    setPositionState(position) {
      system.position = position;
    },
  };
  const companion = {
    paused: true,
    onpause: null as (() => void) | null,
    onerror: null as (() => void) | null,
    async play() {
      companion.paused = false;
    },
    pause() {
      companion.paused = true;
      queueMicrotask(() => companion.onpause?.());
    },
  };
  const nowPlaying = createNowPlayingSession({
    getSession: () => system,
    makeMetadata: (init) => init as MediaMetadata,
    makeCompanion: () => ({ element: companion, dispose: companion.pause }),
  });
  onTestFinished(() => nowPlaying.dispose());

  const press = (action: MediaSessionAction, details?: Partial<MediaSessionActionDetails>) =>
    handlers.get(action)?.({ action, ...details });
  return { nowPlaying, system, companion, handlers, press };
}
