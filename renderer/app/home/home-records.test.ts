import { expect, it, vi } from "vitest";
import type { ProjectSummary } from "../../api/generated-audio-views";
import { recentJob } from "../titlebar-panels/testing/recent-job";
import { homeWaveformBars } from "./hero-details";
import { homeBarMotion } from "./hero-waveform";
import { formatCreationDuration, newestHomeProjects, summarizeLastSevenDays } from "./home-records";

const job = (variationId: string, finished: Date, change: Parameters<typeof recentJob>[0] = {}) =>
  recentJob({
    ...{ projectKind: "sample", projectId: "a", projectTitle: "Keys", variationId },
    finishedAt: finished.toISOString(),
    ...change,
  });

it("counts each take of seven calendar days once, across a change of the clocks", ({
  onTestFinished,
}) => {
  vi.stubEnv("TZ", "Europe/Berlin");
  onTestFinished(() => void vi.unstubAllEnvs());
  const march = (day: number, hour = 0, minute = 0) => new Date(2026, 2, day, hour, minute);
  const week = summarizeLastSevenDays(
    [
      job("tomorrow", march(32)),
      job("retried", march(31, 23, 59)),
      job("retried", march(30)),
      job("tone", march(30), { projectKind: "tone" }),
      job("failed", march(30), { status: "failed" }),
      job("standalone", march(30), { projectId: null }),
      job("first", march(25)),
      job("too old", march(24, 23, 59)),
    ],
    march(31, 12),
  );
  expect(week.days.map(({ creationCount }) => creationCount)).toEqual([1, 0, 0, 0, 0, 1, 1]);
  expect(week.days[0]?.date).toBe("2026-03-25");
  expect(week).toMatchObject({
    counts: { sample: 2, tone: 1 },
    audioSeconds: 24,
    activeDayCount: 3,
  });
});

it("takes the newest items, each with the take that it opens and that take's job", () => {
  const item = (id: string, updatedAt: string, officialVariationId: string | null = null) =>
    ({
      id,
      projectKind: "sample",
      updatedAt,
      officialVariationId,
      latestVariationId: "latest",
      tags: [],
    }) as unknown as ProjectSummary;
  const items = [item("broken", "?"), item("b", "2026-01-01"), item("a", "2026-01-02", "official")];
  expect(newestHomeProjects(items, [job("official", new Date())], 2)).toMatchObject([
    { id: "a", variationId: "official", generation: { seconds: 8, tempoBpm: 90 } },
    { id: "b", variationId: "latest", generation: null },
  ]);
});

it.each([
  [59.6, "1m 0s"],
  [3725, "1h 2m"],
  [-5, "0s"],
])("writes %d seconds as %s", (seconds, text) => {
  expect(formatCreationDuration(seconds)).toBe(text);
});

it.each([
  [[[0.25, 0.5]], [0.25, 0.25, 0.5, 0.5]],
  [
    [[0, 0, 0.1, Number.NaN, 3, 0, 0, 0], [-0.5]],
    [0.5, 0.1, 1, 0],
  ],
  [[[]], []],
])("draws %j as the bars %j", (channels, bars) => {
  expect(homeWaveformBars(channels, 4)).toEqual(bars);
});

it("moves a bar the same way every time", () => {
  expect(Object.values(homeBarMotion(0)).map((value) => Number(value.toFixed(4)))).toEqual([
    -2195, 5343, 0.5837, 1.4203, 1.0526, 1.0786,
  ]);
});
