/*
 * Reads the self-test page as one plain snapshot and waits for it to reach a wanted state. A poll
 * gathers the snapshot in the page, looks for an error that the page has published, then hands the
 * snapshot to the caller's predicate, until one fits or the time runs out. Helpers read the
 * published data attributes by report name, as text or as numbers, and compare them with expected
 * values. Waiting changes nothing in the page, so a gesture has to be sent beforehand.
 */
import { setTimeout as delay } from "node:timers/promises";
import type { BrowserWindow } from "#desktop";
import { type EditorSpikeReport, editorSpikeAttributeName } from "../../../shared/editor-spike";
import { inPage } from "../self-test";

/** The page at one moment. Boxes are in CSS pixels, from the corner of the viewport. */
export type EditorSpikeRendererState = ReturnType<typeof gatherState>;
export type TrimHandleState = EditorSpikeRendererState["trimHandles"]["left"];
export type StatePredicate = (state: EditorSpikeRendererState) => boolean;

const STATE_TIMEOUT_MS = 30_000;

/** Answers the first state that fits. An error that the page reports ends the wait at once. */
export async function waitForRendererState(
  window: BrowserWindow,
  label: string,
  fits: StatePredicate,
) {
  const deadline = Date.now() + STATE_TIMEOUT_MS;
  let state = await readRendererState(window);
  while (Date.now() < deadline) {
    // The error is checked before the predicate, so a state that fits still fails the wait when
    // the page reports one.
    const error = attribute(state, "error");
    if (error) throw new Error(`Editor spike renderer failed: ${error}`);
    if (fits(state)) return state;
    await delay(50);
    state = await readRendererState(window);
  }
  throw new Error(`Timed out waiting for ${label}: ${JSON.stringify(state)}`);
}

export function attribute(state: EditorSpikeRendererState, name: keyof EditorSpikeReport) {
  return state.attributes[editorSpikeAttributeName(name)] ?? "";
}

/** What the page doesn't publish reads as 0. */
export function numericAttribute(state: EditorSpikeRendererState, name: keyof EditorSpikeReport) {
  // Number("") is 0, so a missing value can't be told from a real zero. Text such as "true" gives
  // NaN, which equals nothing.
  return Number(attribute(state, name));
}

/** Whether the page publishes all of these values. */
export function reports(state: EditorSpikeRendererState, expected: Partial<EditorSpikeReport>) {
  return Object.entries(expected).every(([name, value]) => {
    const text = attribute(state, name as keyof EditorSpikeReport);
    // Numbers are compared by value, so "480.0" fits 480, and an expected 0 also fits an attribute
    // that is absent. Booleans must match as text, where absence fits neither "true" nor "false".
    return typeof value === "number" ? Number(text) === value : text === String(value);
  });
}

function readRendererState(window: BrowserWindow) {
  return inPage(window, gatherState);
}

/** Runs in the page, in one turn, so that all its values belong together. */
function gatherState() {
  // The default applies only to undefined. An editor that wasn't found is passed as null and
  // yields null, so its parts aren't looked up elsewhere in the document.
  const find = (selector: string, within: ParentNode | null = document) =>
    within?.querySelector<HTMLElement>(selector) ?? null;
  const box = (element: Element) => element.getBoundingClientRect();

  const root = find("[data-editor-spike-root]");
  const editor = find("[data-tolmira-trim-editor]");
  const clip = find("[data-clip-container]", editor);
  const header = find(":scope > [data-clip-id]:not([data-boundary-edge])", clip);
  const playhead = find("[data-playhead]", editor);
  const left = find('[data-boundary-edge="left"]', editor);
  const right = find('[data-boundary-edge="right"]', editor);
  const controls = find("[data-editor-spike-controls]");
  const clock = find("[data-generated-audio-editor-playback-clock]");

  function handleState(handle: HTMLElement | null) {
    if (!handle) return null;
    const describedBy = handle.getAttribute("aria-describedby");
    return {
      ariaDescribedBy: describedBy,
      ariaDisabled: handle.getAttribute("aria-disabled"),
      ariaGrabbed: handle.getAttribute("aria-grabbed"),
      ariaKeyShortcuts: handle.getAttribute("aria-keyshortcuts"),
      ariaLabel: handle.getAttribute("aria-label"),
      ariaPressed: handle.getAttribute("aria-pressed"),
      instructions: document.getElementById(describedBy ?? "")?.textContent ?? null,
      role: handle.getAttribute("role"),
      roleDescription: handle.getAttribute("aria-roledescription"),
      tabIndex: handle.tabIndex,
    };
  }

  function presentation() {
    // One missing element makes the whole presentation null, which the script's findings turn into
    // false and NaN.
    if (!controls || !clock || !left || !playhead) return null;
    // The stroke is read from the handle's ::after, which has no element to measure, so its
    // computed style is parsed: "4px" becomes 4 and "auto" becomes NaN.
    const stroke = getComputedStyle(left, "::after");
    return {
      boundaryHeight: box(left).height,
      boundaryStrokeTop: Number.parseFloat(stroke.top),
      boundaryStrokeBottom: Number.parseFloat(stroke.bottom),
      boundaryStrokeHeight: Number.parseFloat(stroke.height),
      boundaryStrokeWidth: Number.parseFloat(stroke.width),
      boundaryZIndex: Number.parseInt(getComputedStyle(left).zIndex, 10),
      clockLabel: clock.getAttribute("aria-label"),
      clockText: clock.textContent ?? "",
      playheadWidth: box(playhead).width,
      timeScaleHeight: Number(controls.dataset.timeScaleHeight),
    };
  }

  const published = [...(root?.attributes ?? [])].filter(({ name }) => name.startsWith("data-"));
  const actions = document.querySelectorAll<HTMLButtonElement>("[data-editor-spike-action]");
  // Only plain values go back, as elements can't leave the page. Both gaps grow as the clip's
  // edges move inwards. A missing header gets the tab index -2, which keeps it apart from the -1
  // of a header that is out of the tab order.
  return {
    mounted: root !== null,
    attributes: Object.fromEntries(published.map(({ name, value }) => [name, value])),
    actions: [...actions].map(({ dataset, disabled }) => ({
      action: dataset.editorSpikeAction,
      disabled: disabled === true,
    })),
    clip: editor &&
      clip && {
        headerAriaHidden: header?.getAttribute("aria-hidden") ?? null,
        headerPointerEvents: header ? getComputedStyle(header).pointerEvents : "missing",
        headerTabIndex: header?.tabIndex ?? -2,
        leftGap: Math.round(box(clip).left - box(editor).left),
        rightGap: Math.round(box(editor).right - box(clip).right),
      },
    trimHandles: { left: handleState(left), right: handleState(right) },
    playbackEndpoint: playhead &&
      right && { playheadLeft: box(playhead).left, rightBoundaryRight: box(right).right },
    presentation: presentation(),
  };
}
