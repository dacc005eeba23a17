import { expect, it, vi } from "vitest";
import { subscribeSpaceShortcut } from "./space-shortcut";

it.each([
  { html: "<p id=target></p>", toggles: true },
  { html: "<p id=target></p>", key: { shiftKey: true } },
  { html: "<p id=target></p>", key: { repeat: true } },
  { html: "<input id=target>" },
  { html: "<button><span id=target></span></button>" },
  { html: "<div role=menu id=target></div>" },
  { html: "<div role=slider id=target></div>" },
  { html: "<p contenteditable=true id=target></p>" },
  { html: "<p id=target></p><li aria-grabbed=true></li>" },
])("Space on $html with $key", ({ html, key, toggles = false }) => {
  document.body.innerHTML = html;
  const toggle = vi.fn();
  const unsubscribe = subscribeSpaceShortcut(toggle);
  const event = new KeyboardEvent("keydown", {
    code: "Space",
    bubbles: true,
    cancelable: true,
    ...key,
  });
  document.getElementById("target")?.dispatchEvent(event);
  unsubscribe();
  expect([toggle.mock.calls.length === 1, event.defaultPrevented]).toEqual([toggles, toggles]);
});
