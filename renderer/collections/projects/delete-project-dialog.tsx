import { Trash2 } from "lucide-react";
import { useState } from "react";
import type { TolmiraProject } from "../../../shared/projects";
import { errorText } from "../../api/api-client";
import { deleteProjectRequest } from "../../api/projects-client";
import { notify } from "../../page-kit/notify";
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

interface DeleteProjectDialogProps {
  /** Null while no question is open. */
  project: TolmiraProject | null;
  onDeleted(project: TolmiraProject): void;
  onClose(): void;
}

/** Stays open when the deletion fails, for a second try. */
export function DeleteProjectDialog({ project, onDeleted, onClose }: DeleteProjectDialogProps) {
  const [deleting, setDeleting] = useState(false);
  const name = useLastShown(project)?.name;

  async function confirm() {
    if (!project) return;
    setDeleting(true);
    try {
      await deleteProjectRequest(project.id);
      notify.success("Project deleted");
      onClose();
      onDeleted(project);
    } catch (error) {
      notify.error(errorText(error, "Couldn’t delete the Project."));
    } finally {
      setDeleting(false);
    }
  }

  return (
    <AlertDialog open={project !== null} onOpenChange={() => deleting || onClose()}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle className="wrap-anywhere">Delete “{name}”?</AlertDialogTitle>
          <AlertDialogDescription>
            This deletes the Project, its cover image, and its memberships. Songs, Samples, Sound
            FX, and Tones remain intact in their libraries.
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel asChild>
            <Button variant="outline" disabled={deleting}>
              Cancel
            </Button>
          </AlertDialogCancel>
          <Button variant="destructive" busy={deleting} onClick={confirm}>
            {!deleting && <Trash2 />}
            {deleting ? "Deleting…" : "Delete Project"}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
