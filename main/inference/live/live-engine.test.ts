/*
 * Exercises `LiveEngine` through its public calls, with an in-memory helper, model, job check and
 * sidecar in place of the real ones. `setUp` builds an engine whose launches are collected in
 * `helpers`, and `playing` goes on from there to a running jam session. The tests steer a helper
 * through the shared `answers` object, which it reads anew at each request, so an answer can
 * change in mid-session. What they check is mostly who holds the lease afterwards, what the helper
 * was asked, and which public error came out. The lease outlives an engine, so `setUp` frees it
 * when a test finishes.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, it, onTestFinished, vi } from "vitest";
import type { HelperOperation } from "../../../shared/instruments/helper-contract";
import type { ChildExit } from "../../frame/child-processes";
import { loggedErrors } from "../../frame/testing/logged-errors";
import { deferred } from "../../frame/waiting";
import { ModelStorageUnavailableError } from "../../models/storage-root";
import { isLiveInferenceReserved, releaseLiveInference } from "../inference-lease";
import type { LiveHelper } from "./helper-process";
import { LiveEngine } from "./live-engine";
import { admissionClosedError, HelperRequestError } from "./live-errors";
import { LiveOperations } from "./live-operations";
import { jamStatus } from "./testing/helper-answers";
import { JAM_START } from "./testing/requests";

const CLOSING = { status: 409, code: "live_inference_closing" };
const UNAVAILABLE = { status: 503, code: "live_inference_unavailable" };
const NO_SESSION = { session: null };

type Answers = Partial<Record<HelperOperation, () => unknown>>;
/**
 * A request answered with this stays open until `abortRequests` rejects it, which is how a test
 * holds an operation in the middle of its turn.
 */
const never = () => new Promise(() => {});
/**
 * A plain Error, unlike the `HelperRequestError` of `refusing`, stands for a request that got no
 * reply.
 */
const silence = () => Promise.reject(new Error("timed out"));
/**
 * The default message holds the same token and path as `FakeHelper.secrets`, so a log that repeats
 * it unredacted fails the last test.
 */
const refusing =
  (code: string, message = "SECRET at /tmp/run") =>
  () =>
    Promise.reject(new HelperRequestError(code, message));

class FakeHelper implements LiveHelper {
  readonly #exit = deferred<ChildExit>();
  readonly exited = this.#exit.promise;
  readonly secrets = { authToken: "SECRET", paths: ["/tmp/run"] };
  readonly asked: HelperOperation[] = [];
  hasExited = false;
  /** Then its termination fails. */
  isStuck = false;
  /**
   * The engine makes up the session id and refuses a start that is answered with another. Status
   * requests carry no payload, so the id has to be remembered from an earlier request.
   */
  #sessionId = "";
  /**
   * Holds the newest request's rejection. Calling it after that request has settled does nothing.
   */
  #abort = () => {};

  constructor(private readonly answers: Answers) {}

  async waitForHandshake() {}

  request(op: HelperOperation, payload: { sessionId?: string } = {}) {
    this.asked.push(op);
    this.#sessionId = payload.sessionId ?? this.#sessionId;
    const result = { sessionId: this.#sessionId, status: "running" };
    const usual = op === "status" ? { session: jamStatus(result) } : result;
    return new Promise((resolve, reject) => {
      this.#abort = () => reject(admissionClosedError());
      // Whichever comes first, this answer or an abort, settles the request. An answer of
      // undefined falls back to the usual one, so a bare `vi.fn()` or a `deferred` resolved
      // without a value counts as success.
      Promise.resolve(this.answers[op]?.()).then((answer) => resolve(answer ?? usual), reject);
    });
  }

  abortRequests() {
    this.#abort();
  }

  async terminate() {
    this.abortRequests();
    await nextTurn();
    // A stuck helper that has died in the meantime terminates normally, which lets a later
    // teardown succeed.
    if (this.isStuck && !this.hasExited) throw new Error("did not exit");
    this.die();
  }

  die() {
    // Set before the promise resolves, because the teardown that follows the exit looks at this
    // flag.
    this.hasExited = true;
    this.#exit.resolve({ code: 1, signal: null });
  }
}

function setUp(
  answers: Answers = {},
  collaborators: ConstructorParameters<typeof LiveEngine>[0] = {},
) {
  // Just the interval functions are faked. The engine's pause before a relaunch and the
  // `setImmediate` behind `nextTurn` must run in real time, or awaiting them would hang.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  onTestFinished(() => {
    vi.useRealTimers();
    releaseLiveInference();
  });
  const helpers: FakeHelper[] = [];
  const engine = new LiveEngine({
    // `push` answers the new length, so the first launch gets 1 and reads index 0. The length of
    // `helpers` is thereby the number of launches.
    launchHelper: () => helpers[helpers.push(new FakeHelper(answers)) - 1] as FakeHelper,
    resolveModel: () => ({ modelPath: "/model", resourcesPath: "/resources" }),
    hasUnfinishedJobs: async () => false,
    stopSidecar: async () => {},
    ...collaborators,
  });
  return {
    engine,
    helpers,
    answers,
    log: loggedErrors(),
    start: () => engine.startLiveInference(JAM_START),
  };
}

async function playing() {
  const rig = setUp();
  const { session } = await rig.start();
  return {
    ...rig,
    id: session.id,
    helper: rig.helpers[0] as FakeHelper,
    live: new LiveOperations(rig.engine),
  };
}

async function passHealthPolls(count: number) {
  for (let poll = 0; poll < count; poll++) {
    // One interval at a time, as a tick that comes while a poll is still queued is skipped. The
    // turns after it let the poll finish, including a teardown, whose `terminate` takes a turn
    // itself.
    vi.advanceTimersByTime(5000);
    for (let turn = 0; turn < 3; turn++) await nextTurn();
  }
}

it("refuses a second start at the call, and lets no recovery take the first one's lease", async () => {
  const { engine, helpers, start } = setUp();
  // Recovery is admitted ahead of the start. A reservation that hasn't begun isn't its to clear
  // away, so it answers no session.
  const recovery = engine.recoverFailedLiveInference();
  const first = start();
  await expect(start()).rejects.toMatchObject({ status: 409, code: "live_inference_busy" });
  expect(await recovery).toEqual(NO_SESSION);
  expect((await first).session.status).toBe("running");
  expect([helpers.length, isLiveInferenceReserved()]).toEqual([1, true]);
});

// Jobs are checked before and after the sidecar is stopped. The second row finds none at first and
// then one that turned up during the stop, hence one stop but still no launch.
it.each([
  { jobs: [true], sidecarStops: 0 },
  { jobs: [false, true], sidecarStops: 1 },
])("gives way to a job that it finds as $jobs", async ({ jobs, sidecarStops }) => {
  const stopSidecar = vi.fn(async () => {});
  const { helpers, start } = setUp(
    {},
    { hasUnfinishedJobs: async () => jobs.shift() ?? false, stopSidecar },
  );
  await expect(start()).rejects.toThrow("Wait for finite inference jobs to finish");
  expect([stopSidecar.mock.calls.length, helpers.length, isLiveInferenceReserved()]).toEqual([
    sidecarStops,
    0,
    false,
  ]);
});

it("says in its own words that the model drive is away", async () => {
  const resolveModel = () => {
    throw new ModelStorageUnavailableError("/Volumes/Disk");
  };
  await expect(setUp({}, { resolveModel }).start()).rejects.toThrow("Reconnect the drive");
});

it("launches once more, and only once, when MIDI wasn't ready", async () => {
  const { helpers, start, answers } = setUp({ start: refusing("midi_unavailable") });
  await expect(start()).rejects.toMatchObject(UNAVAILABLE);
  // The first start used up two helpers, both refused and ended. The second start is refused once
  // and then gets the usual answer, so of four helpers the last one lives.
  answers.start = vi.fn().mockImplementationOnce(refusing("midi_unavailable"));
  await start();
  expect(helpers.map(({ hasExited }) => hasExited)).toEqual([true, true, true, false]);
});

it("fails a start that its window's close overtakes, and frees the lease", async () => {
  const { engine, helpers, start } = setUp({ start: never });
  const starting = expect(start()).rejects.toMatchObject(CLOSING);
  // Closing any earlier would end the start at a check between its steps. Here the close has to
  // abort a request that is already under way.
  await expect.poll(() => helpers[0]?.asked).toContain("start");
  engine.beginLiveInferenceClose("jam");
  await starting;
  expect([helpers[0]?.hasExited, isLiveInferenceReserved()]).toEqual([true, false]);
});

it("never launches for a start that an emergency stop met, nor frees the next one's lease", async () => {
  const sidecar = deferred();
  const { engine, helpers, start } = setUp({}, { stopSidecar: () => sidecar.promise });
  const overtaken = expect(start()).rejects.toMatchObject(CLOSING);
  // Gives the first start time to reach the sidecar stop, where it then hangs.
  await nextTurn();
  await engine.emergencyStopLiveInference();
  const next = start();
  // Both starts wait on this promise. The first then fails its check and tears down its own
  // reservation, which is no longer the engine's current one, so the lease stays with the second.
  sidecar.resolve();
  await Promise.all([overtaken, next]);
  expect([helpers.length, isLiveInferenceReserved()]).toEqual([1, true]);
});

it("keeps the lease of a failed start until a recovery has ended its helper", async () => {
  const { engine, helpers, start, answers } = setUp();
  // The helper doesn't exist before the launch, so it is made stuck when the start request
  // arrives. The teardown of the failed start then fails too and leaves the helper in the
  // reservation.
  answers.start = () => {
    Object.assign(helpers[0] ?? {}, { isStuck: true });
    return refusing("busy")();
  };
  await expect(start()).rejects.toMatchObject({ status: 409, code: "live_inference_busy" });
  await expect(engine.recoverFailedLiveInference()).rejects.toMatchObject(UNAVAILABLE);
  expect(isLiveInferenceReserved()).toBe(true);
  Object.assign(helpers[0] ?? {}, { isStuck: false });
  await engine.recoverFailedLiveInference();
  expect(isLiveInferenceReserved()).toBe(false);
});

it("admits nothing until every close is released, and ignores another instrument's", async () => {
  const { engine, live, id, helper, answers } = await playing();
  // The active session is a jam, so this close is a no-op and raises no gate. Otherwise the
  // transport change below would be refused at the call.
  engine.beginLiveInferenceClose("collider");
  await engine.emergencyStopLiveInferenceForInstrument("collider");

  answers.set_transport = never;
  const running = live.setLiveInferenceTransport(id, "paused");
  const queued = live.resetLiveInference(id);
  await nextTurn();
  const [first, second] = [engine.beginLiveInferenceClose("jam"), engine.beginLiveInferenceClose()];
  first();
  // A release counts once. Two closes make the gate 2, and both of these calls together bring it
  // down to 1, so admission stays shut.
  first();
  // Three ways to be overtaken: the running request is aborted, the queued one fails its check
  // when its turn comes, and the status call is refused at once.
  const outcomes = await Promise.allSettled([running, queued, engine.getLiveInferenceStatus()]);
  expect(outcomes).toMatchObject(Array(3).fill({ reason: CLOSING }));
  // While the gate is up a poll returns without asking the helper, so no status request shows up
  // below.
  await passHealthPolls(1);
  expect(helper.asked).toEqual(["start", "set_transport"]);

  second();
  expect((await engine.getLiveInferenceStatus()).session?.status).toBe("running");
});

it("shares one emergency stop, which overtakes a graceful one", async () => {
  const { engine, id, answers } = await playing();
  answers.shutdown = never;
  const graceful = expect(engine.stopLiveInference(id)).rejects.toMatchObject(CLOSING);
  // Lets the graceful stop get as far as its unanswered shutdown request. The emergency stop
  // doesn't queue behind it, and its termination aborts that request.
  await nextTurn();
  const emergency = engine.emergencyStopLiveInference();
  expect(engine.emergencyStopLiveInference()).toBe(emergency);
  await Promise.all([graceful, emergency]);
  expect([await engine.getLiveInferenceStatus(), isLiveInferenceReserved()]).toEqual([
    NO_SESSION,
    false,
  ]);
});

it("keeps a session failed and the lease taken after an unconfirmed stop, until the exit comes", async () => {
  const { engine, id, helper } = await playing();
  helper.isStuck = true;
  await expect(engine.stopLiveInference("other")).rejects.toMatchObject({ status: 404 });
  await expect(engine.stopLiveInference(id)).rejects.toMatchObject(UNAVAILABLE);
  expect([
    (await engine.getLiveInferenceStatus()).session?.status,
    isLiveInferenceReserved(),
  ]).toEqual(["failed", true]);
  // The engine was already stopping this helper, so the exit isn't logged as a crash. It still
  // queues another teardown, which now succeeds and frees the lease.
  helper.die();
  await expect.poll(isLiveInferenceReserved).toBe(false);
});

it("clears away a helper that has died, also while admission is closed", async () => {
  const { engine, helper, log } = await playing();
  // The cleanup after an exit goes into the queue without asking for admission, so a closed gate
  // doesn't hold it up.
  engine.beginLiveInferenceClose();
  helper.die();
  await expect.poll(isLiveInferenceReserved).toBe(false);
  expect(log).toEqual([
    "[magenta-live] helper exited unexpectedly: Magenta live helper exited code=1 signal=null",
  ]);
});

it("ends a session at the second failed health poll in a row", async () => {
  const { answers } = await playing();
  // The good answer in the middle sets the count back: 1, 0, 1. The next poll after the loop is
  // silent again and makes it 2, which ends the session.
  for (const status of [silence, undefined, silence]) {
    answers.status = status;
    await passHealthPolls(1);
  }
  expect(isLiveInferenceReserved()).toBe(true);
  await passHealthPolls(1);
  expect(isLiveInferenceReserved()).toBe(false);
});

it("queues one health poll behind a long operation, not one for each tick", async () => {
  const { live, id, helper, answers } = await playing();
  const reset = deferred();
  answers.reset = () => reset.promise;
  const resetting = live.resetLiveInference(id);
  // The first tick queues a poll behind the reset and the other four find it waiting, so a single
  // status request runs before the transport change.
  await passHealthPolls(5);
  reset.resolve();
  await resetting;
  await live.setLiveInferenceTransport(id, "paused");
  expect(helper.asked).toEqual(["start", "reset", "status", "set_transport"]);
});

it("frees the lease when the helper has lost its session", async () => {
  const { engine, answers } = await playing();
  // A proper answer rather than a failure, so the status call tears the session down and reports
  // none instead of throwing.
  answers.status = () => NO_SESSION;
  expect([await engine.getLiveInferenceStatus(), isLiveInferenceReserved()]).toEqual([
    NO_SESSION,
    false,
  ]);
});

// The same silence ends a session for notes but not for an update, and a lost session is fatal
// under one code but not the other. In the last two rows the code is the same, and the message
// alone turns 503 into 507.
it.each([
  ["set_notes", silence, UNAVAILABLE, "ends"],
  ["update", silence, UNAVAILABLE, "goes on"],
  ["update", refusing("no_active_session"), { status: 404, code: "no_active_session" }, "ends"],
  ["update", () => ({ sessionId: "x", status: "failed" }), UNAVAILABLE, "ends"],
  [
    "set_notes",
    refusing("session_not_found"),
    { status: 404, code: "session_not_found" },
    "goes on",
  ],
  ["set_notes", refusing("generation_failed"), UNAVAILABLE, "ends"],
  ["set_notes", refusing("novel"), UNAVAILABLE, "goes on"],
  ["set_notes", refusing("novel", "No space left on device"), { status: 507 }, "goes on"],
] as const)(
  "after a failed %s (%#) the session goes on or ends",
  async (op, answer, failure, outcome) => {
    const { live, id, answers, log } = await playing();
    const send = () =>
      op === "update"
        ? live.updateLiveInference(id, { mode: "solo" })
        : live.setLiveInferenceNotes(id, { sequence: 0, notes: [] });
    answers[op] = answer;
    await expect(send()).rejects.toMatchObject(failure);
    expect(isLiveInferenceReserved() ? "goes on" : "ends").toBe(outcome);
    expect(log.join()).not.toMatch(/SECRET|\/tmp\/run/);

    answers[op] = undefined;
    // Resends notes with sequence 0. That passes because a failed request leaves the last accepted
    // sequence at -1.
    if (outcome === "goes on") await send();
  },
);
