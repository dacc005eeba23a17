/*
 * Asks what to do about trims that couldn't be saved before the window closes. It shows the
 * question held in the gate's store and passes the choice back as retry, discard or cancel. The
 * gate then clears the question, which closes the dialog, or updates it after another attempt.
 */
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "../ui/alert-dialog";
import { Button } from "../ui/button";
import { useStore } from "../ui/store";
import { useLastShown } from "../ui/use-last-shown";
import type { LeaveGuard } from "./leave-guard";

export function UnsavedWorkDialog({ guard: { unsavedWork } }: { guard: LeaveGuard }) {
  const { question } = useStore(unsavedWork.state);
  // Keeps the titles on display when the question has become null and the dialog is closing.
  const shown = useLastShown(question);
  if (!shown) return null;

  // Two titles read “A” and “B”, three read “A”, “B”, and “C”.
  const items = new Intl.ListFormat("en").format(shown.titles.map((title) => `“${title}”`));
  // Escape and the Cancel button both arrive through `onOpenChange`, which is why that button has
  // no handler of its own. Cancel and Discard stay enabled during a retry, so the user isn't tied
  // to a slow save.
  return (
    <AlertDialog open={question !== null} onOpenChange={() => unsavedWork.answer("cancel")}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>Trim save failed</AlertDialogTitle>
          <AlertDialogDescription>
            Your latest trim of {items} isn’t saved yet. Try again, or discard it and keep the trim
            that was saved before.
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel asChild>
            <Button variant="outline">Cancel</Button>
          </AlertDialogCancel>
          <Button variant="discard" onClick={() => unsavedWork.answer("discard")}>
            Discard
          </Button>
          <Button busy={shown.saving} onClick={() => unsavedWork.answer("retry")}>
            Retry trim save
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
