import { expect, it } from "vitest";
import type { SettingsView } from "../../shared/settings";
import { createSettingsClient, DEFAULT_APP_SETTINGS } from "./settings-client";
import { fakeHost, heldAnswer, refusal } from "./testing/fake-host";

const READ = "GET /api/settings";
const CHANGE = "PATCH /api/settings";

function connect(answers: Parameters<typeof fakeHost>[0]) {
  const shown: SettingsView[] = [];
  return { host: fakeHost(answers), shown, ...createSettingsClient((it) => shown.push(it)) };
}

function libraryAt(activeLocation: string) {
  return { libraryStorage: { ...DEFAULT_APP_SETTINGS.libraryStorage, activeLocation } };
}

it("asks again when a change overlapped a read, and never shows the older answer", async () => {
  const slowRead = heldAnswer();
  const { host, shown, refreshSettings, updateSettings } = connect({
    [READ]: slowRead.wait,
    [CHANGE]: { instrumentsEnabled: true },
  });
  const read = refreshSettings();
  await expect.poll(() => host.requests).toHaveLength(1);
  await updateSettings({ instrumentsEnabled: true });
  host.answers[READ] = { instrumentsEnabled: true, ...libraryAt("/Volumes/New") };
  slowRead.give({ instrumentsEnabled: false });

  expect(await read).toMatchObject({ instrumentsEnabled: true, ...libraryAt("/Volumes/New") });
  expect(shown.map((it) => it.instrumentsEnabled)).toEqual([true, true]);
});

it("keeps the place that the newest read told, over an older read and over a change", async () => {
  const slowRead = heldAnswer();
  const { host, shown, refreshSettings, updateSettings } = connect({
    [READ]: slowRead.wait,
    [CHANGE]: { theme: "candy", ...libraryAt("~/Old") },
  });
  const olderRead = refreshSettings();
  await expect.poll(() => host.requests).toHaveLength(1);
  host.answers[READ] = libraryAt("/Volumes/New");
  await refreshSettings();
  slowRead.give(libraryAt("~/Old"));
  await olderRead;
  await updateSettings({ theme: "candy" });

  expect(shown).toMatchObject([
    libraryAt("/Volumes/New"),
    { theme: "candy", ...libraryAt("/Volumes/New") },
  ]);
});

it("changes nothing when a change is refused, and goes on working", async () => {
  const { shown, refreshSettings, updateSettings } = connect({
    [READ]: {},
    [CHANGE]: () => refusal(500, "The disk is full."),
  });
  await expect(updateSettings({ theme: "candy" })).rejects.toThrow("API error 500");
  expect(shown).toEqual([]);
  await refreshSettings();
  expect(shown).toHaveLength(1);
});

it("puts defaults in place of what an answer lacks or gets wrong", async () => {
  const { refreshSettings } = connect({
    [READ]: { theme: "neon", analyticsEnabled: null, defaultCloudGenerationProvider: "other" },
  });
  expect(await refreshSettings()).toEqual(DEFAULT_APP_SETTINGS);
});
