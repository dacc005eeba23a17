/*
 * Checks what can be heard when the docked playback runs on a fake audio context and fake media
 * keys. The setup presses play before the playback is docked, so session 1 already carries a wish
 * that docking has to pick up. The test track is trimmed to seconds 2 to 6, which most of the
 * expected numbers below come from. Time moves in two ways: one call advances the audio clock, the
 * other the timers.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { generatedAudioTrimBounds } from "../engine/trim-view";
import { fakeAudioContext } from "../testing/fake-audio-context";
import { fakeNowPlaying } from "../testing/fake-now-playing";
import { previewTrack } from "../testing/tracks";
import { startDockedPlayback } from "./docked-playback";
import { createPersistentPreviewStore } from "./preview-store";

// Store, play controller, trimmed player and engine together, in a window that gets no frames.

beforeEach(() => {
  vi.useFakeTimers();
  // The callback is dropped, so no frame ever comes and the interval has to find the end.
  vi.stubGlobal("requestAnimationFrame", () => 0);
  vi.stubGlobal("cancelAnimationFrame", () => {});
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const track = previewTrack("kick");
/**
 * Advancing by nothing lets waiting promises run on without bringing the next interval nearer.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

function setUp() {
  const system = fakeNowPlaying();
  const audio = fakeAudioContext();
  const store = createPersistentPreviewStore(system);
  const fetchAudio = vi.fn(async (_: AbortSignal) => new ArrayBuffer(44));
  const onError = vi.fn();
  store.toggle(track);
  const dock = async () => {
    const bounds = generatedAudioTrimBounds(track);
    const { context } = audio;
    // Hands over the function that ends the playback, so its interval and subscription go even
    // when a test fails halfway.
    onTestFinished(
      startDockedPlayback({ store, session: 1, bounds, context, fetchAudio, onError }),
    );
    await settle();
  };
  // Cuts off the moment of the start and leaves the offset and, without a loop, the duration: [2,
  // 4] is four seconds from second 2.
  const ranges = () => audio.sounding().map(({ started }) => started?.slice(1));
  return { ...system, ...audio, store, fetchAudio, onError, dock, ranges };
}

it("plays the trimmed part, notices its end, and starts over without fetching again", async () => {
  const { store, dock, ranges, advance, system, fetchAudio } = setUp();
  await dock();
  expect([ranges(), system.playbackState]).toEqual([[[2, 4]], "playing"]);
  // Runs half a second past the four-second trim. The interval then fires once, and the time
  // reported is the trim's end, 6, not 6.5.
  advance(4.5);
  await vi.advanceTimersByTimeAsync(1000);
  expect(store.getSnapshot()).toMatchObject({ active: false, pending: false, currentTime: 6 });
  expect([system.playbackState, vi.getTimerCount()]).toEqual(["paused", 0]);

  store.toggle(track);
  await settle();
  expect(ranges()).toEqual([[2, 4]]);
  expect(fetchAudio).toHaveBeenCalledOnce();
});

it("takes over the seek, volume and repeat that were wished before it was there", async () => {
  const { store, dock, sounding } = setUp();
  store.seek(5);
  store.setVolume(0.25);
  store.toggleLoop();
  await dock();
  // A looping sound is started without a duration and is held by its loop points instead.
  expect(sounding()).toMatchObject([{ started: [100, 5], loopStart: 2, loopEnd: 6 }]);
  expect(sounding()[0]?.level).toBe(0.25);
});

it("obeys the media keys, and resumes where it paused", async () => {
  const { dock, ranges, advance, press, store } = setUp();
  await dock();
  // Media key times count from the trim's start: 1 means second 3. One second later it pauses at
  // 4, with 2 seconds left to play.
  press("seekto", { seekTime: 1 });
  advance(1);
  press("pause");
  expect(ranges()).toEqual([]);
  press("play");
  await settle();
  expect(ranges()).toEqual([[4, 2]]);
  press("stop");
  expect(store.getSnapshot()).toMatchObject({ active: false, currentTime: 2 });
});

it("ends on a seek to the end, but starts over when it repeats", async () => {
  const { store, dock, ranges } = setUp();
  await dock();
  store.toggleLoop();
  store.seek(6);
  // Repeating, a seek to the end wraps to second 2 and plays on without a duration.
  expect(ranges()).toEqual([[2]]);
  store.toggleLoop();
  store.seek(6);
  expect([ranges(), store.getSnapshot().active]).toEqual([[], false]);
  // Switching repeat on after the end must not bring the sound back, since nothing is playing any
  // more.
  store.toggleLoop();
  expect(ranges()).toEqual([]);
});

it.each([
  { toggles: 1, heard: [] },
  { toggles: 2, heard: [[2, 4]] },
  { toggles: 3, heard: [] },
])("lets the last of $toggles quick presses win", async ({ toggles, heard }) => {
  // The presses come after each step of the way from the fetch to the sound.
  for (let steps = 0; steps < 25; steps++) {
    const { store, dock, ranges, onError } = setUp();
    const docking = dock();
    for (let step = 0; step < steps; step++) await Promise.resolve();
    // These presses add to the one in the setup, so an odd number ends in silence and an even one
    // in sound.
    for (let toggle = 0; toggle < toggles; toggle++) store.toggle(track);
    await docking;
    await settle();
    expect(ranges(), `after ${steps} steps`).toEqual(heard);
    expect(store.getSnapshot()).toMatchObject({ active: heard.length > 0, pending: false });
    expect(onError).toHaveBeenLastCalledWith(null);
  }
});

it("says why audio could not be had, and ends the wait", async () => {
  const { store, dock, fetchAudio, onError } = setUp();
  fetchAudio.mockRejectedValue(new Error("Failed to fetch variation audio (404)"));
  await dock();
  expect(onError).toHaveBeenLastCalledWith("Failed to fetch variation audio (404)");
  expect(store.getSnapshot()).toMatchObject({ failed: true, active: false, pending: false });
});
