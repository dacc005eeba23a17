/*
 * Checks what becomes of a trim edit whose page closes before its save is answered: when a notice
 * goes out, when the edit is kept, and when the window may close. One helper mounts a page,
 * enqueues an edit, closes the page and hands back the held answer. Cases that need the item set
 * its route before giving that answer, because a refusal with the code `invalid_trim` makes the
 * save look the item up.
 */
import { act, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { createMemoryRouter, RouterProvider } from "react-router";
import { expect, it, vi } from "vitest";
import { fakeHost, heldAnswer, refusal } from "../../api/testing/fake-host";
import { sampleTake } from "../../composers/testing/drafts";
import {
  GeneratedAudioPresetGuardProvider,
  usePresetLeaveGuard,
} from "../../page-kit/preset-guard";
import { useTrimSaves } from "./trim-saves";

const SAVE = "PUT /api/samples/a/variations/take-1/trim";
const ITEM = "GET /api/samples/a";
const EDIT = { startFrame: 5, endFrame: 100 };
/**
 * Echoes the trim it is given, since a save counts as failed when the answer's trim differs from
 * the one sent.
 */
const stored = (trim: object) => ({ variation: { trim } });
const outOfBounds = () => refusal(400, "Trim cues are outside the bounds.", "invalid_trim");

/** An edit whose page has closed while its save is out. */
function leaveInMidSave() {
  const save = heldAnswer();
  const host = fakeHost({ [SAVE]: save.wait, "POST /api/notifications": {} });
  let window!: { saves: ReturnType<typeof useTrimSaves>; quit(): Promise<boolean> };
  function Page() {
    window = { saves: useTrimSaves(), quit: usePresetLeaveGuard().requestExternalLeave };
    return null;
  }
  const element = (
    <GeneratedAudioPresetGuardProvider>
      <Page />
    </GeneratedAudioPresetGuardProvider>
  );
  render(<RouterProvider router={createMemoryRouter([{ path: "/", element }])} />);

  const { saves, quit } = window;
  const take = sampleTake({ trim: { startFrame: 0, endFrame: 100 } });
  // Looks the queue up anew: the same queue while its entry lives, but a fresh one at 0–100 once
  // the take is forgotten.
  const queue = () =>
    saves.trimQueueForVariation({ id: "a", projectKind: "sample", title: "Keys" }, take);
  const close = saves.open("a", { onSaved() {}, onFailed() {} });
  void queue().enqueue(EDIT);
  // Closing must follow the enqueue: a settled queue would be forgotten here, while this one
  // outlives its page.
  close();
  return { host, save, queue, quit };
}

const press = async (name: string) => userEvent.click(await screen.findByRole("button", { name }));

it("tells once of a failure after its page has closed, and asks about it before quitting", async () => {
  const { host, save, queue, quit } = leaveInMidSave();
  save.give(refusal(500, "Broken"));
  await waitFor(() => expect(host.sentTo("POST /api/notifications")).toHaveLength(1));

  host.answers[SAVE] = () => refusal(500, "Broken");
  const cancelled = quit();
  await press("Cancel");
  expect(await cancelled).toBe(false);
  // The quit saved and failed again, but the entry was already marked as told, so there is still
  // one notice.
  expect(host.sentTo("POST /api/notifications")).toMatchObject([
    { title: expect.stringContaining("Trim save failed for “Keys”") },
  ]);
  expect(queue().desiredTrim()).toEqual(EDIT);

  const retried = quit();
  await screen.findByRole("alertdialog", { name: "Trim save failed" });
  host.answers[SAVE] = stored;
  await press("Retry trim save");
  expect(await retried).toBe(true);
});

it("keeps a refused trim whose take is still there", async () => {
  const { host, save, queue } = leaveInMidSave();
  // `take-1` is still listed, so the refusal doesn't count as a deleted take.
  host.answers[ITEM] = { project: { variations: [{ id: "take-1" }] } };
  save.give(outOfBounds());
  await waitFor(() => expect(host.sentTo("POST /api/notifications")).toHaveLength(1));
  expect(queue().desiredTrim()).toEqual(EDIT);
});

// Only the last two rows need the item's answer. A 404 on the save itself already means that the
// take is gone.
it.each<[string, object, object?]>([
  ["is stored", stored(EDIT)],
  ["finds its take gone", refusal(404, "Variation not found.")],
  ["is refused for a deleted take", outOfBounds(), { project: { variations: [{ id: "take-2" }] } }],
  ["is refused for a deleted item", outOfBounds(), refusal(404, "Sample not found.")],
])("lets the window close without a word once the save %s", async (_, answer, item = {}) => {
  const { host, save, quit } = leaveInMidSave();
  host.answers[ITEM] = () => item;
  const leaving = quit();
  save.give(answer);
  expect(await leaving).toBe(true);
  expect(host.sentTo("POST /api/notifications")).toEqual([]);
});

it("asks after ten seconds of waiting, and lets the edit be discarded", async () => {
  const { quit } = leaveInMidSave();
  vi.useFakeTimers();
  const leaving = quit();
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  // Real timers must be back before the click, as `userEvent` waits on a timer between its
  // actions.
  vi.useRealTimers();
  await press("Discard");
  expect(await leaving).toBe(true);
});
