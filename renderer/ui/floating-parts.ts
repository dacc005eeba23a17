// What popovers, menus and select lists have in common.

// Inert while it fades out: an item that the pointer leaves would take the focus from what it opened.
export const FLOATING_MOTION_CLASSES =
  "data-[state=closed]:[interactivity:inert] origin-(--radix-popper-transform-origin) data-[state=closed]:animate-pop-out data-[state=open]:animate-pop-in data-[side=bottom]:[--away-y:-0.25rem] data-[side=left]:[--away-x:0.25rem] data-[side=right]:[--away-x:-0.25rem] data-[side=top]:[--away-y:0.25rem]";

export const LIST_CLASSES =
  "no-drag z-50 overflow-y-auto overflow-x-hidden rounded-xl border-(length:--floating-outline-width) bg-popover p-1 text-popover-foreground shadow-floating outline-none ring-(color:--floating-ring) ring-1";

export const LIST_ITEM_CLASSES =
  "relative flex min-h-8 cursor-default select-none items-center gap-2 rounded-md px-2 py-1 text-sm outline-none focus:bg-foreground/8 data-disabled:pointer-events-none data-inset:pl-8 data-disabled:opacity-50 [&_svg:not([class*='size-'])]:size-4 [&_svg]:pointer-events-none [&_svg]:shrink-0";

/**
 * The `onCloseAutoFocus` of what fades out. By then a dialog that it opened may have the focus.
 * That would fetch it back from the trigger and select its field anew, over the first letters.
 */
export function sparingMovedFocus(onCloseAutoFocus?: (event: Event) => void) {
  return (event: Event) => {
    onCloseAutoFocus?.(event);
    if (document.activeElement !== document.body) event.preventDefault();
  };
}
