/** Over the default button. */
export const PLAYLIST_ACTION_CLASSES =
  "bg-(color:--playlist-action-background) text-(color:--owner-action-foreground) hover:bg-(color:--playlist-action-hover)";

/** For a control that is off while an action runs: a quick save must not make it blink. */
export const DIMS_LATE_CLASSES = "disabled:animate-dim disabled:opacity-100";
