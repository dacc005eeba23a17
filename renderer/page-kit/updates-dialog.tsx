/*
 * Shows the state of the app's update and offers the one step that is possible next. The dialog
 * keeps no state: the status, the release and the errors come in as props, and clicks go out
 * through `act` and `onOpenChange`. Helpers derive the sentence, the button and the size from that
 * state, so a new status has to be considered in both `describe` and `nextStep`.
 */
import { GIB, MIB } from "../../shared/byte-units";
import {
  NO_UPDATE_FEED,
  type UpdateState,
  type UpdateStatus,
  updateCanCheck,
  updateCanDownload,
} from "../../shared/updates";
import { Button } from "../ui/button";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "../ui/dialog";
import { Notice } from "../ui/notice";
import { Progress } from "../ui/progress";

export type UpdateAction = "check" | "download" | "cancel" | "install";

interface UpdatesDialogProps {
  /**
   * Null as long as no state is known: the version then reads "…" and there is no step button.
   */
  state: UpdateState | null;
  open: boolean;
  onOpenChange(open: boolean): void;
  act(action: UpdateAction): unknown;
  /**
   * Shown in place of the state's own error when both exist.
   */
  error: string | null;
}

export function UpdatesDialog({ state, open, onOpenChange, act, error }: UpdatesDialogProps) {
  // During the installation the dialog refuses to close, whether by Escape, a click outside or its
  // own button. It also leaves the focus alone on opening, as its buttons have nothing to do then.
  const installing = state?.status === "installing";
  const release = state?.release;
  const shownError = error ?? state?.error;
  // Null when the state is unknown or allows no step, which leaves only the closing button.
  const step = state && nextStep(state);
  return (
    <Dialog open={open} onOpenChange={(next) => !installing && onOpenChange(next)}>
      <DialogContent onOpenAutoFocus={(event) => installing && event.preventDefault()}>
        <DialogHeader>
          <DialogTitle>Tolmira updates</DialogTitle>
          <DialogDescription aria-live="polite">{describe(state)}</DialogDescription>
        </DialogHeader>

        <p className="flex flex-wrap justify-between gap-x-4 rounded-lg bg-wash px-3 py-2.5 text-[0.8125rem] tabular-nums">
          <span>Installed {state?.currentVersion ?? "…"}</span>
          {release && (
            <span className="font-medium">
              {release.version} · {formatUpdateSize(release.bytes)}
            </span>
          )}
        </p>

        {shownError && <Notice>{shownError}</Notice>}
        {release?.notes && <ReleaseNotes notes={release.notes} />}
        {state?.status === "downloading" && <Download percent={Math.floor(state.progress ?? 0)} />}
        {state?.status === "downloaded" && (
          <Notice tone="info">
            Restarting stops active generation, downloads, and exports. Tolmira will ask you about
            unsaved changes and wait for cleanup.
          </Notice>
        )}

        {/* One button serves every step, and a double click would cancel the download that it began. */}
        <DialogFooter onClickCapture={(event) => event.detail > 1 && event.stopPropagation()}>
          <Button variant="outline" disabled={installing} onClick={() => onOpenChange(false)}>
            {release ? "Later" : "Close"}
          </Button>
          {step && (
            <Button
              variant={step.action === "cancel" ? "outline" : "default"}
              busy={!step.action}
              onClick={() => step.action && act(step.action)}
            >
              {step.label}
            </Button>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

/**
 * Partial on purpose: a status without a sentence here falls through to the release or to the
 * general text in `describe`.
 */
const DESCRIPTIONS: Partial<Record<UpdateStatus, string>> = {
  disabled: "Updates are available in the installed Apple Silicon app.",
  checking: "Checking for a new version…",
  current: "You’re using the latest version of Tolmira.",
  downloaded: "Your update is downloaded and ready. Restart when you’re ready.",
  installing: "Preparing to restart. Tolmira is saving and stopping active work safely.",
  downloading: "Downloading your update. You can keep working.",
};

/**
 * The order ranks the texts. A missing feed wins over any status, then comes the status's own
 * sentence. So "is available" appears only for a status without one, and not while that release is
 * downloading.
 */
function describe(state: UpdateState | null) {
  if (state?.noFeed) return NO_UPDATE_FEED;
  const byStatus = state && DESCRIPTIONS[state.status];
  if (byStatus) return byStatus;
  if (state?.release) return `Tolmira ${state.release.version} is available.`;
  return "Tolmira checks automatically. You choose when to download and restart.";
}

/** One button serves every step, so that the focus stays on it. A step without action is a wait. */
function nextStep(state: UpdateState): { label: string; action?: UpdateAction } | null {
  // The first four cases follow from the status alone. An installation or a check under way has a
  // label but no action, which makes the button busy and its click do nothing.
  if (state.status === "downloading") return { label: "Cancel download", action: "cancel" };
  if (state.status === "downloaded") return { label: "Restart and Update", action: "install" };
  if (state.status === "installing") return { label: "Preparing restart…" };
  if (state.status === "checking") return { label: "Checking…" };
  // Tested before the check, so when both are possible the button offers the download.
  if (updateCanDownload(state)) return { label: "Download update", action: "download" };
  return updateCanCheck(state) ? { label: "Check for updates", action: "check" } : null;
}

/**
 * Gives 1.5 GB for one and a half `GIB`, and 301 MB for 300.2 `MIB`.
 */
function formatUpdateSize(bytes: number) {
  if (bytes >= GIB) return `${(bytes / GIB).toFixed(1)} GB`;
  // Rounds up and starts at 1, so even a tiny or zero size doesn't read "0 MB".
  return `${Math.max(1, Math.ceil(bytes / MIB))} MB`;
}

/**
 * The notes are shown as plain text: their line breaks are kept, but markup in them would appear
 * literally. Long notes scroll inside a limited height.
 */
function ReleaseNotes({ notes }: { notes: string }) {
  // The dialog leads Tab only to what has an index, and the keyboard scrolls what has the focus.
  function letFocusIfLong(text: HTMLElement | null) {
    // Whether the text overflows is known only once it has been laid out, so this is measured on
    // the element itself. Short notes get no index and add no needless Tab stop. React passes null
    // when the paragraph goes away.
    if (text && text.scrollHeight > text.clientHeight) text.tabIndex = 0;
  }
  return (
    <section className="flex flex-col gap-2">
      <h3 className="font-medium">What’s new</h3>
      <p
        ref={letFocusIfLong}
        className="wrap-anywhere -mx-2 max-h-[min(12rem,27dvh)] overflow-y-auto whitespace-pre-line rounded-sm px-2 help-text"
      >
        {notes}
      </p>
    </section>
  );
}

/**
 * Expects a whole number. The dialog rounds down, so 99.9 reads 99% and 100% doesn't appear early,
 * and it counts missing progress as 0.
 */
function Download({ percent }: { percent: number }) {
  return (
    <div role="status" className="flex flex-col gap-2">
      <p className="flex justify-between text-[0.8125rem]">
        Downloading update
        {/* The bar carries the number for the ear, without reading out each step. */}
        <span aria-hidden className="text-muted-foreground tabular-nums">
          {percent}%
        </span>
      </p>
      <Progress aria-label="Update download" value={percent} />
    </div>
  );
}
