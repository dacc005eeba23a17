// Mouse and keys as the shell delivers them: the page gets trusted events, and can't tell us from
// a user. The functions at the end run in the page.
import { setTimeout as delay } from "node:timers/promises";
import type { BrowserWindow, KeyboardInputEvent } from "#desktop";
import type { EditorSpikeAction } from "../../../shared/editor-spike";
import { inPage } from "../self-test";
import type { Edge } from "./predicates";
import { type StatePredicate, waitForRendererState } from "./probe";

type Key = KeyboardInputEvent["keyCode"];

interface Point {
  x: number;
  y: number;
}

/**
 * One hold on a trim handle, from activation to release. The edge names the handle, while
 * direction is the way the arrows push it, so the same edge can be trimmed inwards or given back.
 * Left out, activateWith is Space, moves is 1 and Shift isn't held.
 */
interface KeyboardGesture {
  edge: Edge;
  direction: Edge;
  finish: "commit" | "cancel";
  activateWith?: "Space" | "Enter";
  accelerated?: boolean;
  moves?: number;
  /** What the page must show before the gesture is finished. */
  afterMove?: StatePredicate;
}

declare global {
  /** In the page: what became of the last key that was sent. */
  var __tolmiraEditorSpikeKey: Record<string, unknown> | null | undefined;
}

/** Between the parts of a click, a key press or a drag. */
const STEP_MS = 20;
/** After a gesture. */
const REST_MS = 100;
const DRAG_STATE_TIMEOUT_MS = 5000;

const TRANSPORT_LABELS: Record<string, string> = { play: "Play selection", stop: "Stop playback" };
/**
 * Only a direct child of the clip container counts, and elements with a boundary edge are ruled
 * out so that the header drag can't land on a trim handle.
 */
const CLIP_HEADER =
  "[data-tolmira-trim-editor] [data-clip-container] > [data-clip-id]:not([data-boundary-edge])";

export async function sendTrustedClick(
  window: BrowserWindow,
  action: EditorSpikeAction | "play" | "stop",
) {
  const label = TRANSPORT_LABELS[action];
  const selector = label ? `[aria-label="${label}"]` : `[data-editor-spike-action="${action}"]`;
  const centre = await inPage(window, centreOfEnabled, selector);
  if (!centre) throw new Error(`Editor spike action is unavailable: ${action}`);
  hover(window, centre);
  await delay(STEP_MS);
  sendButton(window, "mouseDown", centre);
  await delay(STEP_MS);
  sendButton(window, "mouseUp", centre);
  await delay(REST_MS);
}

/**
 * Focus goes to the body first, since Space on a focused button would press that button instead of
 * reaching the page's playback shortcut.
 */
export async function sendTrustedPlaybackSpace(window: BrowserWindow) {
  await inPage(window, focusBody);
  await sendTrustedKey(window, "Space");
}

export async function sendTrustedBoundaryKeyboardGesture(
  window: BrowserWindow,
  gesture: KeyboardGesture,
) {
  const { edge, direction, activateWith = "Space", accelerated, moves = 1, afterMove } = gesture;
  if (!(await inPage(window, focusHandle, handleSelector(edge)))) {
    throw new Error(`Editor spike ${edge} trim handle could not receive focus`);
  }
  await sendTrustedKey(window, activateWith, edge);
  // The page has to show the handle as held before an arrow is sent; otherwise the arrow could
  // arrive too early to trim.
  await waitForBoundaryDragState(window, edge, true);
  for (let move = 0; move < moves; move++) {
    const arrow = direction === "left" ? "Left" : "Right";
    await sendTrustedKey(window, arrow, edge, accelerated ? ["shift"] : []);
  }
  // Checked while the handle is still held, because the finishing key may throw the movement away.
  if (afterMove) {
    await waitForRendererState(window, `transient ${edge} keyboard trim movement`, afterMove);
  }
  await sendTrustedKey(window, gesture.finish === "cancel" ? "Escape" : "Space", edge);
  await waitForBoundaryDragState(window, edge, false);
  await delay(REST_MS);
}

/** Drags a handle inwards by a quarter of the clip. */
export async function sendTrustedBoundaryDrag(window: BrowserWindow, edge: Edge) {
  const handle = await inPage(window, measureHandle, handleSelector(edge));
  if (!handle) throw new Error(`Editor spike ${edge} trim handle is unavailable`);
  const { start, clipLeft, clipRight, coveredBy } = handle;
  if (coveredBy) throw new Error(`Editor spike ${edge} trim handle is obscured by ${coveredBy}`);
  // A clip 400 pixels wide gives a delta of 100; one of 60 pixels would give 15 and gets 24
  // instead.
  const delta = Math.max(24, Math.round((clipRight - clipLeft) / 4));
  // Aims one delta inwards, but no nearer than 48 pixels to the opposite clip edge. With a clip
  // from 100 to 500, a right handle at 500 ends at max(148, 400) = 400, and a left handle at 100
  // ends at min(452, 200) = 200.
  const endX =
    edge === "right"
      ? Math.max(Math.round(clipLeft + 48), start.x - delta)
      : Math.min(Math.round(clipRight - 48), start.x + delta);

  hover(window, start);
  await delay(STEP_MS);
  await pressAndMove(window, start, endX);
  await waitForBoundaryDragState(window, edge, true);
  await delay(STEP_MS);
  sendButton(window, "mouseUp", { x: endX, y: start.y });
  await waitForBoundaryDragState(window, edge, false);
}

export async function sendTrustedClipHeaderDrag(window: BrowserWindow) {
  const start = await inPage(window, centreOfEnabled, CLIP_HEADER);
  if (!start) throw new Error("Editor spike clip header is unavailable");
  const endX = start.x - 24;
  hover(window, start);
  await pressAndMove(window, start, endX);
  await delay(STEP_MS);
  sendButton(window, "mouseUp", { x: endX, y: start.y });
  await delay(REST_MS);
}

/** The page must handle the key, and with an `edge` on that very handle. */
async function sendTrustedKey(
  window: BrowserWindow,
  keyCode: Key,
  edge?: Edge,
  modifiers: KeyboardInputEvent["modifiers"] = [],
) {
  // The recorder has to be in place before keyDown and catches one key, so it is set anew for each
  // press.
  await inPage(window, recordNextKey);
  for (const type of ["keyDown", "keyUp"] as const) {
    window.webContents.sendInputEvent({ type, keyCode, modifiers });
    await delay(STEP_MS);
  }
  // KeyboardEvent.code calls the arrows ArrowLeft and ArrowRight, while the key sent is Left or
  // Right; Space, Enter and Escape are spelled alike.
  const code = keyCode === "Left" || keyCode === "Right" ? `Arrow${keyCode}` : keyCode;
  const seen = await inPage(window, lastKey);
  const wasHandled = seen?.code === code && seen.defaultPrevented && seen.isTrusted;
  // With an edge, both the event's target and the focused element must be that handle, so a key
  // that lands elsewhere fails even if something handled it.
  const wasOnEdge = !edge || (seen?.activeBoundary === edge && seen.targetBoundary === edge);
  if (!wasHandled || !wasOnEdge) {
    throw new Error(
      `Editor spike expected handled trusted ${code}, received ${JSON.stringify(seen)}`,
    );
  }
}

/**
 * Polls until aria-grabbed and aria-pressed both say what is expected. A missing handle reads as
 * null and fits neither state, so it runs into the timeout too.
 */
async function waitForBoundaryDragState(window: BrowserWindow, edge: Edge, dragging: boolean) {
  const deadline = Date.now() + DRAG_STATE_TIMEOUT_MS;
  for (;;) {
    const seen = await inPage(window, dragState, handleSelector(edge));
    if (seen?.grabbed === String(dragging) && seen.pressed === String(dragging)) return;
    // The deadline is looked at after a read, so even a slow page gets its last state judged.
    if (Date.now() >= deadline) {
      const key = JSON.stringify(await inPage(window, lastKey));
      throw new Error(
        `Editor spike ${edge} trim handle drag state was ${JSON.stringify(seen)}, expected ${dragging}; last key ${key}`,
      );
    }
    await delay(STEP_MS);
  }
}

/**
 * Leaves the button down; the caller decides when to release it. Going from 200 to 100 passes 175,
 * 150 and 125, which gives the page a run of moves instead of one jump.
 */
async function pressAndMove(window: BrowserWindow, start: Point, endX: number) {
  sendButton(window, "mouseDown", start);
  for (const fraction of [0.25, 0.5, 0.75, 1]) {
    await delay(STEP_MS);
    window.webContents.sendInputEvent({
      type: "mouseMove",
      x: Math.round(start.x + (endX - start.x) * fraction),
      y: start.y,
      button: "left",
      modifiers: ["leftbuttondown"],
    });
  }
}

function hover(window: BrowserWindow, point: Point) {
  window.webContents.sendInputEvent({ type: "mouseMove", ...point });
}

function sendButton(window: BrowserWindow, type: "mouseDown" | "mouseUp", point: Point) {
  window.webContents.sendInputEvent({ type, ...point, button: "left", clickCount: 1 });
}

function handleSelector(edge: Edge) {
  return `[data-boundary-edge="${edge}"]`;
}

/**
 * Runs in the page, so it can use its argument and the page's globals but nothing from this
 * module. A missing or disabled element answers null.
 */
function centreOfEnabled(selector: string) {
  const element = document.querySelector(selector);
  if (!element || element.matches(":disabled, [aria-disabled=true]")) return null;
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) };
}

function measureHandle(selector: string) {
  const handle = document.querySelector(selector);
  const clip = handle?.closest("[data-clip-container]")?.getBoundingClientRect();
  if (!handle || !clip) return null;
  const { left, right, top, bottom } = handle.getBoundingClientRect();
  const start = { x: Math.round((left + right) / 2), y: Math.round((top + bottom) / 2) };
  const topmost = document.elementFromPoint(start.x, start.y);
  // A descendant of the handle on top still counts as the handle. When no element lies at the
  // point, as outside the viewport, the answer is "missing".
  const coveredBy = handle.contains(topmost) ? null : (topmost?.tagName ?? "missing");
  return { start, clipLeft: clip.left, clipRight: clip.right, coveredBy };
}

function focusHandle(selector: string) {
  const handle = document.querySelector(selector);
  // The handle must be a tab stop, and focus is checked afterwards because focus() gives no sign
  // when it is refused.
  if (!(handle instanceof HTMLElement) || handle.tabIndex !== 0) return false;
  handle.focus({ preventScroll: true });
  return document.activeElement === handle;
}

function focusBody() {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  document.body.focus({ preventScroll: true });
}

function dragState(selector: string) {
  const handle = document.querySelector(selector);
  return (
    handle && {
      grabbed: handle.getAttribute("aria-grabbed"),
      pressed: handle.getAttribute("aria-pressed"),
    }
  );
}

function recordNextKey() {
  const edgeOf = (target: unknown) =>
    target instanceof Element ? target.getAttribute("data-boundary-edge") : null;
  function record(event: KeyboardEvent) {
    const seen = {
      activeBoundary: edgeOf(document.activeElement),
      code: event.code,
      constructorName: event.constructor.name,
      defaultPrevented: event.defaultPrevented,
      isKeyboardEvent: event instanceof KeyboardEvent,
      isTrusted: event.isTrusted,
      key: event.key,
      targetBoundary: edgeOf(event.target),
    };
    globalThis.__tolmiraEditorSpikeKey = seen;
    queueMicrotask(() => {
      seen.defaultPrevented = event.defaultPrevented;
    });
  }
  // Clearing first keeps an earlier key from passing for this one when no keydown arrives.
  globalThis.__tolmiraEditorSpikeKey = null;
  document.addEventListener("keydown", record, { capture: true, once: true });
}

function lastKey() {
  return globalThis.__tolmiraEditorSpikeKey ?? null;
}
