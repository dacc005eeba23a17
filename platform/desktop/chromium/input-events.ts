import type { KeyboardInputEvent, MouseInputEvent } from "../shell";
import type { DevToolsSession } from "./devtools-connection";

const SHIFT = 8;

const MOUSE_EVENT_TYPES = {
  mouseMove: "mouseMoved",
  mouseDown: "mousePressed",
  mouseUp: "mouseReleased",
};

const KEYS = {
  Space: { key: " ", code: "Space", windowsVirtualKeyCode: 32 },
  Enter: { key: "Enter", code: "Enter", windowsVirtualKeyCode: 13 },
  Escape: { key: "Escape", code: "Escape", windowsVirtualKeyCode: 27 },
  Left: { key: "ArrowLeft", code: "ArrowLeft", windowsVirtualKeyCode: 37 },
  Right: { key: "ArrowRight", code: "ArrowRight", windowsVirtualKeyCode: 39 },
};

/** Settles once the page has handled the event. */
export function dispatchInputEvent(
  page: DevToolsSession,
  event: MouseInputEvent | KeyboardInputEvent,
) {
  if ("keyCode" in event) {
    const modifiers = event.modifiers?.includes("shift") ? SHIFT : 0;
    return page.send("Input.dispatchKeyEvent", {
      type: event.type,
      modifiers,
      ...KEYS[event.keyCode],
    });
  }
  const { type, x, y, button = "none", clickCount, modifiers } = event;
  // A move that doesn't name the held button ends a pointer capture.
  const isHeld = type === "mouseDown" || modifiers?.includes("leftbuttondown");
  return page.send("Input.dispatchMouseEvent", {
    type: MOUSE_EVENT_TYPES[type],
    x,
    y,
    button,
    buttons: isHeld ? 1 : 0,
    clickCount,
  });
}
