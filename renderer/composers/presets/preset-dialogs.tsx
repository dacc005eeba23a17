import { Trash2 } from "lucide-react";
import { type FormEvent, type RefObject, useEffect, useRef, useState } from "react";
import { errorMessage } from "../../../shared/errors";
import { GENERATED_AUDIO_LABELS } from "../../../shared/generated-audio";
import { MAX_PRESET_NAME_LENGTH } from "../../../shared/kinds/generated-audio-presets";
import { codePointLength, collapseWhitespace } from "../../../shared/text";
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
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "../../ui/dialog";
import { Input } from "../../ui/input";
import { Notice } from "../../ui/notice";
import type { ComposedKind } from "../drafts";
import type { Preset } from "./preset-client";

interface PresetDialogProps {
  /** What opened either dialog is gone or disabled by the time it closes. */
  returnFocusTo: RefObject<HTMLElement | null>;
  onClose(): void;
}

interface NameFormProps extends PresetDialogProps {
  selectedName: string | undefined;
  busy: boolean;
  saving: boolean;
  onCreate(name: string): Promise<void>;
}

export function NamePresetDialog({ open, ...form }: NameFormProps & { open: boolean }) {
  return (
    <Dialog open={open} onOpenChange={() => form.busy || form.onClose()}>
      <DialogContent onCloseAutoFocus={focusing(form.returnFocusTo)}>
        <NameForm {...form} />
      </DialogContent>
    </Dialog>
  );
}

function NameForm({ selectedName, busy, saving, onCreate, onClose }: NameFormProps) {
  const [title] = useState(selectedName === undefined ? "Save preset" : "Save preset as");
  const [name, setName] = useState(selectedName ?? "");
  const [error, setError] = useState<string | null>(null);
  const field = useRef<HTMLInputElement>(null);

  // On opening, and again after a refusal, the next key replaces the name.
  useEffect(() => {
    if (busy) return;
    const frame = requestAnimationFrame(() => {
      if (document.activeElement === field.current) return;
      field.current?.focus();
      field.current?.select();
    });
    return () => cancelAnimationFrame(frame);
  }, [busy]);

  async function submit(event: FormEvent) {
    event.preventDefault();
    if (busy) return;
    const length = codePointLength(collapseWhitespace(name.normalize("NFKC")));
    if (length < 1 || length > MAX_PRESET_NAME_LENGTH) {
      return setError(
        `Preset name must contain between 1 and ${MAX_PRESET_NAME_LENGTH} characters.`,
      );
    }
    await onCreate(name).then(onClose, (failure) =>
      setError(errorMessage(failure, "Couldn’t save the preset.")),
    );
  }

  return (
    <form onSubmit={submit} className="contents">
      <DialogHeader>
        <DialogTitle>{title}</DialogTitle>
        <DialogDescription>Name this reusable set of generation inputs.</DialogDescription>
      </DialogHeader>
      <div className="flex flex-col gap-2">
        <label htmlFor="preset-name" className="font-medium">
          Preset name
        </label>
        <Input
          id="preset-name"
          ref={field}
          autoComplete="off"
          maxLength={MAX_PRESET_NAME_LENGTH}
          aria-invalid={error !== null}
          value={name}
          disabled={busy}
          onChange={({ target }) => {
            setName(target.value);
            setError(null);
          }}
          className="h-9"
        />
        {error && <Notice>{error}</Notice>}
      </div>
      <DialogFooter>
        <Button variant="outline" disabled={busy} onClick={onClose}>
          Cancel
        </Button>
        <Button type="submit" busy={saving} disabled={busy || name.trim() === ""}>
          {saving ? "Saving…" : "Save"}
        </Button>
      </DialogFooter>
    </form>
  );
}

interface DeleteQuestionProps extends PresetDialogProps {
  projectKind: ComposedKind;
  /** Null while no question is open. */
  preset: Preset | null;
  isSelected: boolean;
  deleting: boolean;
  onDelete(presetId: string): Promise<void>;
}

export function DeletePresetDialog(props: DeleteQuestionProps) {
  const { preset, deleting, returnFocusTo, onClose } = props;
  return (
    <AlertDialog open={preset !== null} onOpenChange={() => deleting || onClose()}>
      <AlertDialogContent onCloseAutoFocus={focusing(returnFocusTo)}>
        <DeleteQuestion {...props} />
      </AlertDialogContent>
    </AlertDialog>
  );
}

function DeleteQuestion({
  projectKind,
  deleting,
  onDelete,
  onClose,
  ...props
}: DeleteQuestionProps) {
  // The dialog fades out with the words that it had.
  const [{ preset, isSelected }] = useState(props);
  const [error, setError] = useState<string | null>(null);
  if (!preset) return null;

  async function confirm(presetId: string) {
    setError(null);
    await onDelete(presetId).then(onClose, (failure) =>
      setError(errorMessage(failure, "Couldn’t delete the preset.")),
    );
  }

  return (
    <>
      <AlertDialogHeader>
        <AlertDialogTitle className="wrap-anywhere">Delete “{preset.name}”?</AlertDialogTitle>
        <AlertDialogDescription>
          This permanently deletes this {GENERATED_AUDIO_LABELS[projectKind]} preset.{" "}
          {isSelected
            ? "Your current composer inputs will remain, but they will no longer be linked to a saved preset."
            : "Your current composer inputs and selected preset will remain unchanged."}
        </AlertDialogDescription>
      </AlertDialogHeader>
      {error && <Notice>{error}</Notice>}
      <AlertDialogFooter>
        <AlertDialogCancel asChild>
          <Button variant="outline" disabled={deleting}>
            Cancel
          </Button>
        </AlertDialogCancel>
        <Button
          variant="destructive"
          busy={deleting}
          aria-busy={deleting}
          onClick={() => confirm(preset.id)}
        >
          {!deleting && <Trash2 />}
          {deleting ? "Deleting…" : "Delete preset"}
        </Button>
      </AlertDialogFooter>
    </>
  );
}

function focusing(target: RefObject<HTMLElement | null>) {
  return (event: Event) => {
    event.preventDefault();
    target.current?.focus();
  };
}
