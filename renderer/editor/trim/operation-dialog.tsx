/*
 * Shows the progress and outcome of a save or an export in a modal dialog. The operation's status
 * picks title and icon, and the presence of a message decides whether the user may close it.
 */
import { Check, TriangleAlert } from "lucide-react";
import { Button } from "../../ui/button";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "../../ui/dialog";
import { IconTile } from "../../ui/icon-tile";
import { Spinner } from "../../ui/spinner";
import { useLastShown } from "../../ui/use-last-shown";
import type { VariationEditorOperation } from "./use-editor-operation";

/**
 * Keyed by the operation's status. A new status needs an entry here, because the lookup below is
 * destructured at once.
 */
const LOOKS = {
  saving: { title: "Saving trim…", icon: <Spinner /> },
  exporting: { title: "Exporting audio…", icon: <Spinner /> },
  succeeded: { title: "Audio exported", icon: <Check className="text-success" /> },
  failed: { title: "Couldn’t complete the action", icon: <TriangleAlert className="text-error" /> },
};

export function GeneratedAudioOperationDialog({
  operation,
  onClose,
  returnFocus,
}: {
  operation: VariationEditorOperation | null;
  onClose(): void;
  /** The menu that led here is gone, and its button was disabled when the dialog opened. */
  returnFocus(): void;
}) {
  // The content is read from `shown` but the open flag from `operation`, so the dialog can close
  // with its text still in place.
  const shown = useLastShown(operation);
  if (!shown) return null;
  const { title, icon } = LOOKS[shown.status];
  // While this is null the work is still running: requests to close are ignored, and there is no
  // Done button.
  const message = "message" in shown ? shown.message : null;
  return (
    <Dialog open={operation !== null} onOpenChange={() => message !== null && onClose()}>
      <DialogContent
        onCloseAutoFocus={(event) => {
          // Cancels the dialog's own choice of where the focus goes on closing, so that
          // `returnFocus` decides.
          event.preventDefault();
          returnFocus();
        }}
        onInteractOutside={(event) => event.preventDefault()}
        className="max-w-sm"
      >
        <div className="flex items-start gap-4">
          <IconTile className="size-10">{icon}</IconTile>
          <DialogHeader className="min-w-0 gap-0.5">
            <DialogTitle>{title}</DialogTitle>
            <DialogDescription aria-live="polite">
              {message ?? "Please wait until this finishes."}
            </DialogDescription>
          </DialogHeader>
        </div>
        {message !== null && (
          <DialogFooter>
            <Button autoFocus onClick={onClose}>
              Done
            </Button>
          </DialogFooter>
        )}
      </DialogContent>
    </Dialog>
  );
}
