/*
 * Tests the setup page inside its real providers against a fake host, from the status it answers
 * to the words and buttons on screen. `showSetup` renders the page and returns the host, whose
 * `answers` a test can replace to change what later requests get. Time is stopped before each test
 * and moved on by `passTime`, which `press` calls after its click so that the answer can arrive.
 */
import { fireEvent, render, screen } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { beforeEach, expect, it } from "vitest";
import type { OnboardingStatus } from "../../../shared/onboarding";
import { fakeHost, heldAnswer, refusal } from "../../api/testing/fake-host";
import { passTime, stopTime } from "../../api/testing/pass-time";
import { AppSettingsProvider } from "../../page-kit/app-settings";
import { OnboardingProvider } from "../../page-kit/onboarding";
import { OnboardingPage } from "./onboarding-page";

beforeEach(stopTime);

const STATUS = "GET /api/onboarding";
/**
 * All 1024 bytes count as done here, which the last test relies on to reach the cap on the
 * percentage.
 */
const AT_FIRST: OnboardingStatus = {
  completed: false,
  phase: "setup",
  plan: {
    supported: true,
    reason: null,
    destination: "/samples",
    models: [],
    downloadBytes: 1024,
    requiredModelBytes: 2048,
  },
  currentModelId: null,
  download: null,
  completedBytes: 1024,
  totalBytes: 1024,
  error: null,
  needsAccess: false,
  testProfile: false,
};

/**
 * The given fields replace those of `AT_FIRST` whole, so a test that changes part of `plan` has to
 * spread the old plan itself.
 */
async function showSetup(status: Partial<OnboardingStatus> = {}) {
  const host = fakeHost({
    [STATUS]: { ...AT_FIRST, ...status },
    "GET /api/settings": {},
    "GET /api/models/huggingface": { configured: false, encryptionAvailable: true },
  });
  render(
    <MemoryRouter>
      <AppSettingsProvider>
        <OnboardingProvider>
          <OnboardingPage />
        </OnboardingProvider>
      </AppSettingsProvider>
    </MemoryRouter>,
  );
  // Lets the requests sent on mounting be answered, so that a test starts with the status on
  // screen.
  await passTime();
  return host;
}

/**
 * `getByRole` throws unless exactly one button has the name, so each lookup also checks that the
 * button is there.
 */
const button = (name: string) => screen.getByRole<HTMLButtonElement>("button", { name });

async function press(control: HTMLElement) {
  fireEvent.click(control);
  await passTime();
}

it("tells an unsupported Mac why it can't go on", async () => {
  await showSetup({
    plan: { ...AT_FIRST.plan, supported: false, downloadBytes: 0, reason: "Too old." },
  });
  expect(screen.getByRole("alert").textContent).toBe("Too old.");
  expect(button("Continue").disabled).toBe(true);
  // A plan with 0 bytes to download would read as already installed if `supported` weren't checked
  // too.
  expect(screen.queryByText("Your models are already installed.")).toBeNull();
});

it("doesn't go on past a usage choice that wasn't saved", async () => {
  const host = await showSetup();
  // This is the storage step's Continue. The ones looked up below belong to the notifications
  // step.
  await press(button("Continue"));
  const usage = screen.getByRole("switch", { name: "Share anonymous usage" });
  host.answers["PATCH /api/settings"] = () => refusal(500, "No room.");
  await press(usage);
  expect(button("Continue").disabled).toBe(true);

  host.answers["PATCH /api/settings"] = { analyticsEnabled: false };
  await press(usage);
  expect(button("Continue").disabled).toBe(false);
});

it("opens at the token after a refusal of access, and doesn't start past an unsaved one", async () => {
  const host = await showSetup({ phase: "failed", needsAccess: true, error: "Access refused." });
  fireEvent.change(screen.getByLabelText("Access token"), { target: { value: "hf_secret" } });
  screen.getByText("Save your token before continuing.");
  expect(button("Retry setup").disabled).toBe(true);

  host.answers["PUT /api/models/huggingface"] = {
    configured: true,
    encryptionAvailable: true,
    identity: { name: "mira" },
  };
  await press(button("Save token"));
  screen.getByText("mira");
  expect(button("Retry setup").disabled).toBe(false);
});

it("stays under 100 %, and lets no slow poll undo a cancel", async () => {
  const host = await showSetup({ phase: "downloading" });
  screen.getByText("99% · 1 KB / 1 KB prepared");

  // The order matters: a poll goes out within the 750 ms and is left hanging, the cancel is
  // answered, and only then does the poll come back with "downloading". Were that late answer
  // taken, the heading would be the download's again.
  const slowPoll = heldAnswer();
  host.answers[STATUS] = slowPoll.wait;
  host.answers["POST /api/onboarding/cancel"] = { ...AT_FIRST, phase: "cancelled" };
  await passTime(750);
  await press(button("Cancel setup"));
  slowPoll.give({ ...AT_FIRST, phase: "downloading" });
  await passTime(5000);
  screen.getByRole("heading", { name: "Set up Tolmira" });
  // One request on mounting and the slow poll make two. The 5000 ms add none, because a cancelled
  // setup isn't polled.
  expect(host.sentTo(STATUS)).toHaveLength(2);
});
