import { expect, it } from "vitest";
import { type ShutdownDependencies, shutdownApplicationServices } from "./shutdown-steps";

const SERVICES = [
  "quiesceServer",
  "shutdownExports",
  "shutdownDownloads",
  "shutdownInference",
  "stopLiveInference",
  "stopSidecar",
];

async function shutDown({ failing = [] as string[], started = true }) {
  const ran: string[] = [];
  const step = (name: string) => async () => {
    // Noted before it may throw, so a failing step is listed in `ran` too.
    ran.push(name);
    if (failing.includes(name)) throw new Error(name);
  };
  const steps = new Proxy({} as ShutdownDependencies, {
    // `hasDatabaseHandle` must answer at once: its result is used as a condition, where a promise
    // would count as true.
    get: (_, name: string) => (name === "hasDatabaseHandle" ? () => started : step(name)),
  });
  const state = { inferenceInitialized: started, serverBound: started };
  const failure = await shutdownApplicationServices(state, steps).catch((error) => error.message);
  return { ran, failure };
}

it.each([
  {
    behaviour: "closes the database after the services, and the server last",
    ran: [...SERVICES, "closeDatabase", "disableRenderer", "closeServer"],
  },
  {
    behaviour: "tells every service to stop but closes nothing when one fails",
    failing: ["shutdownExports", "stopSidecar"],
    ran: SERVICES,
    failure: "shutdownExports",
  },
  {
    behaviour: "keeps windows and server when the database fails to close",
    failing: ["closeDatabase"],
    ran: [...SERVICES, "closeDatabase"],
    failure: "closeDatabase",
  },
  {
    behaviour: "skips what never started",
    started: false,
    ran: ["shutdownExports", "shutdownDownloads", "stopLiveInference", "stopSidecar"],
  },
])("$behaviour", async ({ ran, failure, ...situation }) => {
  expect(await shutDown(situation)).toEqual({ ran, failure });
});
