/** The File menu's items. A page performs them, and says which of them it can perform now. */
export const ALL_MENU_ACTIONS = [
  "new-song",
  "new-sample",
  "new-sound-fx",
  "new-tone",
  "save",
  "print",
  "close",
] as const;
export type MenuAction = (typeof ALL_MENU_ACTIONS)[number];

/** What the menu sends to a page. Checking for updates needs no enabling. */
export type MenuEvent = MenuAction | "check-for-updates";
