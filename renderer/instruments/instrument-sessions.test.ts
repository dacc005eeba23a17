/*
 * Runs the three instrument controllers through the same session tests against a fake host, then
 * the two that take virtual notes through tests of their own. A test opens a page on the host,
 * makes a route refuse, stall or lose its answer, moves the time on with `pass`, and compares what
 * the page describes with what the host holds. Error texts such as "No GET live." name the route
 * that was refused. The host outlives a page, so opening a second one on it stands for a reload.
 */
import { describe, expect, it, vi } from "vitest";
import { ColliderController } from "./collider/collider-controller";
import { JamController } from "./jam/jam-controller";
import type { PageEnvironment } from "./session/instrument";
import { BASE, FakeLiveHost, pass, SMALL } from "./session/testing/fake-live-host";
import { VorelController } from "./vorel/vorel-controller";

type Controller = JamController | ColliderController | VorelController;
type Kind = new (environment: PageEnvironment) => Controller;

const INSTRUMENTS: { id: "jam" | "collider" | "vorel"; Kind: Kind }[] = [
  { id: "jam", Kind: JamController },
  { id: "collider", Kind: ColliderController },
  { id: "vorel", Kind: VorelController },
];

/**
 * The controllers name this method differently, so the one that is present is called.
 */
const setVolume = (page: Controller, volumeDb: number) =>
  "updateControls" in page ? page.updateControls({ volumeDb }) : page.updateSettings({ volumeDb });

const switchToBase = (page: Controller) =>
  "switchModel" in page ? page.switchModel(BASE) : page.selectModel(BASE);

describe.each(INSTRUMENTS)("$id", ({ id, Kind }) => {
  // When another instrument holds the engine, Vorel has a phase of its own for it, while the
  // others report an error.
  const taken = id === "vorel" ? "busy" : "error";

  async function playing() {
    const host = new FakeLiveHost();
    const page = await host.open(Kind);
    await page.session.setTransport("playing");
    return { host, page };
  }

  // Mounting, unmounting and mounting again is what React's strict mode does in development. The
  // abandoned first mount must send nothing that the second repeats, hence one DELETE and one
  // POST.
  it("starts once, paused, when it is mounted twice, and leaves no timer behind", async () => {
    const host = new FakeLiveHost();
    const page = host.mount(Kind);
    page.unmount();
    const unmount = page.session.mount();
    await pass(200);
    expect([host.sentTo("DELETE live").length, host.sentTo("POST live").length]).toEqual([1, 1]);
    expect(page.describe()).toMatchObject({ phase: "ready", session: { transport: "paused" } });

    // A change right before the unmount, so that its save is covered by the timer count too.
    setVolume(page, -9);
    unmount();
    await pass();
    expect(vi.getTimerCount()).toBe(0);
  });

  it("falls back on the model that is installed, and asks for one when none is", async () => {
    const host = new FakeLiveHost();
    host.installed = [];
    const page = await host.open(Kind);
    expect([page.describe().phase, host.sentTo("DELETE live")]).toEqual(["no-models", []]);

    // A screen that changed under a hand that comes back to it would lose the click.
    const changes = vi.fn();
    // Looking again with nothing new must not notify the subscribers at all, even with an equal
    // state.
    page.session.subscribe(changes);
    await page.session.lookForModel();
    expect(changes).not.toHaveBeenCalled();

    host.installed = [BASE];
    await page.session.lookForModel();
    await pass(300);
    // The fallback has to reach the saved settings as well as the session, or the next start would
    // ask for a missing model again.
    expect([host.session?.modelId, host.settings[id].selectedModelId]).toEqual([BASE, BASE]);
  });

  it("adopts its running session, and replaces one that has failed", async () => {
    const { host, page } = await playing();
    page.unmount();
    const reloaded = await host.open(Kind);
    // Still "session-1" and still playing: the reloaded page joined the session and did not start
    // another. Only after the failure does the number go up.
    expect(reloaded.session.live).toMatchObject({ id: "session-1", transport: "playing" });

    Object.assign(host.session ?? {}, { status: "failed" });
    await reloaded.session.initialize();
    expect(reloaded.session.live).toMatchObject({ id: "session-2", status: "running" });
  });

  it("never takes or stops another instrument's session", async () => {
    const { host, page } = await playing();
    // Swaps the page's session for one of another instrument behind its back; the next poll, 50 ms
    // later, finds it.
    host.session = null;
    const other = host.startSession({ instrumentId: id === "jam" ? "vorel" : "jam" });
    await pass(50);
    expect(page.describe()).toMatchObject({ phase: taken, session: null });

    await page.session.initialize();
    expect(page.describe().phase).toBe(taken);
    expect(page.describe().error).toMatch(/^Another realtime instrument/);
    // Compares identity, so a session that was stopped and started again with the same contents
    // would fail too.
    expect(host.session).toBe(other);
  });

  it("says when the session has ended, and starts a new one at one press", async () => {
    const { host, page } = await playing();
    host.session = null;
    await pass(50);
    expect(page.describe().phase).toBe("error");
    expect(page.describe().error).toMatch(/session ended/);
    await page.session.initialize();
    expect(page.describe()).toMatchObject({ phase: "ready", error: null });
  });

  it("polls every 50 ms, once a second when hidden, and through failures", async () => {
    const { host, page } = await playing();
    // Counts only the polls sent within the given time: 500 ms at 50 ms each make 10, and 3,000 ms
    // at one a second make 3. In the arrays below, the count is awaited first, so the error is
    // read after those polls.
    const pollsIn = async (milliseconds: number) => {
      const before = host.sentTo("GET live").length;
      await pass(milliseconds);
      return host.sentTo("GET live").length - before;
    };
    host.refuse("GET live");
    expect([await pollsIn(500), page.describe().error]).toEqual([10, "No GET live."]);
    host.heal();
    host.isVisible = false;
    expect([await pollsIn(3000), page.describe().error]).toEqual([3, null]);
  });

  it("drops a poll that an action has overtaken", async () => {
    const { host, page } = await playing();
    // The poll goes out while the session plays and is answered only after the pause. Its answer
    // must not set the page back to playing.
    const answerPoll = host.holdAnswer("GET live");
    await pass(50);
    await page.session.setTransport("paused");
    await answerPoll();
    expect(page.describe().session?.transport).toBe("paused");
  });

  it("reconnects the saved MIDI source once it is back, with growing pauses", async () => {
    const host = new FakeLiveHost();
    // Set before the page opens, so that it starts with a saved source which the host doesn't have
    // yet.
    Object.assign(host.settings[id], { midiInputMode: "midi", selectedMidiSourceId: "7" });
    host.refuse("PUT midi-source");
    const page = await host.open(Kind);
    await pass(1000);
    const before = host.sentTo("PUT midi-source").length;

    host.midiSources = [{ id: "7", name: "Keys", connected: true }];
    // The first try comes with the poll at 50 ms, the next after 500 and 1,000 ms more, at 550 and
    // 1,550. The fourth is due 2,000 ms later, at 3,550, so at 3,549 there are three, and the last
    // millisecond below brings the one that succeeds.
    await pass(50 + 500 + 1000 + 1999);
    expect(host.sentTo("PUT midi-source").length - before).toBe(3);
    host.heal();
    await pass(1);
    expect([host.session?.selectedMidiSourceId, page.describe().error]).toEqual(["7", null]);
  });

  // Vorel gives the bare reason; the others add what became of the previous model or session.
  const NOTE = id === "vorel" ? "" : " The previous model was restored.";
  const RETAINED = id === "vorel" ? "" : " The previous session is still active.";
  // Each case names the model on which page, session and store must all end up. After a clean
  // switch Jam is paused, while the others play on.
  it.each([
    {
      trouble: "nothing",
      arrange: () => {},
      modelId: BASE,
      transport: id === "jam" ? "paused" : "playing",
      error: null,
    },
    {
      trouble: "a refused start",
      // Only the first start is refused, so the one that brings the previous model back goes
      // through.
      arrange: (host: FakeLiveHost) => host.refuse("POST live", { times: 1 }),
      modelId: SMALL,
      transport: "playing",
      error: `No POST live.${NOTE}`,
    },
    {
      trouble: "a refused stop",
      arrange: (host: FakeLiveHost) => host.refuse("DELETE session"),
      modelId: SMALL,
      transport: "playing",
      error: `No DELETE session.${RETAINED}`,
    },
    {
      trouble: "a start whose answer is lost",
      // The host did start the new model, but the page believes it failed. Its attempt to restore
      // the old one meets a busy engine, and the page must then settle on the session that really
      // runs.
      arrange: (host: FakeLiveHost) => host.loseAnswer("POST live"),
      modelId: BASE,
      transport: "paused",
      error: "Failed to fetch The previous model could not be restored: live_inference_busy",
    },
  ])("agrees with store and session after a switch that meets $trouble", async (expected) => {
    const { host, page } = await playing();
    const { arrange, modelId, transport, error } = expected;
    arrange(host);
    await switchToBase(page);
    // Leaves time for the chosen model to be saved before the store is compared.
    await pass(300);
    expect(page.describe()).toMatchObject({ phase: "ready", busyAction: null, modelId, error });
    expect(host.session).toMatchObject({ modelId, transport });
    expect(host.settings[id].selectedModelId).toBe(modelId);
  });

  it("gives both reasons when neither model starts", async () => {
    const { host, page } = await playing();
    // Without `times` the refusal lasts, so the return to the previous model fails as well. The
    // page keeps that model selected and not the one it never reached.
    host.refuse("POST live");
    await switchToBase(page);
    expect(page.describe()).toMatchObject({
      phase: "error",
      modelId: SMALL,
      error: "No POST live. The previous model could not be restored: No POST live.",
    });
  });

  it("shows that a save has failed until the next one goes through", async () => {
    const { host, page } = await playing();
    // One refusal only: the error must stay until the second save succeeds, and then clear without
    // further action.
    host.refuse("PATCH settings", { times: 1 });
    setVolume(page, -12);
    await pass(300);
    expect(page.describe().error).toBe("No PATCH settings.");
    setVolume(page, -9);
    await pass(300);
    expect(page.describe().error).toBeNull();
  });

  it("stays, says why and plays on when the last save fails, and closes the next time", async () => {
    const { host, page } = await playing();
    host.refuse("PATCH settings");
    setVolume(page, -12);
    // A false answer means that the page objects to closing, as its last change is not stored.
    expect(await host.askToClose()).toBe(false);
    const sent = host.requests.length;
    // From here until the close is aborted the page is frozen: this change is dropped, and in two
    // seconds not one request goes out, polls included. The volume below is therefore still -12.
    setVolume(page, -30);
    await pass(2000);
    expect(host.requests.length).toBe(sent);

    await host.abortClose();
    await pass(100);
    expect(host.session).toMatchObject({ transport: "playing", controls: { volumeDb: -12 } });
    expect(page.describe()).toMatchObject({ busyAction: null, error: "No PATCH settings." });
    host.heal();
    // The change that could not be saved was kept, and the second close stores it.
    expect([await host.askToClose(), host.settings[id].volumeDb]).toEqual([true, -12]);
  });

  it.each(["GET settings", "POST live"])(
    "saves nothing when a close cuts its start short at %s, and starts if the window stays",
    async (route) => {
      const host = new FakeLiveHost();
      host.settings.jam.promptText = "My own";
      // A deep copy, since a plain reference would change along with the host and the comparison
      // would prove nothing.
      const stored = structuredClone([host.settings, host.surface]);
      const answer = host.holdAnswer(route);
      const page = await host.open(Kind);
      expect(await host.askToClose()).toBe(true);
      expect([host.settings, host.surface]).toEqual(stored);

      await host.abortClose();
      // The answer arrives after the close was aborted. The page must finish its start with a
      // single session, hence "session-1".
      await answer();
      expect(page.describe()).toMatchObject({ phase: "ready", busyAction: null, error: null });
      expect(page.session.live?.id).toBe("session-1");
    },
  );

  it("finds a session again when a close that cut a switch short is aborted", async () => {
    const { host, page } = await playing();
    const answer = host.holdAnswer("DELETE session");
    // Not awaited, because the switch can't finish while the host holds back its answer. The short
    // pass lets the request go out first.
    void switchToBase(page);
    await pass();
    await host.askToClose();
    await answer();
    // By now the old session has been stopped and no new one started, so the page has to start one
    // itself, with the model it had before.
    await host.abortClose();
    expect(page.describe()).toMatchObject({ phase: "ready", session: { modelId: SMALL } });
    expect(page.session.live?.id).toBe(host.session?.id);
  });
});

describe.each([
  { id: "jam", Kind: JamController },
  { id: "vorel", Kind: VorelController },
])("the notes of $id", ({ Kind }) => {
  const open = (host: FakeLiveHost) => host.open<JamController | VorelController>(Kind);

  it("light at once, and end although every retry of the release was lost", async () => {
    const host = new FakeLiveHost();
    const page = await open(host);
    // Each source holds its own note, so pointer and key sound together. The page lists them by
    // pitch and not by the order of pressing, and does so before any time has passed.
    page.setVirtualNote("pointer", 64);
    page.setVirtualNote("keyboard:a", 60);
    expect(page.describe().activeNotes).toEqual([60, 64]);
    await pass();
    expect(host.session?.activeNotes).toEqual([60, 64]);

    host.refuse("PUT notes");
    page.clearVirtualNotes();
    // The four requests include the sending of the notes that went through before the refusal. The
    // error stays hidden while retries remain and shows when the last is lost, at 700 ms.
    await pass(699);
    expect([host.sentTo("PUT notes").length, page.describe().error]).toEqual([4, null]);
    await pass(1);
    expect(page.describe().error).toBe("No PUT notes.");
    host.heal();
    // The retries are used up, yet the release is sent again once the host answers, so no note
    // rings on.
    await pass(100);
    expect([host.session?.activeNotes, page.describe().error]).toEqual([[], null]);
  });

  it("are released before a reset, and by a page that finds them ringing", async () => {
    const host = new FakeLiveHost();
    const page = await open(host);
    page.setVirtualNote("pointer", 60);
    await pass(10);
    // Holds the reset open, so that the notes are checked while it is still under way.
    host.holdAnswer("POST reset");
    void ("reset" in page ? page.reset() : page.resetEngine());
    await pass();
    expect(host.requests.slice(-2).map(({ route }) => route)).toEqual(["PUT notes", "POST reset"]);
    expect(page.describe().activeNotes).toEqual([]);

    // A note left by an earlier page: no source on the new page holds it, so opening must release
    // it.
    Object.assign(host.session ?? {}, { activeNotes: [72] });
    await open(host);
    expect(host.session?.activeNotes).toEqual([]);
  });
});
