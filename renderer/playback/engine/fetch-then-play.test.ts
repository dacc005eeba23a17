/*
 * Drives the fetch, load and play sequence with mocks that succeed unless a test changes them. The
 * tests check a retry after a failure and a stop during the fetch or the start.
 */
import { expect, it, vi } from "vitest";
import { createFetchThenPlay } from "./fetch-then-play";

function setUp() {
  const options = {
    fetchAudio: vi.fn(async (_: AbortSignal) => new Blob()),
    loadAudio: vi.fn(async () => {}),
    play: vi.fn(async () => {}),
    pause: vi.fn(),
    onPendingChange: vi.fn(),
    onActiveChange: vi.fn(),
    onError: vi.fn(),
  };
  return { ...options, controller: createFetchThenPlay(options) };
}

it("fetches anew after a load that failed", async () => {
  const { controller, loadAudio, fetchAudio, play, onError } = setUp();
  // An empty message makes the controller fall back to its own text.
  loadAudio.mockRejectedValueOnce(new Error(""));
  await controller.play();
  expect(onError).toHaveBeenLastCalledWith("Failed to play generated audio.");
  await controller.play();
  // Two fetches but one play: the first attempt ended at its load.
  expect([fetchAudio.mock.calls.length, play.mock.calls.length]).toEqual([2, 1]);
  expect(onError).toHaveBeenLastCalledWith(null);
});

it("aborts the fetch of a play that is stopped, and calls that no failure", async () => {
  const { controller, fetchAudio, onError, onPendingChange } = setUp();
  // Settles by the abort alone and rejects with an event, so it is the ended attempt that keeps
  // the error quiet.
  fetchAudio.mockImplementation(
    (signal) => new Promise((_, reject) => signal.addEventListener("abort", reject)),
  );
  const playing = controller.play();
  controller.stop();
  await playing;
  expect(onError.mock.calls).toEqual([[null]]);
  expect(onPendingChange).toHaveBeenLastCalledWith(false);
});

it("silences a start that comes after the stop", async () => {
  const { controller, play, pause } = setUp();
  let sounding = false;
  pause.mockImplementation(() => {
    sounding = false;
  });
  play.mockImplementation(async () => {
    // Stops while the start is under way, then sounds all the same.
    controller.stop();
    sounding = true;
  });
  await controller.play();
  expect(sounding).toBe(false);
});
