import type { Surface } from "./surface";

/**
 * Turns a click on the window's own close button into a question. The browser offers one way to
 * hold a closing window: the page objects to being unloaded, and we answer the browser's prompt.
 */
export function guardCloseButton({ page, targetId }: Surface, onCloseRequest: () => void) {
  let isNavigating = false;
  for (const name of ["Page.frameRequestedNavigation", "Page.frameStartedNavigating"]) {
    page.on(name, ({ frameId }) => {
      isNavigating ||= frameId === targetId;
    });
  }
  for (const name of ["Page.frameStoppedLoading", "Page.navigatedWithinDocument"]) {
    page.on(name, () => {
      isNavigating = false;
    });
  }
  // The browser honours the objection only in a document that the user has touched.
  page.on("Page.domContentEventFired", () =>
    page.tell("Runtime.evaluate", {
      expression: `addEventListener("beforeunload", (event) => event.preventDefault())`,
      userGesture: true,
    }),
  );
  page.on("Page.javascriptDialogOpening", ({ type }) => {
    if (type !== "beforeunload") return;
    page.tell("Page.handleJavaScriptDialog", { accept: isNavigating });
    if (!isNavigating) onCloseRequest();
  });
}
