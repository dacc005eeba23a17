/*
 * Tests the session and the media element player against a fake system session and a fake silent
 * companion. The first tests use plain sources made of mocks and press media keys; the later ones
 * bind an audio element through `elementPlayback`. They cover the handover between players,
 * seeking inside a trimmed part, and which failures are reported.
 */
import { expect, it, vi } from "vitest";
import { fakeNowPlaying } from "../testing/fake-now-playing";
import { createMediaElementPlayback } from "./media-element-playback";
import type { NowPlayingSource } from "./now-playing";

/**
 * A web audio player at 25 seconds in a part from 20 to 50. Its position is fixed, so it still
 * says that it plays after a pause.
 */
function source(title: string, change: Partial<NowPlayingSource> = {}) {
  return {
    backend: "web-audio",
    metadata: () => ({ title, kind: "sound-fx" }),
    position: () => ({ start: 20, end: 50, time: 25, playing: true }),
    play: vi.fn(),
    pause: vi.fn(),
    stop: vi.fn(),
    seek: vi.fn(),
    deactivate: vi.fn(),
    onError: vi.fn(),
    ...change,
  } satisfies NowPlayingSource;
}

it("gives the media keys to the newest player and leaves the old one's lease without power", async () => {
  const { nowPlaying, system, press, handlers } = fakeNowPlaying();
  const [first, second] = [source("Rain"), source("Door")];
  nowPlaying.activate("first", first);
  // The same token again: a new lease, but no deactivation.
  const old = nowPlaying.activate("first", first);
  expect(first.deactivate).not.toHaveBeenCalled();

  const lease = nowPlaying.activate("second", second);
  // The stale lease must not clear the session of the second player.
  old.release();
  press("pause");
  expect(await old.prepare()).toBe(false);
  expect(first.deactivate).toHaveBeenCalledOnce();
  // Losing the session calls `deactivate`; the pause key went to the second player alone.
  expect(first.pause).not.toHaveBeenCalled();
  expect(second.pause).toHaveBeenCalledOnce();
  // Times are relative to the trim: 50 - 20 gives 30 in all, and 25 - 20 gives 5 played.
  expect(system).toMatchObject({
    metadata: { title: "Door", artist: "Tolmira", album: "Sound FX" },
    playbackState: "playing",
    position: { duration: 30, position: 5 },
  });

  lease.release();
  expect([system.metadata, system.playbackState, handlers.size]).toEqual([null, "none", 0]);
});

// The part runs from 20 to 50 and stands at 25. `seekto` counts from its start, so 3 gives 23 and
// 99 is held at 50; without a time nothing happens. Ten seconds back would be 15, which is held at
// 20.
it.each([
  ["seekto", { seekTime: 3 }, [[23]]],
  ["seekto", { seekTime: 99 }, [[50]]],
  ["seekto", {}, []],
  ["seekbackward", {}, [[20]]],
  ["seekforward", {}, [[35]]],
  ["seekforward", { seekOffset: 2 }, [[27]]],
] as const)("keeps %s %o inside the trim", (action, details, calls) => {
  const { nowPlaying, press } = fakeNowPlaying();
  const seek = vi.fn();
  nowPlaying.activate("token", source("Rain", { seek }));
  press(action, details);
  expect(seek.mock.calls).toEqual(calls);
});

it("pauses an audio graph when the system pauses its silent companion", async () => {
  const { nowPlaying, companion } = fakeNowPlaying();
  const player = source("Rain");
  // The companion is made and started here, not by the activation.
  await nowPlaying.activate("token", player).prepare();
  expect(companion.paused).toBe(false);
  companion.pause();
  await expect.poll(() => player.pause).toHaveBeenCalledOnce();
});

it("takes no offence when a pause interrupts the companion's start", async () => {
  const { nowPlaying, companion } = fakeNowPlaying();
  const lease = nowPlaying.activate("token", source("Rain"));
  // An abort leaves the player as holder, so `prepare` says true; another error has to reach the
  // caller.
  companion.play = () => Promise.reject(new DOMException("interrupted", "AbortError"));
  expect(await lease.prepare()).toBe(true);
  companion.play = () => Promise.reject(new Error("No output"));
  await expect(lease.prepare()).rejects.toThrow("No output");
});

it("lets go of a player whose media key fails, and tells it why", async () => {
  const { nowPlaying, press } = fakeNowPlaying();
  // Not an `Error`, so the session reports one of its own.
  const player = source("Rain", { play: () => Promise.reject("odd") });
  const lease = nowPlaying.activate("token", player);
  press("play");
  await expect.poll(() => lease.isCurrent()).toBe(false);
  expect(player.deactivate).toHaveBeenCalledOnce();
  expect(player.onError).toHaveBeenCalledWith(new Error("Native playback could not start."));
});

function elementPlayback() {
  const { nowPlaying } = fakeNowPlaying();
  const element = new Audio();
  const [onPlaying, onError] = [vi.fn(), vi.fn()];
  const playback = createMediaElementPlayback({
    nowPlaying,
    metadata: () => ({ title: "Recent" }),
    bounds: () => ({ start: 2, end: 6 }),
    onPlaying,
    onError,
  });
  playback.attach(element);
  return { nowPlaying, element, playback, onPlaying, onError };
}

it("plays a media element between its bounds", async () => {
  const { element, playback, onPlaying } = elementPlayback();
  // A new element stands at 0, outside the bounds, and so is moved to 2.
  await playback.play();
  expect([element.currentTime, element.paused, onPlaying.mock.lastCall]).toEqual([
    2,
    false,
    [true],
  ]);
  element.currentTime = 6;
  // The end is noticed by this event, not when the time is set.
  element.dispatchEvent(new Event("timeupdate"));
  expect([element.paused, onPlaying.mock.lastCall]).toEqual([true, [false]]);
});

it("takes the session for an element's own controls, and pauses it for the next player", async () => {
  const { nowPlaying, element } = elementPlayback();
  const other = source("Rain");
  nowPlaying.activate("other", other);
  // Bypasses the player's own `play`: the element's event makes it claim the session.
  await element.play();
  expect(other.deactivate).toHaveBeenCalledOnce();
  nowPlaying.activate("other", other);
  expect(element.paused).toBe(true);
});

it("reports an element's failure to start, unless the user has paused meanwhile", async () => {
  const { element, playback, onError } = elementPlayback();
  element.play = () => Promise.reject("odd");
  // Runs up to the element's start before it returns, so the pause comes during the wait.
  const overtaken = playback.play();
  playback.pause();
  await overtaken;
  expect(onError).not.toHaveBeenCalled();
  await playback.play();
  expect(onError).toHaveBeenCalledWith(new Error("Playback could not start."));
  expect(playback.isCurrent()).toBe(false);
});
