import type { Page } from "playwright-core";

export interface PageActivity {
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

export function printCount(what: string, count: number, atMost: number) {
  console.info(`${what}: ${count}, ${count <= atMost ? "within" : "OVER"} the limit of ${atMost}`);
}
