/**
 * The desktop shell as the host knows it: the members of Electron that it uses, under Electron's
 * names. `electron.ts` proves that Electron satisfies them, `chromium/` builds them on a browser.
 */
export interface DesktopShell {
  app: App;
  BrowserWindow: BrowserWindowClass;
  clipboard: { writeText(text: string): void };
  dialog: Dialog;
  ipcMain: IpcMain;
  Menu: MenuClass;
  nativeTheme: NativeTheme;
  Notification: NotificationClass;
  safeStorage: SafeStorage;
  screen: { getPrimaryDisplay(): { workArea: Rectangle } };
  session: { defaultSession: Session };
  shell: { openExternal(url: string): Promise<void> };
  /** `Contents/Resources` of the installed application. */
  resourcesPath: string;
  /** False for a shell that draws its notifications itself. */
  usesSystemNotifications: boolean;
}

/** What a bridge script gets from `#desktop/bridge`. */
export interface DesktopBridge {
  contextBridge: { exposeInMainWorld(name: string, api: object): void };
  ipcRenderer: IpcRenderer;
}

export type PathName = "home" | "appData" | "userData" | "sessionData" | "downloads" | "exe";

export type App = Emitter<{
  "second-instance": [];
  activate: [];
  "before-quit": [event: CancellableEvent];
  "window-all-closed": [];
  "browser-window-focus": [event: CancellableEvent, window: BrowserWindow];
  "web-contents-created": [event: CancellableEvent, contents: WebContents];
  "child-process-gone": [event: CancellableEvent, details: ProcessGone];
}> & {
  readonly isPackaged: boolean;
  readonly dock: { setIcon(path: string): void } | undefined;
  /** Of the processes that the shell starts for its pages. */
  readonly commandLine: { appendSwitch(name: string, value: string): void };
  setName(name: string): void;
  getVersion(): string;
  getAppPath(): string;
  getPath(name: PathName): string;
  setPath(name: PathName, path: string): void;
  getAppMetrics(): ProcessMetric[];
  setAppUserModelId(id: string): void;
  setAboutPanelOptions(options: AboutPanelOptions): void;
  setActivationPolicy(policy: "regular" | "accessory" | "prohibited"): void;
  requestSingleInstanceLock(): boolean;
  whenReady(): Promise<void>;
  quit(): void;
  /** Starts the same executable with the same arguments, once this process has ended. */
  relaunch(): void;
  exit(status?: number): void;
};

export interface ProcessMetric {
  pid: number;
  type: string;
  creationTime: number;
  name?: string;
  serviceName?: string;
  sandboxed?: boolean;
}

export interface AboutPanelOptions {
  applicationName?: string;
  applicationVersion?: string;
  version?: string;
  copyright?: string;
}

export interface BrowserWindowClass {
  new (options: BrowserWindowConstructorOptions): BrowserWindow;
  getAllWindows(): BrowserWindow[];
  getFocusedWindow(): BrowserWindow | null;
}

export interface BrowserWindowConstructorOptions extends Partial<Rectangle> {
  title?: string;
  minWidth?: number;
  minHeight?: number;
  center?: boolean;
  show?: boolean;
  resizable?: boolean;
  maximizable?: boolean;
  fullscreenable?: boolean;
  backgroundColor?: string;
  titleBarStyle?: "default" | "hidden" | "hiddenInset";
  trafficLightPosition?: { x: number; y: number };
  webPreferences?: {
    preload?: string;
    sandbox?: boolean;
    contextIsolation?: boolean;
    nodeIntegration?: boolean;
  };
}

/** A window, as far as a dialog that is attached to it needs one. */
export interface BaseWindow {
  readonly id: number;
  isDestroyed(): boolean;
}

export type BrowserWindow = BaseWindow &
  Emitter<{
    close: [event: CancellableEvent];
    closed: [];
    focus: [];
    blur: [];
    unresponsive: [];
    responsive: [];
    "page-title-updated": [event: CancellableEvent, title: string];
  }> & {
    readonly webContents: WebContents;
    loadURL(url: string): Promise<void>;
    show(): void;
    focus(): void;
    isFocused(): boolean;
    restore(): void;
    isMinimized(): boolean;
    close(): void;
    destroy(): void;
    setTitle(title: string): void;
    setBackgroundColor(color: string): void;
  };

export type WebContents = Emitter<{
  "will-navigate": [event: CancellableEvent, url: string];
  "did-navigate": [event: CancellableEvent, url: string];
  "did-navigate-in-page": [event: CancellableEvent, url: string];
  /** Like `isCurrentlyAudible`, only from a shell that can tell. */
  "audio-state-changed": [event: { audible: boolean }];
  "did-finish-load": [];
  "render-process-gone": [event: CancellableEvent, details: ProcessGone];
  "media-started-playing": [];
  "media-paused": [];
  destroyed: [];
}> & {
  readonly id: number;
  readonly mainFrame: WebFrameMain;
  getURL(): string;
  getOSProcessId(): number;
  isDestroyed(): boolean;
  isCrashed(): boolean;
  isCurrentlyAudible?(): boolean;
  send(channel: string, ...args: unknown[]): void;
  executeJavaScript(code: string, userGesture?: boolean): Promise<unknown>;
  /** The page receives it as a trusted event, like one from a real mouse or keyboard. */
  sendInputEvent(event: MouseInputEvent | KeyboardInputEvent): void;
  setWindowOpenHandler(handler: (details: { url: string }) => { action: "deny" }): void;
};

export interface MouseInputEvent {
  type: "mouseMove" | "mouseDown" | "mouseUp";
  x: number;
  y: number;
  button?: "left";
  clickCount?: number;
  modifiers?: "leftbuttondown"[];
}

export interface KeyboardInputEvent {
  type: "keyDown" | "keyUp";
  keyCode: "Space" | "Enter" | "Escape" | "Left" | "Right";
  modifiers?: "shift"[];
}

export interface WebFrameMain {
  readonly url: string;
}

export interface IpcMainEvent {
  readonly sender: WebContents;
  readonly senderFrame: WebFrameMain | null;
}
export type IpcMainInvokeEvent = IpcMainEvent;

export interface IpcMain {
  handle(channel: string, handler: (event: IpcMainEvent, ...args: unknown[]) => unknown): void;
  on(channel: string, listener: (event: IpcMainEvent, ...args: unknown[]) => void): unknown;
  removeListener(
    channel: string,
    listener: (event: IpcMainEvent, ...args: unknown[]) => void,
  ): unknown;
}

export interface IpcRenderer {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  send(channel: string, ...args: unknown[]): void;
  on(channel: string, listener: (event: unknown, ...args: unknown[]) => void): unknown;
  removeListener(channel: string, listener: (event: unknown, ...args: unknown[]) => void): unknown;
}

export interface Dialog {
  showMessageBox(parent: BaseWindow, options: MessageBoxOptions): Promise<{ response: number }>;
  showMessageBox(options: MessageBoxOptions): Promise<{ response: number }>;
  showOpenDialog(
    parent: BaseWindow,
    options: OpenDialogOptions,
  ): Promise<{ canceled: boolean; filePaths: string[] }>;
  showSaveDialog(
    parent: BaseWindow,
    options: SaveDialogOptions,
  ): Promise<{ canceled: boolean; filePath: string }>;
}

export interface MessageBoxOptions {
  type?: "none" | "info" | "warning" | "error" | "question";
  title?: string;
  message: string;
  detail?: string;
  buttons?: string[];
  defaultId?: number;
  cancelId?: number;
  noLink?: boolean;
  textWidth?: number;
}

export interface FileDialogOptions {
  title?: string;
  message?: string;
  buttonLabel?: string;
  defaultPath?: string;
  filters?: { name: string; extensions: string[] }[];
}

export interface OpenDialogOptions extends FileDialogOptions {
  properties?: ("openFile" | "openDirectory" | "createDirectory")[];
}

export interface SaveDialogOptions extends FileDialogOptions {
  properties?: ("createDirectory" | "showOverwriteConfirmation")[];
}

export interface MenuClass {
  buildFromTemplate(template: MenuItemConstructorOptions[]): Menu;
  setApplicationMenu(menu: Menu | null): void;
  getApplicationMenu(): Menu | null;
}

export interface Menu {
  getMenuItemById(id: string): { enabled: boolean } | null;
}

export type MenuRole =
  | ("editMenu" | "viewMenu" | "windowMenu" | "help" | "services")
  | ("hide" | "hideOthers" | "unhide" | "quit")
  | ("undo" | "redo" | "cut" | "copy" | "paste" | "selectAll")
  | ("reload" | "forceReload" | "toggleDevTools" | "resetZoom" | "zoomIn" | "zoomOut")
  | ("togglefullscreen" | "minimize" | "zoom");

export interface MenuItemConstructorOptions {
  id?: string;
  label?: string;
  type?: "normal" | "separator";
  role?: MenuRole;
  accelerator?: string;
  /** False only shows the accelerator. */
  registerAccelerator?: boolean;
  enabled?: boolean;
  click?: () => void;
  submenu?: MenuItemConstructorOptions[];
}

export type NativeTheme = Emitter<{ updated: [] }> & {
  themeSource: "system" | "light" | "dark";
  readonly shouldUseDarkColors: boolean;
};

export interface NotificationClass {
  new (options: { title: string; body: string }): Notification;
  isSupported(): boolean;
}

export type Notification = Emitter<{ click: []; close: []; failed: [] }> & {
  show(): void;
  close(): void;
};

export interface SafeStorage {
  isEncryptionAvailable(): boolean;
  encryptString(plainText: string): Buffer;
  decryptString(encrypted: Buffer): string;
}

export interface Session {
  setPermissionCheckHandler(handler: () => false): void;
  setPermissionRequestHandler(
    handler: (contents: WebContents, permission: string, answer: (granted: false) => void) => void,
  ): void;
}

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface CancellableEvent {
  preventDefault(): void;
}

export interface ProcessGone {
  reason: string;
  exitCode: number;
  serviceName?: string;
}

/** One overload per event, so that the compiler holds each against Electron's own. */
type Emitter<Events extends Record<string, unknown[]>> = {
  [Name in keyof Events]: (subscriptions: Subscriptions<Name, Events[Name]>) => void;
}[keyof Events] extends (all: infer Overloads) => void
  ? Overloads
  : never;

interface Subscriptions<Name, Args extends unknown[]> {
  on(event: Name, listener: (...args: Args) => void): unknown;
  once(event: Name, listener: (...args: Args) => void): unknown;
  off(event: Name, listener: (...args: Args) => void): unknown;
  removeListener(event: Name, listener: (...args: Args) => void): unknown;
}
