import { fireEvent, render, screen } from "@testing-library/react";
import { beforeEach, expect, it } from "vitest";
import { GIB } from "../../shared/byte-units";
import type { UpdateState } from "../../shared/updates";
import { fakeHost, refusal } from "../api/testing/fake-host";
import { passTime, stopTime } from "../api/testing/pass-time";
import { AppUpdatesProvider } from "./app-updates";

const STATUS = "GET /api/updates";
const release = { version: "0.4.0", notes: "", bytes: GIB - 1 };

beforeEach(() => {
  sessionStorage.clear();
  stopTime();
});

function update(change: Partial<UpdateState>): UpdateState {
  const nothing = { release: null, progress: null, error: null, checkedAt: null };
  return { status: "idle", currentVersion: "0.3.1", dialogRequest: 0, ...nothing, ...change };
}

async function showPage() {
  const page = render(<AppUpdatesProvider>The page</AppUpdatesProvider>);
  await passTime();
  return page;
}

const isOpen = () => screen.queryByRole("dialog") !== null;

it.each<[Partial<UpdateState>, Partial<UpdateState>, boolean]>([
  [{ dialogRequest: 1 }, { dialogRequest: 2 }, true],
  [{ dialogRequest: 2 }, { dialogRequest: 2, status: "current" }, false],
  [{ status: "installing" }, { status: "downloaded" }, true],
  [{ status: "downloading" }, { status: "downloaded" }, false],
  [{ status: "checking" }, { status: "available", release }, false],
])("after %j, %j opens the dialog: %s", async (first, second, opens) => {
  const host = fakeHost({ [STATUS]: update(first) });
  await showPage();
  if (isOpen()) fireEvent.click(screen.getByText("Close"));
  host.answers[STATUS] = update(second);
  await passTime(5000);
  expect(isOpen()).toBe(opens);
});

it("doesn't open again for the same request after a reload", async () => {
  fakeHost({ [STATUS]: update({ dialogRequest: 1 }) });
  const page = await showPage();
  expect(isOpen()).toBe(true);
  page.unmount();
  await showPage();
  expect(isOpen()).toBe(false);
});

it.each<[Partial<UpdateState>, string, string[]]>([
  [{ status: "disabled" }, "installed Apple Silicon app", ["Close"]],
  [{ status: "error" }, "checks automatically", ["Close", "Check for updates"]],
  [{ status: "error", release }, "0.4.0 · 1024 MB", ["Later", "Download update"]],
  [
    { status: "available", release: { ...release, bytes: GIB } },
    "1.0 GB",
    ["Later", "Download update"],
  ],
  [{ status: "downloading", release, progress: 41.9 }, "41%", ["Later", "Cancel download"]],
])("offers the right step for %j", async (state, text, buttons) => {
  fakeHost({ [STATUS]: update({ ...state, dialogRequest: 1 }) });
  await showPage();
  expect(screen.getByRole("dialog").textContent).toContain(text);
  expect(screen.getAllByRole("button").map((button) => button.textContent)).toEqual(buttons);
});

it("steps aside for a restart, and comes back with the reason when that is refused", async () => {
  fakeHost({
    [STATUS]: update({ status: "downloaded", release, dialogRequest: 1 }),
    "POST /api/updates/install": () => refusal(409, "An export is running."),
  });
  await showPage();
  fireEvent.click(screen.getByText("Restart and Update"));
  expect(isOpen()).toBe(false);
  await passTime();
  expect(screen.getByRole("alert").textContent).toBe("An export is running.");
});

it("isn't made to cancel its download by the second click of the one that began it", async () => {
  const host = fakeHost({ [STATUS]: update({ status: "downloading", release, dialogRequest: 1 }) });
  await showPage();
  fireEvent.click(screen.getByText("Cancel download"), { detail: 2 });
  await passTime();
  expect(host.sentTo("POST /api/updates/cancel")).toEqual([]);
});
