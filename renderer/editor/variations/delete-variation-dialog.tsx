import { Trash2 } from "lucide-react";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { getGeneratedAudioOwner } from "../../api/generated-audio-owner";
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "../../ui/alert-dialog";
import { Button } from "../../ui/button";
import { useLastShown } from "../../ui/use-last-shown";
import type { DeleteTarget } from "./variation-actions";

interface DeleteVariationDialogProps {
  kind: GeneratedAudioProjectKind;
  target: DeleteTarget | null;
  disabled: boolean;
  /** It may ask another question first, on top of this one. */
  onConfirm(target: DeleteTarget): void;
  onClose(): void;
}

export function DeleteVariationDialog(props: DeleteVariationDialogProps) {
  const { kind, target, disabled, onConfirm, onClose } = props;
  const shown = useLastShown(target);
  if (!shown) return null;
  const { noun, hasTagAssignments } = getGeneratedAudioOwner(kind);
  const tags = hasTagAssignments ? ", and tag assignments" : "";
  return (
    <AlertDialog open={target !== null} onOpenChange={onClose}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>
            {shown.isOnly ? `Delete this ${noun}?` : `Delete Variation ${shown.ordinal}?`}
          </AlertDialogTitle>
          <AlertDialogDescription>
            {shown.isOnly
              ? `This is the only variation. Deleting it permanently removes the entire ${noun} project, its generated audio, edit state${tags}. This action cannot be undone.`
              : "This permanently removes the generated audio and edit state for this variation. This action cannot be undone."}
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel asChild>
            <Button variant="outline">Cancel</Button>
          </AlertDialogCancel>
          <Button
            variant="destructive"
            disabled={disabled}
            onClick={() => target && onConfirm(target)}
          >
            <Trash2 />
            Delete {shown.isOnly ? noun : "variation"}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
