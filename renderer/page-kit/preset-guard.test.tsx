/*
 * Renders the guard's provider on a single memory-router page with a fake host, and tries three
 * ways to leave: a route change, a replacement of the loaded preset and a leave request from the
 * window. A test opens the page, makes a request by its kind, clicks an answer in the dialog, then
 * reads whether the request went on. Navigations show their result in the router's path, while the
 * other two also report a boolean that collects in `outcomes`. The table-driven tests cover the
 * answers and the clashes between requests; the later ones cover overtaking navigations, failed
 * saves, history and blocked work.
 */
import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { StrictMode } from "react";
import { createMemoryRouter, type InitialEntry, RouterProvider } from "react-router";
import { expect, it, vi } from "vitest";
import type { MainWindowLeaveHandler } from "../../shared/bridge";
import { fakeHost, heldAnswer } from "../api/testing/fake-host";
import { BYPASS_PRESET_GUARD_STATE } from "./leave-guard";
import { GeneratedAudioPresetGuardProvider, usePresetLeaveGuard } from "./preset-guard";

/** A page at "/here" whose composer has the preset "p" loaded. */
function openGuardedPage({ dirty = true, before = "/before" as InitialEntry } = {}) {
  // Filled in by the provider's effect while `render` runs, so it may be called only after that.
  let askToLeave!: MainWindowLeaveHandler;
  fakeHost(
    {},
    {
      onMainWindowLeaveRequested(handler) {
        askToLeave = handler;
        return () => {};
      },
    },
  );
  // Taken from the page's latest render, which is how the tests reach the same guard as the
  // provider.
  let guard!: ReturnType<typeof usePresetLeaveGuard>;
  function Page() {
    guard = usePresetLeaveGuard();
    return null;
  }
  const element = (
    <GeneratedAudioPresetGuardProvider>
      <Page />
    </GeneratedAudioPresetGuardProvider>
  );
  // The memory router starts at the last entry, "/here", so `navigate(-1)` leads to `before`. The
  // "*" route matches every path, which keeps the provider and its guard mounted when the location
  // changes.
  const router = createMemoryRouter([{ path: "*", element }], {
    initialEntries: [before, "/here"],
  });
  render(<RouterProvider router={router} />, { wrapper: StrictMode });

  // `save` returns undefined unless a test changes it, which counts as a save that worked.
  const session = { presetId: "p", presetName: "Keys", dirty, save: vi.fn(), detach: vi.fn() };
  guard.registerSession(() => session);
  const replace = vi.fn();
  const path = () => router.state.location.pathname;
  // Holds settled answers only: a request that still waits for the user adds nothing, so an empty
  // list means "not decided yet".
  const outcomes: unknown[] = [];
  const note = (decision: boolean | Promise<boolean>) =>
    void Promise.resolve(decision).then((outcome) => outcomes.push(outcome));

  // Each kind pairs the way to ask with the sign that it went through. Replacements note their
  // answer in the same list as quits, so read `wentOn("quit")` only where no replacement was let
  // through.
  const requests = {
    navigation: { make: () => void router.navigate("/there"), wentOn: () => path() === "/there" },
    replacement: {
      make: () => note(guard.requestReplacement(replace)),
      wentOn: () => replace.mock.calls.length > 0,
    },
    quit: { make: () => note(askToLeave("quit")), wentOn: () => outcomes.includes(true) },
  };
  return {
    router,
    guard,
    session,
    path,
    outcomes,
    // The async `act` lets effects and promises run, so the dialog is on screen by the time a test
    // looks for it.
    request: (kind: Kind) => act(async () => requests[kind].make()),
    wentOn: (kind: Kind) => requests[kind].wentOn(),
  };
}

const KINDS = ["navigation", "replacement", "quit"] as const;
type Kind = (typeof KINDS)[number];

/**
 * Matching the preset's name in the title tells this dialog from the one about unsaved trims,
 * which is an alert dialog too.
 */
const isAsking = () => screen.queryByRole("alertdialog", { name: /“Keys”/ }) !== null;
const answer = (name: string) => userEvent.click(screen.getByRole("button", { name }));

// Three kinds times three choices make nine cases.
it.each(KINDS.flatMap((kind) => ["Save", "Discard", "Cancel"].map((choice) => ({ kind, choice }))))(
  "$choice decides a $kind",
  async ({ kind, choice }) => {
    const page = openGuardedPage();
    await page.request(kind);
    expect(page.wentOn(kind)).toBe(false);
    await answer(choice);

    expect(isAsking()).toBe(false);
    expect(page.wentOn(kind)).toBe(choice !== "Cancel");
    expect(page.session.save).toHaveBeenCalledTimes(choice === "Save" ? 1 : 0);
    // Only a navigation that goes on detaches the session. A replacement or a quit that is let
    // through leaves `detach` uncalled.
    const letsGo = kind === "navigation" && choice !== "Cancel";
    expect(page.session.detach).toHaveBeenCalledTimes(letsGo ? 1 : 0);
  },
);

it.each(KINDS)("asks nothing about a %s when nothing has changed", async (kind) => {
  const page = openGuardedPage({ dirty: false });
  await page.request(kind);
  expect([isAsking(), page.wentOn(kind)]).toEqual([false, true]);
});

it.each<[Kind, Kind]>([
  ["navigation", "quit"],
  ["navigation", "replacement"],
  ["quit", "navigation"],
  ["replacement", "navigation"],
])("while it asks about a %s, it refuses a %s", async (first, second) => {
  const page = openGuardedPage();
  await page.request(first);
  await page.request(second);
  // A refused replacement or quit is answered false at once. A refused navigation reports nothing,
  // and the first request is still waiting, so the list is empty then.
  expect(page.outcomes).toEqual(second === "navigation" ? [] : [false]);
  await answer("Discard");
  expect([page.wentOn(first), page.wentOn(second), isAsking()]).toEqual([true, false, false]);
});

it("leads to where the user was going when the question opened", async () => {
  const page = openGuardedPage();
  await page.request("navigation");
  // This second navigation is turned away while the question is open, and must not become the new
  // target: discarding still leads to "/there".
  await act(() => page.router.navigate("/elsewhere"));
  await answer("Discard");
  expect([page.path(), isAsking()]).toEqual(["/there", false]);
});

it.each([false, true])(
  "drops its question when an accepted take overtakes the navigation, while saving: %s",
  async (whileSaving) => {
    const page = openGuardedPage();
    const saved = heldAnswer<void>();
    // The save stays pending until `give`, so that the other navigation can arrive in the middle
    // of it.
    page.session.save.mockImplementation(saved.wait);
    await page.request("navigation");
    if (whileSaving) await answer("Save");

    // The state names the loaded preset "p", which lets this navigation pass even though the
    // session is dirty and a question is open.
    const state = { preserveGeneratedAudioPresetId: "p" };
    await act(() => page.router.navigate("/take", { state }));
    // Lets the save end after the page has moved on. If the dropped question still acted on that,
    // the path would become "/there" or the session would be detached.
    await act(async () => saved.give());
    expect([page.path(), isAsking()]).toEqual(["/take", false]);
    expect(page.session.detach).not.toHaveBeenCalled();
  },
);

it("keeps asking, and the host waiting, while saving fails", async () => {
  const page = openGuardedPage();
  // Fails the first save only; the second falls back to the plain mock and succeeds.
  page.session.save.mockRejectedValueOnce(new Error("Sample preset not found."));
  await page.request("quit");
  // The second quit joins the open question instead of being refused, so one answer settles both,
  // as the two `true` outcomes at the end show.
  await page.request("quit");
  await answer("Save");
  // Escape must neither close the dialog nor count as a cancel, so the error is still there and no
  // outcome has been noted.
  await userEvent.keyboard("{Escape}");
  expect(screen.getByRole("alert").textContent).toBe("Sample preset not found.");
  expect(page.outcomes).toEqual([]);

  await answer("Save");
  expect(page.outcomes).toEqual([true, true]);
});

it.each([
  { state: BYPASS_PRESET_GUARD_STATE, passes: true },
  { state: { preserveGeneratedAudioPresetId: "p" }, passes: true },
  { state: { preserveGeneratedAudioPresetId: "other" }, passes: false },
])("a navigation with $state passes: $passes, but going back to one never", async (row) => {
  const page = openGuardedPage({ before: { pathname: "/before", state: row.state } });
  // Going back to an entry asks even if its stored state would let a new navigation pass. `answer`
  // throws when there is no dialog, so the next line also proves that the question came up.
  await act(() => page.router.navigate(-1));
  await answer("Cancel");

  await act(() => page.router.navigate("/there", { state: row.state }));
  expect([page.wentOn("navigation"), isAsking()]).toEqual([row.passes, !row.passes]);
  expect(page.session.detach).not.toHaveBeenCalled();
});

it.each([true, false])(
  "going back to another take of the page asks if dirty: %s",
  async (dirty) => {
    // Same path as the current page, but another search and a state that would let a push pass.
    // Dirty work still brings up the question; without changes the step back goes through and
    // keeps the session attached.
    const before = { pathname: "/here", search: "?variation=1", state: BYPASS_PRESET_GUARD_STATE };
    const page = openGuardedPage({ dirty, before });
    await act(() => page.router.navigate(-1));
    expect(isAsking()).toBe(dirty);
    expect(page.session.detach).not.toHaveBeenCalled();
  },
);

it("refuses everything without a question until critical work has ended", async () => {
  // The session is clean, so a refusal here can come only from the running work.
  const page = openGuardedPage({ dirty: false });
  const work = heldAnswer<string>();
  const run = page.guard.runWithNavigationBlocked(work.wait);
  for (const kind of KINDS) await page.request(kind);
  expect([isAsking(), ...KINDS.map(page.wentOn)]).toEqual([false, false, false, false]);

  work.give("done");
  // Waiting for `run` makes sure that the block has been lifted before the next navigation, and
  // that the work's own result is handed through.
  expect(await run).toBe("done");
  await page.request("navigation");
  expect(page.path()).toBe("/there");
});
