import { TriangleAlert } from "lucide-react";
import type { DiskSpaceStatus } from "../../shared/disk-space";
import { DEFAULT_APP_SETTINGS } from "../api/settings-client";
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
import { formatBytes } from "../ui/format-bytes";
import { IconTile } from "../ui/icon-tile";

interface DiskSpaceDialogProps {
  status: DiskSpaceStatus;
  checking: boolean;
  onCheck(): void;
  onDismiss(): void;
}

export function DiskSpaceDialog({ status, checking, onCheck, onDismiss }: DiskSpaceDialogProps) {
  const critical = status.tier === "critical";
  const { title, description, advice, dismissLabel } = warningTexts(status);
  return (
    <AlertDialog open onOpenChange={onDismiss}>
      <AlertDialogContent className={critical ? "max-w-lg" : undefined}>
        <AlertDialogHeader>
          <div className="mb-1 flex items-center gap-3">
            <IconTile
              className={critical ? "bg-error/10 text-error" : "bg-warning/12 text-warning"}
            >
              <TriangleAlert />
            </IconTile>
            <AlertDialogTitle>{title}</AlertDialogTitle>
          </div>
          <AlertDialogDescription>{description}</AlertDialogDescription>
        </AlertDialogHeader>
        <p className="wrap-anywhere rounded-lg bg-wash px-3 py-2.5 text-[0.8125rem]/5">{advice}</p>
        <AlertDialogFooter>
          <Button variant="outline" busy={checking} onClick={onCheck}>
            {checking ? "Checking…" : "Check again"}
          </Button>
          <AlertDialogCancel asChild>
            <Button>{dismissLabel}</Button>
          </AlertDialogCancel>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}

function warningTexts({ tier, freeBytes, criticalBytes, libraryPath }: DiskSpaceStatus) {
  const free = formatBytes(freeBytes);
  const limit = formatBytes(criticalBytes);
  const path = libraryPath || DEFAULT_APP_SETTINGS.libraryStorage.defaultLocation;
  if (tier === "critical") {
    return {
      title: "Your disk is almost full",
      description: `Only ${free} is free on the drive holding ${path}. Each generation writes a finished WAV, a temporary copy while it renders, and a waveform cache the editor reads back — under ${limit} those writes fail partway through and the editor shows an error where the waveform should be. Generating stays turned off until there is more room.`,
      advice: `Empty the Trash, then delete generations you no longer need from Songs, Samples, and Sound FX — those files live in ${path}/generations. Choose Check again once you have freed some space.`,
      dismissLabel: "Continue without generating",
    };
  }
  return {
    title: "Your disk is running low",
    description: `${free} is free on the drive holding ${path}. A generated track costs roughly 30–60 MB once its WAV, temporary render copy, and waveform cache are counted, so a long session can run through several gigabytes. Tolmira turns generating off below ${limit}.`,
    advice:
      "Emptying the Trash and deleting generations you no longer need from Songs, Samples, and Sound FX is usually the quickest win.",
    dismissLabel: "Got it",
  };
}
