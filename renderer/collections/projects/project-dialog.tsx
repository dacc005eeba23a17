import { Pencil, Plus } from "lucide-react";
import { type FormEvent, useEffect, useId, useRef, useState } from "react";
import {
  MAX_PROJECT_DESCRIPTION_LENGTH,
  MAX_PROJECT_NAME_LENGTH,
  type TolmiraProject,
} from "../../../shared/projects";
import { errorText } from "../../api/api-client";
import { THEME_AREA_CLASSES } from "../../theme/area-classes";
import { Button } from "../../ui/button";
import { Dialog, DialogClose, DialogContent, DialogFooter, DialogTitle } from "../../ui/dialog";
import { Input } from "../../ui/input";
import { Notice } from "../../ui/notice";
import { Textarea } from "../../ui/textarea";
import { type CoverChoice, CoverField, UNCHANGED_COVER } from "./cover-field";

export interface ProjectDraft {
  name: string;
  description: string;
  cover: CoverChoice;
}

interface ProjectDialogProps {
  open: boolean;
  /** The one to edit. Without it the dialog creates one. */
  project?: TolmiraProject;
  /** The dialog closes when this succeeds, and shows why when it fails. */
  onSubmit(draft: ProjectDraft): Promise<void>;
  onClose(): void;
}

const CREATING = {
  title: "Create project",
  SubmitIcon: Plus,
  submitLabel: "Create project",
  busyLabel: "Creating…",
  failure: "Couldn’t create the Project.",
};

const EDITING = {
  title: "Edit project",
  SubmitIcon: Pencil,
  submitLabel: "Save changes",
  busyLabel: "Saving…",
  failure: "Couldn’t update the Project.",
};

export function ProjectDialog({ open, ...form }: ProjectDialogProps) {
  const [busy, setBusy] = useState(false);
  return (
    <Dialog open={open} onOpenChange={() => busy || form.onClose()}>
      <DialogContent aria-describedby={undefined} className={THEME_AREA_CLASSES.projects}>
        <ProjectForm {...form} busy={busy} setBusy={setBusy} />
      </DialogContent>
    </Dialog>
  );
}

/** Lives only while the dialog is open, so every opening starts afresh. */
function ProjectForm({
  project,
  onSubmit,
  onClose,
  busy,
  setBusy,
}: Omit<ProjectDialogProps, "open"> & { busy: boolean; setBusy(busy: boolean): void }) {
  const { title, SubmitIcon, submitLabel, busyLabel, failure } = project ? EDITING : CREATING;
  const [name, setName] = useState(project?.name ?? "");
  const [description, setDescription] = useState(project?.description ?? "");
  const [cover, setCover] = useState(UNCHANGED_COVER);
  const [error, setError] = useState<string | null>(null);
  const id = useId();
  const nameField = useRef<HTMLInputElement>(null);

  // A field that was disabled while the host worked has lost the focus.
  useEffect(() => {
    if (error && !document.activeElement?.closest("form")) nameField.current?.focus();
  }, [error]);

  async function submit(event: FormEvent) {
    event.preventDefault();
    if (busy || name.trim() === "") return;
    setBusy(true);
    setError(null);
    try {
      await onSubmit({ name, description, cover });
      onClose();
    } catch (refusal) {
      setError(errorText(refusal, failure));
    } finally {
      setBusy(false);
    }
  }

  const workLabel = cover.kind === "generated" ? "Generating cover…" : busyLabel;
  return (
    <form onSubmit={submit} className="flex flex-col gap-5 short:gap-3">
      <DialogTitle>{title}</DialogTitle>
      <div className="flex flex-col gap-1.5">
        <label htmlFor={`${id}-name`} className="font-medium text-[0.8125rem]">
          Name
        </label>
        <Input
          ref={nameField}
          id={`${id}-name`}
          required
          maxLength={MAX_PROJECT_NAME_LENGTH}
          placeholder="Project name"
          autoComplete="off"
          disabled={busy}
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
      </div>
      <div className="flex flex-col gap-1.5">
        <label htmlFor={`${id}-description`} className="font-medium text-[0.8125rem]">
          Description <span className="sr-only">optional</span>
        </label>
        <Textarea
          id={`${id}-description`}
          rows={4}
          maxLength={MAX_PROJECT_DESCRIPTION_LENGTH}
          placeholder="What are you making? (optional)"
          disabled={busy}
          value={description}
          onChange={(event) => setDescription(event.target.value)}
          className="field-sizing-fixed"
        />
      </div>
      <CoverField
        choice={cover}
        hasCover={project?.hasCoverImage ?? false}
        offersGeneration={!project}
        disabled={busy}
        onChange={setCover}
        onError={setError}
      />
      {error && <Notice>{error}</Notice>}
      <DialogFooter>
        <DialogClose asChild>
          <Button variant="outline" disabled={busy}>
            Cancel
          </Button>
        </DialogClose>
        <Button type="submit" busy={busy} disabled={name.trim() === ""}>
          {!busy && <SubmitIcon />}
          {busy ? workLabel : submitLabel}
        </Button>
      </DialogFooter>
    </form>
  );
}
