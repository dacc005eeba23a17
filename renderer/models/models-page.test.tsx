/*
 * Exercises the whole models page against a fake host, from the catalog answer to the buttons in
 * the dialog. A table covers how model state and account combine into a badge and a set of
 * actions. The other tests cover filtering, and answers that come late or are refused, by
 * replacing or holding single host answers after the page has rendered. Helpers build a small
 * model, render the page and press buttons by name.
 */
import { render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it } from "vitest";
import type { HuggingFaceStatus, ModelDownloadStatus, ModelView } from "../../shared/models";
import { DEFAULT_APP_SETTINGS } from "../api/settings-client";
import { fakeHost, heldAnswer, refusal } from "../api/testing/fake-host";
import { AppSettingsProvider } from "../page-kit/app-settings";
import { TooltipProvider } from "../ui/tooltip";
import { ModelsPage } from "./models-page";

const INSTALLED = { installed: true, installState: "installed" } as const;
/**
 * Leaves `installed` unset, so the stale cases rest on `installState` alone.
 */
const STALE = { installState: "stale" } as const;

/**
 * The byte counts are fixed at 2 of 3, which is where the "67%" in the table comes from.
 */
const downloading = (status: ModelDownloadStatus) =>
  ({ download: { status, bytesDownloaded: 2, bytesTotal: 3 } }) as Partial<ModelView>;

/**
 * Builds only the fields that these tests need. `change` is spread last and the merge is shallow,
 * so passing `compatibility` replaces the whole object. The path of `modelCardUrl`, "maker/model",
 * is the key that the table uses in `gatedAccess`.
 */
function model(id: string, change: Partial<ModelView> = {}) {
  return {
    ...{ id, name: `Model ${id}`, intent: "loops-and-sfx", installState: "missing" },
    ...{ capabilities: [], limitations: [], packageContents: [], packageBytes: 1000 },
    modelCardUrl: "https://huggingface.co/maker/model/",
    compatibility: { compatible: true, reasons: [] },
    ...downloading("idle"),
    ...change,
  };
}

function openModels(
  models: ReturnType<typeof model>[],
  huggingFace: Partial<HuggingFaceStatus> = {},
) {
  // Offers two intents only, with each label equal to its id, so section links can be compared
  // with plain ids.
  const intents = ["loops-and-sfx", "live-instrument"].map((id) => ({ id, label: id }));
  // Each model gets a detail answer of its own, because opening a tile requests that model.
  // Settings switch instruments off, which the filtering test depends on.
  const host = fakeHost({
    "GET /api/settings": { ...DEFAULT_APP_SETTINGS, instrumentsEnabled: false },
    "GET /api/models": { models, intents, huggingFace, system: {} },
    ...Object.fromEntries(models.map((it) => [`GET /api/models/${it.id}`, it])),
  });
  render(
    <AppSettingsProvider>
      <TooltipProvider>
        <ModelsPage />
      </TooltipProvider>
    </AppSettingsProvider>,
  );
  // Returned so that a test can swap answers or count requests after the first render.
  return host;
}

/**
 * `findByRole` waits for the button to appear, so a press can follow directly on a render or a
 * pending answer.
 */
const press = async (name: string | RegExp) =>
  userEvent.click(await screen.findByRole("button", { name }));

// In the last column, parentheses mark a disabled button. The gated rows show the three cases: no
// account disables the download, an account with no recorded refusal enables it, and a recorded
// `false` for the repository disables it again.
it.each<[Partial<ModelView>, Partial<HuggingFaceStatus>, badge: string, buttons: string]>([
  [{}, {}, "Available", "Download"],
  [INSTALLED, {}, "Installed", "Delete"],
  [STALE, {}, "Reinstall required", "Delete, Reinstall model"],
  [{ ...STALE, ...downloading("queued") }, {}, "Queued", "Cancel download"],
  [downloading("finalizing"), {}, "Downloading 67%", "Cancel download"],
  [downloading("failed"), {}, "Failed", "Retry download"],
  [
    { compatibility: { compatible: false, reasons: ["Big"] } },
    {},
    "Compatibility notes",
    "Download",
  ],
  [{ gated: true }, {}, "Requires token", "(Download)"],
  [{ gated: true }, { configured: true }, "Requires token", "Download"],
  [
    { gated: true },
    { configured: true, gatedAccess: { "maker/model": false } },
    "Requires token",
    "(Download)",
  ],
])(
  "a model with %j and the account %j is %s and offers %s",
  async (change, account, badge, buttons) => {
    openModels([model("a", change)], account);
    await press(/Model a/);
    const dialog = screen.getByRole("dialog");
    // The close button comes first in the dialog, so it is dropped and the footer's actions
    // remain.
    const offered = within(dialog).getAllByRole<HTMLButtonElement>("button").slice(1);
    // Both slots are accepted because a gated badge also serves as the tooltip's trigger.
    expect(
      dialog.querySelector("[data-slot=badge], [data-slot=tooltip-trigger]")?.textContent,
    ).toBe(badge);
    expect(
      offered.map((it) => (it.disabled ? `(${it.textContent})` : it.textContent)).join(", "),
    ).toBe(buttons);
  },
);

it("shows only the models that something can use", async () => {
  const others = [{ intent: "live-instrument" }, { intent: "text-to-speech" }] as const;
  // Of four models only "a" is left. "ace-step-1.5" has the same default intent as "a", so it is
  // hidden by its id and not by its section.
  openModels([model("a"), model("ace-step-1.5"), ...others.map((it) => model(it.intent, it))]);
  await screen.findByText("1 curated packages");
  // The environment link always comes first, and intents with no visible model get no link.
  expect(screen.getAllByRole("link").map((link) => link.textContent)).toEqual([
    "Local environment",
    "loops-and-sfx",
  ]);
});

it("keeps a late failure out of the next model's dialog, and shows a refused deletion", async () => {
  const host = openModels([model("a"), model("b", INSTALLED)]);
  const late = heldAnswer();
  // Held back until the dialog for "b" is open, so the failure of "a" arrives under another
  // selection.
  host.answers["GET /api/models/a"] = late.wait;
  host.answers["DELETE /api/models/b"] = () => refusal(409, "Wait for inference jobs.");
  await press(/Model a/);
  await press("Close model details");
  await press(/Model b/);
  late.give(refusal(500, "Late"));
  await press("Delete");
  // Checks the handover of focus: the pressed Delete button is gone, and the first button of the
  // new row has the focus.
  expect(document.activeElement?.textContent).toBe("Keep model");
  expect(screen.queryByText("Late")).toBeNull();
  await press("Confirm delete");
  await screen.findByText("Wait for inference jobs.");
  // After the refusal the row is back to its unarmed state, so deleting takes two presses again.
  await screen.findByRole("button", { name: "Delete" });
});

it("doesn't call a model damaged while its cancelled download is cleaned up", async () => {
  const host = openModels([model("a", { ...STALE, ...downloading("downloading") })]);
  await press(/Model a/);
  const catalog = heldAnswer();
  host.answers["POST /api/models/a/download/cancel"] = { modelId: "a", status: "cancelled" };
  // Replaced only after the first load. The reload that follows the cancellation then hangs, which
  // keeps the state in between on screen for the check.
  host.answers["GET /api/models"] = catalog.wait;
  await press("Cancel download");
  // One request is the first load and the second is the reload, so at this point the cancel answer
  // has been handled.
  await waitFor(() => expect(host.sentTo("GET /api/models")).toHaveLength(2));
  expect(screen.queryByText("Reinstall required")).toBeNull();
  const models = [model("a", downloading("cancelled"))];
  // With no intents there are no sections, yet the dialog stays, since it finds its model among
  // the visible models and not in the groups.
  catalog.give({ models, intents: [], huggingFace: {}, system: {} });
  await screen.findByRole("button", { name: "Retry download" });
});
