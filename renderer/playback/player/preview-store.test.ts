/*
 * Checks the store without any sound: the tests play the docked player's part by reporting,
 * finishing and attaching under a session number. Numbers begin at 1 with the first start, so a
 * literal session in a call tells which start it speaks for. The last test covers the rule for the
 * routes that keep the player.
 */
import { expect, it, vi } from "vitest";
import { fakeNowPlaying } from "../testing/fake-now-playing";
import { previewTrack } from "../testing/tracks";
import { isPersistentPlayerRoute } from "./persistent-preview";
import { createPersistentPreviewStore } from "./preview-store";

const [kick, snare, hat] = [previewTrack("kick"), previewTrack("snare"), previewTrack("hat")];

function setUp() {
  const system = fakeNowPlaying();
  return { ...system, store: createPersistentPreviewStore(system) };
}

it("resumes a renamed track in its session, and starts a retrimmed one anew", () => {
  const { store } = setUp();
  store.toggle(kick);
  store.toggle(kick);
  expect(store.getSnapshot()).toMatchObject({ session: 1, active: false, pending: false });
  // A new title is still the same track, so the session stays 1. The changed trim below makes it
  // another one, which opens session 2 at its own start, second 3.
  store.toggle({ ...kick, title: "Boom" });
  expect(store.getSnapshot()).toMatchObject({ session: 1, active: true, track: { title: "Boom" } });
  store.toggle({ ...kick, trim: { startFrame: 3000, endFrame: 6000 } });
  expect(store.getSnapshot()).toMatchObject({ session: 2, active: true, currentTime: 3 });
});

it("ignores everything that the player of an old session says late", async () => {
  const { store } = setUp();
  const [pauseOld, pauseLate] = [vi.fn(), vi.fn()];
  store.toggle(kick);
  store.attachPlayer(1, pauseOld, () => 0);
  // Not awaited yet, so that the next track takes over while the preparation is under way, and the
  // answer has to be no.
  const preparing = store.preparePlayback(1);
  store.toggle(snare);
  expect(pauseOld).toHaveBeenCalledOnce();

  const before = store.getSnapshot();
  store.report(1, { failed: true, active: false, currentTime: 5 });
  store.finish(1);
  store.attachPlayer(1, pauseLate, () => 0);
  expect(await preparing).toBe(false);
  // Compares identity, so even a write that changed no value would be noticed if it made a new
  // object.
  expect(store.getSnapshot()).toBe(before);
  store.close();
  expect(pauseLate).not.toHaveBeenCalled();
});

it("keeps the media keys through a report of no failure, and gives them up with a failure", async () => {
  const { store, system } = setUp();
  store.toggle(kick);
  store.report(1, { failed: false });
  expect(await store.preparePlayback(1)).toBe(true);
  store.report(1, { failed: true });
  expect(system.metadata).toBeNull();
  // After a failure the toggle opens a new session instead of resuming the old one.
  store.toggle(kick);
  expect(store.getSnapshot()).toMatchObject({ session: 2, failed: false, pending: true });
});

it("walks through a playlist by its end and by the media keys, and rests after the last", () => {
  const { store, press, handlers } = setUp();
  // Repeat is switched on so that the playlist can be seen to switch it off; a repeating track
  // would never reach its end and move on.
  store.toggleLoop();
  store.playPlaylist("mix", [kick, snare, hat]);
  expect([store.getSnapshot().loop, handlers.has("previoustrack")]).toEqual([false, false]);
  // The end of session 1 starts the second track as session 2, and the media key the third as
  // session 3. That one has no successor, so its end only brings rest.
  store.finish(1);
  press("nexttrack");
  expect([handlers.has("previoustrack"), handlers.has("nexttrack")]).toEqual([true, false]);
  store.finish(3);
  expect(store.getSnapshot()).toMatchObject({ track: hat, queueIndex: 2, active: false });
});

it("follows the changes of the playlist that plays", () => {
  const { store } = setUp();
  store.playPlaylist("mix", [kick, snare], 1);
  store.updatePlaylist("another", []);
  // The playing track moves from index 1 to 0 because the one before it is gone, and it plays on.
  // The update of another playlist above changes nothing.
  store.updatePlaylist("mix", [snare, hat]);
  store.refreshTrack({ ...snare, title: "Clap" });
  expect(store.getSnapshot()).toMatchObject({ queueIndex: 0, queue: [{ title: "Clap" }, hat] });
  // The playing track is no longer in the list, so the player closes, which raises the session to
  // 2.
  store.updatePlaylist("mix", [hat]);
  expect(store.getSnapshot()).toMatchObject({ track: null, session: 2, playlistId: null });
});

it("clamps seeks and volume, and keeps the volume when it closes", () => {
  const { store } = setUp();
  store.toggle(kick);
  for (const time of [-5, 0, Number.NaN]) store.seek(time);
  // Both -5 and 0 are clamped to the trim's start but count as two requests, while the one that is
  // not a number does not count.
  expect(store.getSnapshot().seek).toEqual({ time: 2, revision: 2 });
  for (const volume of [-1, Number.NaN]) store.setVolume(volume);
  store.close();
  expect(store.getSnapshot()).toMatchObject({ volume: 0, track: null, seek: null });
});

it("keeps the player on list pages and not where something is made or edited", () => {
  const kept = ["/", "/samples/", "/settings", "/projects/abc/"];
  const closed = ["/projects/abc/edit", "/samples/x/editor", "/songs/create", "/onboarding"];
  // Filtering both lists together has to leave exactly the first.
  expect([...kept, ...closed].filter(isPersistentPlayerRoute)).toEqual(kept);
});
