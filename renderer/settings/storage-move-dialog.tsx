/*
 * Shows the storage move held in the app settings, from its running phases to its outcome. The
 * dialog keeps no state of its own: the operation's status picks the mark, the title and the text,
 * and whether a progress bar or the Done button stands below them. Done and the dialog's own
 * closing both go through `dismissStorageOperation`.
 */
import { CircleCheck, TriangleAlert } from "lucide-react";
import type { StorageRelocationProgress } from "../../shared/storage-location";
import { useAppSettings } from "../page-kit/app-settings";
import type { StorageOperation } from "../page-kit/storage-move";
import { Button } from "../ui/button";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "../ui/dialog";
import { formatBytes } from "../ui/format-bytes";
import { Progress } from "../ui/progress";
import { Spinner } from "../ui/spinner";

/** Placed by each screen that can start a move, outside of what that screen makes inert. */
export function StorageMoveDialog() {
  const { storageOperation: operation, dismissStorageOperation } = useAppSettings();
  // This is what closes the dialog: `open` is fixed to true below, so it goes away only when there
  // is no operation left.
  if (!operation) return null;
  const running = operation.status === "running";
  const title = titleOf(operation);
  return (
    // A move that still runs can't be dismissed, so Escape does nothing then.
    <Dialog open onOpenChange={dismissStorageOperation}>
      {/* It hangs from its top edge, so that the words stay still when the bar comes and goes. */}
      <DialogContent
        className="top-[max(1rem,50%-7rem)] max-h-[calc(50%+6rem)] translate-y-0"
        onInteractOutside={(event) => event.preventDefault()}
      >
        <DialogHeader aria-live="polite">
          <DialogTitle className="flex items-center gap-2.5 *:size-5 *:shrink-0">
            <StatusMark status={operation.status} />
            {title}
          </DialogTitle>
          <DialogDescription>
            {running ? "Keep both drives connected until the move finishes." : operation.message}
          </DialogDescription>
        </DialogHeader>
        {running ? (
          <MoveProgress label={title} {...operation.progress} />
        ) : (
          <DialogFooter>
            <Button autoFocus onClick={dismissStorageOperation}>
              Done
            </Button>
          </DialogFooter>
        )}
      </DialogContent>
    </Dialog>
  );
}

/**
 * Words the title from the store and the status: a library being copied gives "Copying library…",
 * and a model move that succeeded gives "Model location updated".
 */
function titleOf(operation: StorageOperation) {
  const { store } = operation;
  const [label, noun] = store === "model" ? ["Model", "models"] : ["Library", "library"];
  if (operation.status === "succeeded") return `${label} location updated`;
  // The status goes into the title as it is spelled, so "failed" gives "Model move failed". Past
  // this line the operation is running, which is what allows its phase to be read.
  if (operation.status !== "running") return `${label} move ${operation.status}`;
  // Each phase needs a key here, as one without would leave the dialog with no title and the bar
  // with no label.
  return {
    preparing: `Preparing ${store} move…`,
    copying: `Copying ${noun}…`,
    "verifying-copy": `Verifying destination ${noun}…`,
    "verifying-source": `Verifying original ${noun}…`,
    finalizing: `Finishing ${store} move…`,
    "cleaning-up": "Removing the incomplete copy…",
  }[operation.progress.phase];
}

/**
 * The last line takes whatever is neither running nor succeeded: "failed" gets the error colour,
 * another outcome the warning colour.
 */
function StatusMark({ status }: Pick<StorageOperation, "status">) {
  if (status === "running") return <Spinner className="size-5 text-muted-foreground" />;
  if (status === "succeeded") return <CircleCheck className="text-success" />;
  return <TriangleAlert className={status === "failed" ? "text-error" : "text-warning"} />;
}

/**
 * The title comes in as `label` and is also the bar's key. A new phase therefore mounts a new bar,
 * instead of one that carries on from the last phase's value.
 */
function MoveProgress(props: StorageRelocationProgress & { label: string }) {
  const { label, completedBytes, totalBytes } = props;
  // Without a total there is no share to work out, so the dialog shows its title and text alone.
  if (totalBytes <= 0) return null;
  // Rounded down, so 100 means that all the bytes are counted: 999 of 1000 give 99. The cap holds
  // if the count runs past the total.
  const percent = Math.min(100, Math.floor((completedBytes / totalBytes) * 100));
  return (
    <div className="flex flex-col gap-2.5">
      <Progress key={label} aria-label={label} value={percent} />
      <p className="text-muted-foreground text-xs tabular-nums">
        {percent}% · {formatBytes(completedBytes)} of {formatBytes(totalBytes)}
      </p>
    </div>
  );
}
