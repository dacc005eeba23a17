/** What the shell's code in a page tells the host. */
export type PageMessage =
  | { kind: "invoke"; id: number; channel: string; args: unknown[] }
  | { kind: "send"; channel: string; args: unknown[] }
  | { kind: "navigate" | "open"; url: string }
  | { kind: "media"; isPlaying: boolean }
  | WindowMessage;

export type WindowMessage =
  | { kind: "focus" | "blur" | "visibility" | "resize" | "close" | "ready" }
  | { kind: "title"; title: string }
  | { kind: "look"; declarations: string }
  | { kind: "scheme"; isDark: boolean }
  | { kind: "menu-item"; key: number };

/** What the host tells the shell's code in a page. */
export type HostMessage =
  | { kind: "answer"; id: number; value?: unknown; error?: string }
  | { kind: "event"; channel: string; args: unknown[] }
  | { kind: "menu"; menus: MenuEntry[] }
  | { kind: "title"; title: string }
  | { kind: "panel"; id: string; isAttached: boolean }
  | { kind: "copy"; text: string };

/** A separator has no label. */
export interface MenuEntry {
  key: number;
  role?: string;
  label?: string;
  enabled: boolean;
  shortcut?: Shortcut;
  entries?: MenuEntry[];
}

export interface Shortcut {
  /** As the menu shows it. */
  text: string;
  /** Lower case, as in `KeyboardEvent.key`. */
  key: string;
  ctrlKey: boolean;
  metaKey: boolean;
  altKey: boolean;
  shiftKey: boolean;
  /** Else it is only shown, and the page's own fields act on it. */
  isTaken: boolean;
}

export interface PageChannel {
  post(message: PageMessage): void;
  on<Kind extends HostMessage["kind"]>(
    kind: Kind,
    listener: (message: Extract<HostMessage, { kind: Kind }>) => void,
  ): void;
}
