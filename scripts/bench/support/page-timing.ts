/**
 * For `addInitScript`. `timeUntil(act, selector)` answers the milliseconds from the act until the
 * selector matches, and `timeBare(work)` those of the work alone.
 */
export const PAGE_TIMING = `{
  window.timeBare = async (work) => {
    const startedAt = performance.now();
    await work();
    return performance.now() - startedAt;
  };
  window.timeUntil = (act, selector) =>
    timeBare(() => new Promise((resolve) => {
      const observer = new MutationObserver(() => {
        if (document.querySelector(selector)) resolve(observer.disconnect());
      });
      observer.observe(document, { subtree: true, childList: true });
      act();
    }));
}`;
