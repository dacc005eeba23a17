import type { Page } from "playwright-core";

interface PageActivity {
  renders: number;
  /** Changes to the document. */
  mutations: number;
  frames: number;
}

/** Attach it before the page is loaded. Answers a function that counts from its previous call. */
export async function countActivity(page: Page) {
  // React tells its developer tools of every render that it commits, also in a production build.
  await page.addInitScript(`{
    window.activity = { renders: 0, mutations: 0, frames: 0 };
    window.__REACT_DEVTOOLS_GLOBAL_HOOK__ = {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberRoot: () => activity.renders++,
    };
    new MutationObserver((changes) => { activity.mutations += changes.length; })
      .observe(document, { subtree: true, childList: true, characterData: true, attributes: true });
    const requestFrame = requestAnimationFrame;
    window.requestAnimationFrame = (draw) => (activity.frames++, requestFrame(draw));
  }`);
  return () =>
    page.evaluate<PageActivity>(
      "[activity, activity = { renders: 0, mutations: 0, frames: 0 }][0]",
    );
}

interface TraceEvent {
  name: string;
  pid: number;
  tid: number;
  /** Microseconds for which the thread really ran. */
  tdur?: number;
  args?: { name?: string };
}

/** In the processor's time, to which a busy machine adds far less than to the clock's. */
export async function longestTaskMs(page: Page, work: () => Promise<unknown>) {
  const session = await page.context().newCDPSession(page);
  const events: TraceEvent[] = [];
  session.on("Tracing.dataCollected", ({ value }) => {
    events.push(...(value as unknown as TraceEvent[]));
  });
  const traceConfig = { includedCategories: ["disabled-by-default-devtools.timeline"] };
  await session.send("Tracing.start", { traceConfig });
  await work();
  const collected = new Promise((done) => session.once("Tracing.tracingComplete", done));
  await session.send("Tracing.end");
  await collected;
  await session.detach();

  const threadOf = ({ pid, tid }: TraceEvent) => `${pid}/${tid}`;
  const pages = events.filter(({ args }) => args?.name === "CrRendererMain").map(threadOf);
  const tasks = events.filter((one) => one.name === "RunTask" && pages.includes(threadOf(one)));
  if (tasks.length === 0) throw new Error("The trace holds no task of a page.");
  return tasks.reduce((longest, { tdur = 0 }) => Math.max(longest, tdur), 0) / 1000;
}
