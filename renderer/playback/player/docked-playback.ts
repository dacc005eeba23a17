/*
 * Ties one session of the store to a trimmed player and a controller that fetches before it plays.
 * Each store change is compared with the one followed before, and the differences become calls on
 * the two. What they report goes back under the session's number, so the store can drop it once
 * another session has begun.
 */
import { createFetchThenPlay } from "../engine/fetch-then-play";
import type { TrimBounds } from "../engine/trim-view";
import { createTrimmedPreviewPlayer } from "../engine/trimmed-preview-player";
import {
  IDLE_PREVIEW_STATE,
  type PersistentPreviewStore,
  type PlayerReport,
} from "./preview-store";

interface DockedPlaybackOptions {
  store: PersistentPreviewStore;
  session: number;
  bounds: TrimBounds;
  fetchAudio(signal: AbortSignal): Promise<ArrayBuffer>;
  onError(message: string | null): void;
  context?: AudioContext;
}

/** Makes the sound that the store wishes for, for one session. Answers the function that ends it. */
export function startDockedPlayback({
  store,
  session,
  bounds,
  fetchAudio,
  onError,
  context,
}: DockedPlaybackOptions) {
  const report = (patch: PlayerReport) => store.report(session, patch);

  const player = createTrimmedPreviewPlayer({
    bounds,
    context,
    // Running time ends the wait; a time reported at rest leaves the pending flag as it is.
    onTime: (currentTime, playing) => report({ currentTime, ...(playing && { pending: false }) }),
    onFinish: () => {
      // Stopped before the store is told, as finishing may start the next track, after which this
      // session's reports no longer count.
      controller.stop();
      store.finish(session);
    },
  });

  const controller = createFetchThenPlay({
    fetchAudio,
    loadAudio: (bytes) => player.loadAudio(bytes),
    play: async () => {
      if (await store.preparePlayback(session)) await player.play();
    },
    pause: () => player.pause(),
    onActiveChange: (active) => report({ active }),
    onPendingChange: (pending) => report({ pending }),
    onError: (message) => {
      onError(message);
      report({ failed: message !== null });
    },
  });

  // Starting from the idle state makes the first call below catch up: a volume of 0.25 wished
  // earlier differs from 1 and is applied.
  let followed = IDLE_PREVIEW_STATE;
  function followStore() {
    const state = store.getSnapshot();
    if (state.session !== session) return;
    // Noted first: each of the calls below reports to the store, which calls this again.
    const before = followed;
    followed = state;
    if (state.volume !== before.volume) player.setVolume(state.volume);
    if (state.loop !== before.loop) player.setLoop(state.loop);
    if (state.seek && state.seek !== before.seek) {
      player.seek(state.seek.time);
      // The position shown by the system is read from the player, so it is refreshed after the
      // player has moved.
      store.refreshPosition(session);
    }
    if (state.active && !before.active) void controller.play();
    if (!state.active && before.active) controller.stop();
  }

  const detach = store.attachPlayer(
    session,
    () => controller.stop(),
    () => player.getCurrentTime(),
  );
  const unsubscribe = store.subscribe(followStore);
  followStore();

  return () => {
    // Goes first, so that nothing reported during the teardown leads back into the player.
    unsubscribe();
    detach();
    controller.destroy();
    player.destroy();
  };
}
