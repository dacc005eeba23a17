/*
 * Runs the library pages in a DOM against a fake host, with the clock stopped before each test,
 * and checks what the user sees and which requests leave. Most tests set the host's answers, mount
 * a page with `show`, act on it through the small helpers and let time pass with `passTime`. An
 * answer that is held lets a test look at the page between a request and its response. SAMPLES is
 * shared, so a change to its titles, order or states shifts the expectations of many tests.
 */
import { act, fireEvent, render, screen, within } from "@testing-library/react";
import { type ComponentType, Profiler, StrictMode } from "react";
import { createMemoryRouter, RouterProvider } from "react-router";
import { beforeEach, expect, it, vi } from "vitest";
import type { FileExportResult } from "../../shared/exports";
import { toProjectSummary } from "../api/generated-audio-views";
import { sampleSummary } from "../api/testing/api-projects";
import { fakeHost, heldAnswer, refusal } from "../api/testing/fake-host";
import { passTime, stopTime } from "../api/testing/pass-time";
import { sampleTake } from "../composers/testing/drafts";
import { useTrimSaves } from "../editor/trim/trim-saves";
import { PersistentPreviewContext } from "../playback/player/persistent-preview";
import { createPersistentPreviewStore } from "../playback/player/preview-store";
import { fakeNowPlaying } from "../playback/testing/fake-now-playing";
import { Creations } from "./generated-library";
import { GeneratedAudioLibraryCard } from "./library-card";
import { libraryCardItemsFromProjects } from "./library-card-items";
import { EffectsPage, InstrumentsPage } from "./library-pages";

beforeEach(stopTime);

const LIST = "GET /api/samples";
const SAMPLES = [
  sampleSummary("Kick", {}, { playbackIntent: "one-shot" }),
  sampleSummary("Keys", { variationCount: 8 }),
  sampleSummary("Pad", { officialVariationId: null, status: "failed" }),
];

/**
 * One object for all renders, so the `hero` prop keeps its identity from one render to the next.
 */
const NO_HERO = { current: null };
const Samples = () => <Creations kind="sample" hero={NO_HERO} />;

/**
 * Mounts the page under StrictMode in a memory router and lets the first answers arrive before it
 * returns. The Profiler calls `onRender` for every commit inside the page, the first ones
 * included, so a test that counts must clear the mock first.
 */
async function show(Page: ComponentType) {
  const onRender = vi.fn();
  const element = (
    <Profiler id="page" onRender={onRender}>
      <Page />
    </Profiler>
  );
  render(<RouterProvider router={createMemoryRouter([{ path: "/", element }])} />, {
    wrapper: StrictMode,
  });
  await passTime();
  return { onRender };
}

/**
 * Reads the headings in document order, so comparing with an array checks the order of the cards
 * as well as their presence.
 */
const titles = () => [...document.querySelectorAll("li h3")].map(({ textContent }) => textContent);
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));
const search = (value: string) =>
  fireEvent.change(screen.getByRole("searchbox"), { target: { value } });

/**
 * Opens the card's menu with the Enter key, clicks the entry, then lets the promises of that
 * action settle.
 */
async function choose(title: string, entry: string) {
  fireEvent.keyDown(screen.getByRole("button", { name: `Open options for ${title}` }), {
    key: "Enter",
  });
  fireEvent.click(screen.getByRole("menuitem", { name: entry }));
  await passTime();
}

it("takes the loading cards away, also when one of them appears in the same moment", async () => {
  fakeHost({ [LIST]: { samples: SAMPLES } });
  await show(Samples);
  const loading = screen.getByRole("status", { name: "Loading samples" });
  // The outer `act` holds back the flush, so the second event arrives while the loading cards are
  // still in the page. The skeleton's event bubbles up through the same status element.
  act(() => {
    fireEvent.animationEnd(loading);
    fireEvent.animationEnd(loading.querySelector("[data-slot=skeleton]") as Element);
  });
  expect(loading.isConnected).toBe(false);
});

it("searches and filters, and takes the search as it was typed", async () => {
  fakeHost({ [LIST]: { samples: SAMPLES } });
  await show(Samples);
  // A `getBy` query throws when nothing matches, so such a line is an assertion by itself.
  screen.getByRole("link", { name: "Open failed sample" });
  search("K");
  expect(titles()).toEqual(["Kick", "Keys"]);
  press("Loop");
  screen.getByRole("heading", { name: "Loop" });
  expect(titles()).toEqual(["Keys"]);
  // The leading space stays part of the query. The searched text begins with the title, so no
  // space stands before “keys” and nothing matches.
  search(" keys");
  screen.getByText("Nothing found");
});

it("has its own words for each way of being empty", async () => {
  fakeHost({ "GET /api/tones": { tones: [] } });
  await show(() => <Creations kind="tone" hero={NO_HERO} />);
  screen.getByText("No generated tones yet");
  press("Alarms");
  screen.getByText("No alarms found");
  search("x");
  screen.getByText("Try another search or collection.");
});

it("keeps its cards while the host is away, and renders nothing for an answer without news", async () => {
  const host = fakeHost({ [LIST]: () => refusal(503, "Starting.") });
  const { onRender } = await show(Samples);
  expect(screen.getByRole("alert").textContent).toBe("Starting.");
  expect(screen.queryByText(/No generated/)).toBeNull();

  // Answers are looked up by route, so replacing the entry changes what the next refresh receives.
  host.answers[LIST] = { samples: SAMPLES };
  await passTime(2000);
  expect(screen.queryByRole("alert")).toBeNull();
  // The render that brought the cards is forgotten here. What counts is the following refresh,
  // which gets the same samples again.
  onRender.mockClear();
  await passTime(2000);
  expect(onRender).not.toHaveBeenCalled();

  // `fetch` itself rejects with a TypeError when no response comes. The three cards stay, since a
  // failed refresh replaces only the error.
  host.answers[LIST] = () => Promise.reject(new TypeError("Failed to fetch"));
  await passTime(2000);
  expect([screen.getByRole("alert").textContent, titles().length]).toEqual([
    "Tolmira isn’t responding right now.",
    3,
  ]);
});

it("hides an item while it is being deleted, and brings it back when the host refuses", async () => {
  const deletion = heldAnswer<Response>();
  fakeHost({ [LIST]: { samples: SAMPLES }, "DELETE /api/samples/Keys": deletion.wait });
  await show(Samples);
  await choose("Keys", "Delete");
  const question = screen.getByRole("alertdialog", { name: "Delete “Keys”?" });
  within(question).getByText(/removes its 8 variations and their generation history/);
  press("Delete sample");
  // Long enough for a refresh whose answer still contains Keys, so the card must be held back by
  // the page itself.
  await passTime(2000);
  expect(titles()).toEqual(["Kick", "Pad"]);

  deletion.give(refusal(409, "Stop the generation first."));
  await passTime();
  expect(screen.getByRole("alert").textContent).toBe("Stop the generation first.");
  // Refreshes succeed during these nine seconds, yet the message stays, because a deletion's error
  // has its own ten seconds. The last second below completes them.
  await passTime(9000);
  expect(titles()).toEqual(["Kick", "Keys", "Pad"]);
  screen.getByText("Stop the generation first.");
  await passTime(1000);
  expect(screen.queryByRole("alert")).toBeNull();
});

it("closes the player on an item that was started while it was being deleted", async () => {
  const deletion = heldAnswer<object>();
  fakeHost({ [LIST]: { samples: SAMPLES }, "DELETE /api/samples/Keys": deletion.wait });
  // Made outside the page so that the test can read which track the player holds.
  const store = createPersistentPreviewStore(fakeNowPlaying());
  await show(() => (
    <PersistentPreviewContext value={store}>
      <Samples />
    </PersistentPreviewContext>
  ));
  await choose("Keys", "Delete");
  press("Delete sample");
  await passTime();
  // The card can still be pressed: it leaves with the next refresh or with the deletion's answer,
  // and neither has come.
  press("Play Keys");
  expect(store.getSnapshot().track?.title).toBe("Keys");

  deletion.give({ deleted: true });
  await passTime();
  expect(store.getSnapshot().track).toBeNull();
});

it("copies a prompt, and says so only when it was copied", async () => {
  // Only the first call is rejected, so copying from Kick fails and copying from Keys succeeds.
  // The two notices are expected in that order.
  const writeClipboardText = vi.fn(async () => {}).mockRejectedValueOnce(new Error("Denied"));
  const host = fakeHost(
    { [LIST]: { samples: SAMPLES }, "POST /api/notifications": {} },
    { writeClipboardText },
  );
  await show(Samples);
  await choose("Kick", "Copy prompt");
  await choose("Keys", "Copy prompt");
  expect(writeClipboardText).toHaveBeenLastCalledWith("a prompt for Keys");
  expect(host.sentTo("POST /api/notifications")).toMatchObject([
    { level: "error", title: "Couldn’t copy prompt" },
    { level: "info", title: "Prompt copied" },
  ]);
});

it("exports cards side by side, each once at a time, and none without audio", async () => {
  // Both exports wait for this one answer, so they are under way at the same time.
  const answer = heldAnswer<FileExportResult>();
  const exportGeneratedAudio = vi.fn(answer.wait);
  fakeHost({ [LIST]: { samples: SAMPLES } }, { exportGeneratedAudio });
  await show(Samples);
  await choose("Kick", "Export WAV…");
  await choose("Keys", "Export WAV…");
  // Neither entry may start an export: Kick's is still running and Pad has no official variation.
  // The menu stays open after such a click, so Escape closes it before the next card's menu is
  // opened.
  for (const [title, entry] of [
    ["Kick", "Exporting…"],
    ["Pad", "Export WAV…"],
  ] as const) {
    await choose(title, entry);
    fireEvent.keyDown(screen.getByRole("menu"), { key: "Escape" });
    await passTime();
  }
  expect(exportGeneratedAudio).toHaveBeenCalledTimes(2);

  // Ends both running exports, after which Kick can be exported again, as the third call.
  answer.give({ status: "cancelled" });
  await passTime();
  await choose("Kick", "Export WAV…");
  expect(exportGeneratedAudio).toHaveBeenCalledTimes(3);
});

const TRIM = { startFrame: 5, endFrame: 100 };
const SAVE_FAILURES = [
  "Trim save failed for “Kick”. Open it to try again.",
  "Couldn’t save the trim. Try again.",
];

// Each row gives the host's answer to the held trim save and the steps expected after it. When the
// save is refused, two notices appear and no export takes place.
it.each([
  ["stored", { variation: { trim: TRIM } }, ["exported"]],
  ["refused", refusal(500, "Broken"), SAVE_FAILURES],
])("waits with a card's export until an edited trim is %s", async (_, answer, outcome) => {
  const save = heldAnswer<object>();
  // Exports and notices go into one list, which shows their order. `push` returns the new length,
  // at least 1, so `&& {}` hands the host an empty object as its answer.
  const steps: string[] = [];
  fakeHost(
    {
      [LIST]: { samples: SAMPLES },
      "PUT /api/samples/Kick/variations/variation-Kick/trim": save.wait,
      "POST /api/notifications": ({ title }: { title: string }) => steps.push(title) && {},
    },
    {
      async exportGeneratedAudio() {
        steps.push("exported");
        return { status: "cancelled" };
      },
    },
  );
  // A hook can run only inside a component, so the page below passes its result out to the test.
  let saves!: ReturnType<typeof useTrimSaves>;
  await show(() => {
    saves = useTrimSaves();
    return <Samples />;
  });
  const take = sampleTake({ id: "variation-Kick", trim: { startFrame: 0, endFrame: 100 } });
  const item = { id: "Kick", projectKind: "sample", title: "Kick" } as const;
  // Not awaited, because the save is held until `give` and waiting here would block the test.
  void saves.trimQueueForVariation(item, take).enqueue(TRIM);

  await choose("Kick", "Export WAV…");
  expect(steps).toEqual([]);
  save.give(answer);
  await passTime();
  expect(steps).toEqual(outcome);
  saves.forget(take.id);
});

it("draws only a few cards of a long list", async () => {
  fakeHost({ [LIST]: { samples: Array.from({ length: 500 }, (_, n) => sampleSummary(`${n}`)) } });
  await show(Samples);
  expect(titles().length).toBeLessThan(20);
});

it("offers a card in a picker only when it can play, without link or menu", async () => {
  const items = libraryCardItemsFromProjects(SAMPLES.map((it) => toProjectSummary("sample", it)));
  const onPick = vi.fn();
  await show(() =>
    items.map((item) => <GeneratedAudioLibraryCard key={item.id} item={item} pick={{ onPick }} />),
  );
  // Pad has no official variation, so only the press on Kick may reach `onPick`.
  press("Select Pad");
  press("Select Kick");
  expect(onPick).toHaveBeenCalledOnce();
  expect([screen.queryByRole("link"), screen.queryByRole("button", { name: /options/ })]).toEqual([
    null,
    null,
  ]);
});

it("passes on why an instrument does not open", async () => {
  const openInstrumentWindow = vi.fn(() => Promise.reject(new Error("Not in this version.")));
  const host = fakeHost({ "POST /api/notifications": {} }, { openInstrumentWindow });
  await show(InstrumentsPage);
  expect(screen.queryByText("Vorel")).toBeNull();
  press("Open Collider instrument by Google Labs");
  await passTime();
  expect(openInstrumentWindow).toHaveBeenCalledWith("collider");
  expect(host.sentTo("POST /api/notifications")).toMatchObject([{ title: "Not in this version." }]);
});

it("puts a demonstration effect first among one's own creations", async () => {
  await show(EffectsPage);
  search("ember");
  fireEvent.change(screen.getByLabelText("Describe what to generate"), {
    target: { value: "  dusty   spring reverb for drums" },
  });
  press("Generate");
  // The title is made of the prompt's first four words, with the extra spaces gone and the first
  // letter raised.
  expect(titles()).toEqual(["Dusty spring reverb for", "Glass Cathedral"]);
  // Focus moves to the message.
  expect(document.activeElement?.textContent).toBe("Generated and added to My creations.");
});
