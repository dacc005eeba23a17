/** Calls back when Space is pressed anywhere that has no use of its own for it. */
export function subscribeSpaceShortcut(callback: () => void) {
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.code !== "Space" || event.repeat || event.isComposing) return;
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    if (event.defaultPrevented || isSpaceShortcutExcludedTarget(event.target)) return;
    event.preventDefault();
    callback();
  };
  window.addEventListener("keydown", onKeyDown, true);
  return () => window.removeEventListener("keydown", onKeyDown, true);
}

const ROLES_THAT_USE_SPACE = [
  "dialog",
  "alertdialog",
  "button",
  "combobox",
  "listbox",
  // A menu that was opened by the pointer has the focus itself, not one of its items.
  "menu",
  "menuitem",
  "menuitemcheckbox",
  "menuitemradio",
  "option",
  "slider",
  "textbox",
];

const SPACE_SHORTCUT_EXCLUDED_SELECTORS = [
  "a, button, input, select, textarea",
  "[data-boundary-edge]", // trim handles
  ...ROLES_THAT_USE_SPACE.map((role) => `[role="${role}"]`),
].join(", ");

function isSpaceShortcutExcludedTarget(target: EventTarget | null) {
  if (!(target instanceof Element)) return false;
  return (
    (target instanceof HTMLElement && target.isContentEditable) ||
    target.closest(SPACE_SHORTCUT_EXCLUDED_SELECTORS) !== null ||
    document.querySelector('[aria-grabbed="true"]') !== null
  );
}
