import { Trash2 } from "lucide-react";
import { useRef, useState } from "react";
import { getGeneratedAudioOwner } from "../app/generated-audio-owner";
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "../ui/alert-dialog";
import { Button } from "../ui/button";
import type { LibraryCardItem } from "./library-card-items";

interface DeleteItemDialogProps {
  /** Null while no question is open. */
  item: LibraryCardItem | null;
  onConfirm(item: LibraryCardItem): void;
  onClose(): void;
  /** The button that opened the question leaves with its card, so the focus needs another place. */
  focusAfterDeletion(): void;
}

export function DeleteItemDialog({
  item,
  onConfirm,
  onClose,
  focusAfterDeletion,
}: DeleteItemDialogProps) {
  // The dialog fades out with the words that it had.
  const [shown, setShown] = useState(item);
  if (item && item !== shown) setShown(item);
  const confirmed = useRef(false);
  if (!shown) return null;

  function placeFocus(event: Event) {
    if (!confirmed.current) return;
    confirmed.current = false;
    event.preventDefault();
    focusAfterDeletion();
  }

  return (
    <AlertDialog open={item !== null} onOpenChange={onClose}>
      <AlertDialogContent onCloseAutoFocus={placeFocus}>
        <AlertDialogHeader>
          <AlertDialogTitle className="wrap-anywhere">Delete “{shown.title}”?</AlertDialogTitle>
          <AlertDialogDescription>
            This permanently removes the generated audio file and its generation history. This
            action cannot be undone.
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel asChild>
            <Button variant="outline">Cancel</Button>
          </AlertDialogCancel>
          <AlertDialogAction asChild>
            <Button
              variant="destructive"
              onClick={() => {
                if (!item) return;
                confirmed.current = true;
                onConfirm(item);
              }}
            >
              <Trash2 />
              Delete {getGeneratedAudioOwner(shown.projectKind).noun}
            </Button>
          </AlertDialogAction>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
