/*
 * Sends real requests to a local route that records their bodies, and checks what arrives and when
 * nothing may. `analyticsService` opens the route and returns `start`, which sets the environment
 * and initializes the analytics. Their state belongs to the module, so `start` has to precede a
 * capture, and a further `start` replaces the settings of the one before.
 */
import { Router } from "express";
import { expect, it, onTestFinished, vi } from "vitest";
import { REQUESTS } from "../generated-audio/testing/requests";
import { startToneWorkflow } from "../generated-audio/tones/tone-projects";
import { eventually, queueIsEmpty, useTestEngine } from "../inference/testing/test-engine";
import { serveRouter } from "../routes/testing/serve-router";
import {
  captureUsage,
  initializeUsageAnalytics,
  setAnalyticsEnabled,
  type UsageAnalyticsOptions,
} from "./usage-analytics";

useTestEngine({ models: [REQUESTS.tone.modelId] });

type Start = Partial<UsageAnalyticsOptions> & { env?: Record<string, string | undefined> };

/**
 * Without `answers` a request stays open, which keeps its send in flight.
 */
async function analyticsService({ answers = true } = {}) {
  const events: Record<string, unknown>[] = [];
  const router = Router().post("/", (request, response) => {
    events.push(request.body);
    // Even an error status must not make `captureUsage` fail.
    if (answers) response.sendStatus(500);
  });
  const { origin } = new URL((await serveRouter("/i/v0/e", router)).url);
  const start = ({ env, ...options }: Start = {}) => {
    // The undefined entry keeps a developer's own setting out of the test. `env` comes last and so
    // wins.
    const wanted = {
      TOLMIRA_ANALYTICS_ORIGIN: origin,
      TOLMIRA_ANALYTICS_KEY: "project-key",
      TOLMIRA_DEV_ANALYTICS: undefined,
      ...env,
    };
    for (const [name, value] of Object.entries(wanted)) vi.stubEnv(name, value);
    onTestFinished(() => void vi.unstubAllEnvs());
    return initializeUsageAnalytics({
      version: "1.2.3",
      packaged: true,
      interactive: true,
      onboardingCompleted: () => true,
      ...options,
    });
  };
  return { events, origin, start };
}

it("sends events that nothing ties together", async () => {
  const { events, start } = await analyticsService();
  await start();
  await captureUsage("app_opened");
  await start({ packaged: false, env: { TOLMIRA_DEV_ANALYTICS: "1" } });
  await captureUsage("setup_completed");

  // Compares the whole body, so any additional field would fail the test.
  expect(events[0]).toEqual({
    api_key: "project-key",
    event: "app_opened",
    distinct_id: expect.any(String),
    properties: {
      app_version: "1.2.3",
      environment: "production",
      $process_person_profile: false,
      $geoip_disable: true,
      $ip: "127.0.0.1",
    },
  });
  expect(events[1]).toMatchObject({ properties: { environment: "development" } });
  // A new id for each event, so two events can't be matched by it.
  expect(events[1]?.distinct_id).not.toBe(events[0]?.distinct_id);
});

it("counts a finished take", async () => {
  const { events, start } = await analyticsService();
  await start();
  await startToneWorkflow({ workflow: REQUESTS.tone });
  await queueIsEmpty();
  // The array must match in length too: one take, one event.
  await eventually(() => expect(events).toMatchObject([{ event: "audio_generation_completed" }]));
});

it("sends nothing unless everything allows it", async () => {
  const { events, origin, start } = await analyticsService();

  // Each change breaks a single condition. The development switch, for one, counts only as "1",
  // not as "true".
  for (const change of [
    { interactive: false },
    { onboardingCompleted: () => false },
    { packaged: false, env: { TOLMIRA_DEV_ANALYTICS: "true" } },
    { env: { TOLMIRA_ANALYTICS_KEY: undefined } },
    { env: { TOLMIRA_ANALYTICS_ORIGIN: undefined } },
    { env: { TOLMIRA_ANALYTICS_ORIGIN: origin.replace("127.0.0.1", "0.0.0.0") } },
  ]) {
    await start(change);
    await captureUsage("app_opened");
  }
  await setAnalyticsEnabled(false);
  // Everything else allows sending again, and `start` reads the saved preference anew, so the
  // silence comes from that.
  await start();
  await captureUsage("app_opened");
  // Each capture was awaited with its request, so an event would have arrived by now.
  expect(events).toEqual([]);
});

it("aborts a send when analytics are switched off, and no later one", async () => {
  const { events, start } = await analyticsService({ answers: false });
  await start();

  // The second round shows that switching off replaces the abort controller. With the used one,
  // the second send would end before it reached the route.
  for (const sent of [1, 2]) {
    await setAnalyticsEnabled(true);
    const ended = vi.fn();
    const sending = captureUsage("app_opened").then(ended);
    // The request must have arrived first, or there would be nothing in flight to abort.
    await expect.poll(() => events.length, { timeout: 4000 }).toBe(sent);
    await setAnalyticsEnabled(false);
    // One turn of the event loop is far less than the send's own limit of 5 seconds, so only the
    // abort can have ended it.
    await new Promise(setImmediate);
    expect(ended).toHaveBeenCalled();
    await sending;
  }
});
