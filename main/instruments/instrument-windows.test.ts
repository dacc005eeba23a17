/*
 * Drives the real InstrumentWindows with fake windows, a plain event emitter in place of IPC, and
 * a scripted user. Each `setUp` gives a fresh rig, whose fields a test changes to make pages
 * refuse or hang, stops fail, or boxes get a certain answer. Windows, pages and stops write to one
 * `events` list, so a test can compare the order of steps across instruments. The flush request is
 * the real one, which brings its matching of ids and senders and its timeout under test as well.
 */
import { EventEmitter } from "node:events";
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, it, onTestFinished, vi } from "vitest";
import type { MessageBoxOptions } from "#desktop";
import type { InstrumentId } from "../../shared/instruments";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { applicationState } from "../frame/application-state";
import { setIsolatedDataHome } from "../frame/data-home";
import { PAGE_ORIGIN, trustedWindow } from "../frame/testing/fake-window";
import { loggedErrors } from "../frame/testing/logged-errors";
import { requestInstrumentRendererFlush } from "./instrument-flush";
import { InstrumentWindows } from "./instrument-windows";

type FakeWindow = ReturnType<typeof trustedWindow>;

function setUp() {
  applicationState.applicationRendererUrl = PAGE_ORIGIN;
  const ipc = new EventEmitter();
  const events: string[] = [];
  const boxes: MessageBoxOptions[] = [];
  // The fakes read these fields at the moment they are called, so a test can open a window
  // normally and cause trouble afterwards.
  const rig = {
    /** What pages answer to a flush. Undefined, they hang. */
    pageSays: true as boolean | undefined,
    /** The user presses these, one a box. */
    presses: [] as string[],
    /** What happens while a box waits for its answer. */
    meanwhile: () => {},
    failingStops: 0,
    closedGates: 0,
  };
  const made: FakeWindow[] = [];

  const windows = new InstrumentWindows({
    createWindow(id) {
      const window = trustedWindow(`instrument:${id}`, `/instrument/${id}`);
      window.loadURL.mockImplementation(async () => void events.push(`open ${id}`));
      window.on("closed", () => events.push(`destroy ${id}`));
      // The fake page answers from within `send`, so a flush works only if its listener is
      // attached before the request goes out.
      window.webContents.send.mockImplementation((channel, requestId) => {
        events.push(channel);
        if (rig.pageSays !== undefined)
          ipc.emit(`${channel}-complete`, window.context, requestId, rig.pageSays);
      });
      made.push(window);
      return window;
    },
    requestFlush: (id, window) => requestInstrumentRendererFlush(id, window, ipc),
    closeAdmission() {
      // Counts closings minus reopenings. Zero at the end of a test means that each closed gate
      // was opened again.
      rig.closedGates += 1;
      return () => {
        rig.closedGates -= 1;
      };
    },
    async emergencyStop(id) {
      // Gives up a turn so that a stop is never instant and other requests can come in between.
      await nextTurn();
      // Compares before it subtracts: with 1, the first stop throws and the second succeeds.
      if (rig.failingStops-- > 0) throw new Error("Unconfirmed");
      events.push(`stop ${id}`);
    },
    async showBox(_window, box) {
      boxes.push(box);
      rig.meanwhile();
      // Turns a button's label into its index, as the real dialog reports it. Without a scripted
      // press "OK" is looked up, and a label the box does not have gives -1, which is no button.
      return { response: box.buttons?.indexOf(rig.presses.shift() ?? "OK") ?? 0 };
    },
  });
  const open = (id: InstrumentId, isSetUp = true) =>
    windows.openInstrumentWindow(id, () => isSetUp);
  const openIds = () => windows.openInstrumentWindows().map(({ id }) => id);
  return {
    rig,
    ipc,
    events,
    boxes,
    open,
    openIds,
    latest: () => made.at(-1) as FakeWindow,
    log: loggedErrors(),
  };
}

it("opens one window for two requests, and none before setup", async () => {
  const { open, events, boxes, latest } = setUp();
  await expect(open("jam", false)).rejects.toThrow("Finish setup before opening instruments.");
  // Both requests start before either has finished. They share one window, yet each brings it to
  // the front, hence two focus calls.
  await Promise.all([open("jam"), open("jam")]);
  expect([events, boxes, latest().focus.mock.calls.length]).toEqual([["open jam"], [], 2]);
});

it("switches only when the user says so, and opens the next after the last has stopped", async () => {
  const { rig, open, events, boxes } = setUp();
  rig.presses = ["Cancel", "Switch to Vorel"];
  // The first request opens Jam, the second is cancelled and the third switches, so there are two
  // boxes but only one stop.
  for (const id of ["jam", "vorel", "vorel"] as const) await open(id);
  expect(boxes).toMatchObject(Array(2).fill({ message: "Jam is currently open." }));
  expect(events).toEqual([
    "open jam",
    "jam-flush-before-close",
    "stop jam",
    "destroy jam",
    "open vorel",
  ]);
  expect(rig.closedGates).toBe(0);
});

it("brings its question forward when another instrument is opened meanwhile", async () => {
  const { rig, open, boxes, latest } = setUp();
  await open("jam");
  // Forgets the focus from opening, so that only calls made from here on are counted.
  latest().focus.mockClear();
  const requests: Promise<void>[] = [];
  // The box is recorded before this runs, so the length is 1 during the first one. The guard keeps
  // a further box from starting yet another request.
  rig.meanwhile = () => void (boxes.length === 1 && requests.push(open("vorel")));
  rig.presses = ["Cancel", "Cancel"];
  await open("collider");
  await Promise.all(requests);
  expect([boxes.length, latest().focus.mock.calls.length]).toEqual([1, 2]);
});

it("lets a request wait for a close, and then asks nothing", async () => {
  const { open, openIds, boxes, latest } = setUp();
  await open("vorel");
  // Not awaited, so the next request arrives while the safe close is still in flight.
  latest().close();
  await open("collider");
  expect([openIds(), boxes]).toEqual([["collider"], []]);
});

// One case has the page refuse the flush, the other lets the stop fail. Neither is a timeout, so
// the box offers only "OK".
it.each([{ pageSays: false }, { failingStops: 1 }])(
  "keeps the window after %j, with one box, and closes it the next time",
  async (trouble) => {
    const { rig, open, openIds, events, boxes, latest } = setUp();
    await open("jam");
    Object.assign(rig, trouble);
    latest().close();
    // The second close joins the first, which is why a single box is expected.
    latest().close();
    await open("jam");
    expect([events.at(-1), rig.closedGates]).toEqual(["jam-close-aborted", 0]);
    expect(boxes).toMatchObject([{ title: "Jam is still stopping", buttons: ["OK"] }]);

    // Mends the refusing page. The failing stop needs no mending, as its one failure is used up.
    rig.pageSays = true;
    latest().close();
    await expect.poll(openIds).toEqual([]);
  },
);

// In the second case the forced round skips the flush but its stop fails. The box that follows has
// no "Force Close", and so Jam stays.
it.each([
  { press: "Force Close", failingStops: 0, left: "vorel" },
  { press: "Force Close", failingStops: 1, left: "jam" },
  { press: "OK", failingStops: 0, left: "jam" },
])(
  "leaves $left after $press on a hung page, with $failingStops failing stops",
  async ({ press, failingStops, left }) => {
    // Only the timeouts are faked. `setImmediate` stays real, so `nextTurn` still advances while
    // the flush timeout stands still.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
    const { rig, ipc, open, openIds, latest } = setUp();
    await open("jam");
    Object.assign(rig, { pageSays: undefined, failingStops, presses: ["Switch to Vorel", press] });
    const switching = open("vorel").catch((error) => error.message);
    // Lets the flush request go out, so that its id can be read from the recorded call.
    await nextTurn();
    // Nobody else can answer for the page.
    const requestId = latest().webContents.send.mock.calls[0]?.[1];
    // First the right id from the wrong window, then the right window with a wrong id. Both must
    // be ignored, which leaves the timeout to end the flush.
    ipc.emit("jam-flush-before-close-complete", trustedWindow("main").context, requestId, true);
    ipc.emit("jam-flush-before-close-complete", latest().context, "another", true);
    // Exactly the flush timeout of 5000 ms.
    await vi.advanceTimersByTimeAsync(5000);

    expect(await switching).toBe(
      left === "jam" ? "jam could not be stopped safely before opening vorel" : undefined,
    );
    expect([openIds(), rig.closedGates]).toEqual([[left], 0]);
  },
);

// With one failure the second attempt confirms the stop and the gate opens again. Three failures
// use up all attempts, so the gate stays closed and a later opening is refused.
it.each([
  { failingStops: 1, closedGates: 0, reopening: "fulfilled" },
  { failingStops: 3, closedGates: 1, reopening: "rejected" },
])(
  "ends a crashed page's window, after $failingStops failed stops",
  async ({ failingStops, closedGates, reopening }) => {
    const { rig, open, openIds, latest, log } = setUp();
    await open("jam");
    rig.failingStops = failingStops;
    latest().webContents.emit("render-process-gone", {}, { reason: "oom", exitCode: 9 });
    // Asked right after the crash, while the recovery is still running.
    await expect(open("jam")).rejects.toThrow("Jam is unavailable after a renderer failure");
    // Real timers run here, so the pauses between attempts take real time and the result has to be
    // polled for.
    await expect.poll(openIds, { timeout: 20_000 }).toEqual([]);
    expect(log.filter((line) => line.includes("(attempt"))).toHaveLength(failingStops);
    expect(rig.closedGates).toBe(closedGates);
    expect(await Promise.allSettled([open("jam")])).toMatchObject([{ status: reopening }]);
  },
);

it("stops the sound of a window that vanished unasked", async () => {
  const { open, events, latest } = setUp();
  await open("jam");
  // Goes straight to destruction without a close request, so no flush or safe close comes first.
  latest().destroy();
  // The stop is started without being awaited and takes a turn, so its event shows up later.
  await expect.poll(() => events.at(-1)).toBe("stop jam");
});

// The last test, because a process never leaves its profile.
it("opens none in a test profile", async () => {
  const { open, events } = setUp();
  setIsolatedDataHome(temporaryFolder());
  await expect(open("jam")).rejects.toThrow("unavailable in the onboarding test profile.");
  // The refusal comes before a window is created, so no fake has recorded anything.
  expect(events).toEqual([]);
});
