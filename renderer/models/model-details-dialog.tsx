/*
 * Shows one model in a dialog with a fixed header, a scrolling body and a footer of notices,
 * progress and buttons. The parent passes the selected model, and the gate worked out from it and
 * the account decides both the notices and whether a download may start. Buttons call the catalog,
 * whose new data comes back through the props. The only local state belongs to the delete
 * confirmation, which takes two presses and lapses when the install state changes. Because buttons
 * replace each other in place, the row also guards against double clicks and passes the keyboard
 * focus on.
 */
import { Download, Trash2, X } from "lucide-react";
import { useLayoutEffect, useRef, useState } from "react";
import type { HuggingFaceStatus, ModelDownloadProgress, ModelView } from "../../shared/models";
import { Button } from "../ui/button";
import { cn } from "../ui/class-names";
import { Dialog, DialogClose, DialogContent, DialogDescription, DialogTitle } from "../ui/dialog";
import { formatBytes } from "../ui/format-bytes";
import { Notice } from "../ui/notice";
import { Progress } from "../ui/progress";
import { Spinner } from "../ui/spinner";
import { useLastShown } from "../ui/use-last-shown";
import {
  downloadActionLabel,
  downloadPercent,
  gateOf,
  isDownloading,
  modelActions,
} from "./catalog-entries";
import { ModelDetails } from "./model-details";
import { MODEL_INTENT_PRESENTATION, ModelIcon, ModelStatusBadge } from "./model-looks";
import type { ModelsCatalog } from "./use-models-catalog";

interface ModelDetailsDialogProps {
  /** Null while the dialog is closed. */
  model: ModelView | null;
  huggingFace: HuggingFaceStatus;
  /**
   * Carries out open, close, download, cancel and delete, and holds the text of the last failed
   * action in `actionError`.
   */
  catalog: ModelsCatalog;
}

/** What is being done with the model, and what can be, stays in view while its details scroll. */
export function ModelDetailsDialog({ model: open, huggingFace, catalog }: ModelDetailsDialogProps) {
  // `open` decides whether the dialog is open, while `model` fills it, so the content doesn't
  // vanish at the moment the selection becomes null.
  const model = useLastShown(open);
  // Must stay below the hook, since React needs the same hooks to run on every render.
  if (!model) return null;
  const { download } = model;
  // Null means nothing stands in the way. "terms" gets its notice in this footer and "token" gets
  // one inside `ModelDetails`; either value disables the download button.
  const gate = gateOf(model, huggingFace);
  // The dialog is controlled: a request to close goes to the catalog, and it closes once the
  // parent passes null as the model.
  return (
    <Dialog open={open !== null} onOpenChange={catalog.closeModel}>
      <DialogContent
        className={cn(
          "flex max-h-[calc(100dvh-4rem)] max-w-3xl flex-col gap-0 short:gap-0 overflow-hidden p-0 short:p-0",
          MODEL_INTENT_PRESENTATION[model.intent].accent,
        )}
      >
        <div className="flex items-center gap-4 border-b px-6 py-4 short:py-2">
          <ModelIcon model={model} className="size-12" />
          <div className="min-w-0 flex-1">
            <div className="flex flex-wrap items-center gap-x-2.5">
              <p className="eyebrow text-muted-foreground">{model.intentLabel}</p>
              <ModelStatusBadge
                model={model}
                tokenHint="Provide a Hugging Face token under Settings > API Keys after accepting the model terms on Hugging Face."
              />
            </div>
            <DialogTitle className="text-xl">{model.name}</DialogTitle>
          </div>
          <DialogClose asChild>
            <Button
              variant="ghost"
              size="icon"
              aria-label="Close model details"
              className="-mr-2 self-start"
            >
              <X />
              <span className="sr-only">Close</span>
            </Button>
          </DialogClose>
        </div>
        <div className="flex min-h-0 flex-col gap-5 overflow-y-auto px-6 py-5">
          <DialogDescription>{model.summary}</DialogDescription>
          <ModelDetails model={model} gate={gate} />
        </div>
        <div className="flex flex-col gap-3 border-t px-6 py-4 short:py-2">
          {gate === "terms" && (
            <Notice tone="warning">
              Your token is saved, but this account has not accepted access for the gated repository
              yet.
            </Notice>
          )}
          {download.status === "failed" && download.error && <Notice>{download.error}</Notice>}
          {catalog.actionError && <Notice>{catalog.actionError}</Notice>}
          <div className="flex items-center justify-end gap-6">
            {isDownloading(model) && <ModelDownloadProgressPanel download={download} />}
            <ModelDetailsActions model={model} isGated={gate !== null} catalog={catalog} />
          </div>
        </div>
      </DialogContent>
    </Dialog>
  );
}

/**
 * Only the phases with wording of their own are listed. A status without an entry reads
 * "Downloading".
 */
const PHASES: Partial<Record<ModelDownloadProgress["status"], string>> = {
  queued: "Queued for download…",
  resolving: "Resolving package…",
  finalizing: "Finalizing install…",
};

function ModelDownloadProgressPanel({ download }: { download: ModelDownloadProgress }) {
  // A `currentFile` takes the place of the byte counts in the status line, which appear only while
  // it is null or undefined.
  const { status, currentFile, bytesDownloaded, bytesTotal } = download;
  const phase = PHASES[status] ?? "Downloading";
  // One figure feeds both the text and the bar, so the two can't disagree.
  const percent = downloadPercent(download);
  return (
    <div className="flex min-w-0 flex-1 flex-col gap-1.5 tabular-nums">
      <p className="flex justify-between font-medium text-[0.8125rem]">
        {phase}
        <span>{percent}%</span>
      </p>
      <Progress aria-label={phase} value={percent} />
      <p role="status" className="truncate text-muted-foreground text-xs">
        {currentFile ?? `${formatBytes(bytesDownloaded)} / ${formatBytes(bytesTotal)}`}
      </p>
    </div>
  );
}

interface ActionsProps {
  model: ModelView;
  /**
   * True for either kind of gate. It disables the download button only; cancelling and deleting
   * stay possible.
   */
  isGated: boolean;
  catalog: ModelsCatalog;
}

/**
 * `modelActions` decides which actions the model's state allows, and this row turns them into
 * buttons. Once deletion is armed, the Delete and download buttons give way to "Keep model" and
 * "Confirm delete", while a cancel button doesn't depend on arming.
 */
function ModelDetailsActions({ model, isGated, catalog }: ActionsProps) {
  const { cancel, download, remove } = modelActions(model);
  /** The state of the install that the user has asked to delete. Another state asks anew. */
  const [armedFor, arm] = useState<ModelView["installState"] | null>(null);
  // True while the delete request runs. It keeps "Keep model" from disarming a deletion that is
  // already under way.
  const [deleting, setDeleting] = useState(false);
  // Derived on each render, so no effect is needed to disarm. If deletion was armed at "stale" and
  // the state becomes "installed", the comparison fails and Delete must be pressed again. `remove`
  // is part of the test so that the confirmation also goes when deletion is no longer offered.
  const armed = remove && armedFor === model.installState;
  const row = useFocusHandOver();

  async function confirmDelete() {
    setDeleting(true);
    // The lines below run only if this promise resolves, so `deleteModel` has to resolve for a
    // refused deletion as well. The refusal then shows through `catalog.actionError`, and the row
    // returns to Delete.
    await catalog.deleteModel(model.id);
    setDeleting(false);
    arm(null);
  }

  // `event.detail` is the click count: the second click of a double click carries 2 and is stopped
  // in the capture phase, before the button's own handler. A press by keyboard carries 0 and
  // passes.
  return (
    // The next button takes the place of the last, where a double click would press it too.
    <div
      {...row}
      onClickCapture={(event) => event.detail > 1 && event.stopPropagation()}
      className="flex gap-2"
    >
      {cancel && (
        <Button variant="outline" onClick={() => catalog.cancelDownload(model.id)}>
          Cancel download
        </Button>
      )}
      {remove && !armed && (
        <Button variant="outline" onClick={() => arm(model.installState)}>
          <Trash2 />
          Delete
        </Button>
      )}
      {armed && (
        <>
          <Button variant="outline" disabled={deleting} onClick={() => arm(null)}>
            Keep model
          </Button>
          <Button variant="destructive" busy={deleting} onClick={confirmDelete}>
            Confirm delete
          </Button>
        </>
      )}
      {download && !armed && (
        <Button disabled={isGated} onClick={() => catalog.startDownload(model.id)}>
          {catalog.detailLoading ? <Spinner /> : <Download />}
          {downloadActionLabel(model)}
        </Button>
      )}
    </div>
  );
}

/** Every button here gives way to another when it has done its work, and hands it the focus. */
function useFocusHandOver() {
  const ref = useRef<HTMLDivElement>(null);
  // The element in the row that last received focus. A ref is enough, as a change of focus needs
  // no render.
  const focused = useRef<Element | null>(null);
  // There is no dependency list on purpose of the check: any render may have replaced a button. A
  // layout effect runs before the browser paints, so the focus moves without a visible gap.
  useLayoutEffect(() => {
    // Both halves are needed. The remembered button must have left the document, and the focus
    // must have fallen back to the body; if the user has focused something else meanwhile, it
    // stays there. With nothing remembered the first half is false.
    const isLost =
      focused.current?.isConnected === false && document.activeElement === document.body;
    // Takes the first button in the row. After Delete is pressed that is "Keep model", so a
    // repeated Enter doesn't confirm the deletion.
    if (isLost) ref.current?.querySelector("button")?.focus();
  });
  return {
    ref,
    // React's focus event bubbles, so one handler on the row hears every button in it.
    onFocus({ target }: { target: Element }) {
      focused.current = target;
    },
  };
}
