import { useRef, useState } from "react";
import type { GeneratedAudioExportRequest } from "../../../shared/exports";
import { getGeneratedAudioOwner } from "../../api/generated-audio-owner";
import { exportGeneratedAudioWithToast } from "../../page-kit/export-reports";
import { usePresetLeaveGuard } from "../../page-kit/preset-guard";
import type { TrimSaveQueue } from "./trim-save-queue";
import { TRIM_NOT_SAVED } from "./trim-saves";

export type VariationEditorOperation =
  { status: "saving" | "exporting" } | { status: "succeeded" | "failed"; message: string };

const SAVE_FAILED = { status: "failed", message: TRIM_NOT_SAVED } as const;

/** What leaves the editor is made from the stored trim, so the trim is saved first. */
export function useEditorOperation(saveQueue: TrimSaveQueue) {
  const { runWithNavigationBlocked } = usePresetLeaveGuard();
  const [operation, setOperation] = useState<VariationEditorOperation | null>(null);
  // Not state: a second click can come before the next render.
  const running = useRef(false);

  /** `work` answers what the dialog says in the end, if anything. Answers whether it has run. */
  async function afterSaving(work: () => Promise<VariationEditorOperation | null>) {
    if (running.current) return false;
    running.current = true;
    setOperation({ status: "saving" });
    const outcome = await runWithNavigationBlocked(async () =>
      (await saveQueue.retry()) ? work() : SAVE_FAILED,
    ).catch(() => SAVE_FAILED);
    running.current = false;
    setOperation(outcome);
    return outcome !== SAVE_FAILED;
  }

  const exportAudio = (request: GeneratedAudioExportRequest) =>
    afterSaving(async () => {
      setOperation({ status: "exporting" });
      let outcome: VariationEditorOperation | null = null;
      const succeed = (message: string) => {
        outcome = { status: "succeeded", message };
      };
      await exportGeneratedAudioWithToast(request, window.electronAPI?.exportGeneratedAudio, {
        success: succeed,
        warning: succeed,
        error() {
          const { noun } = getGeneratedAudioOwner(request.projectKind);
          outcome = { status: "failed", message: `Couldn’t export ${noun}. Try again.` };
        },
      });
      return outcome;
    });

  /** `leave` navigates, so it is called once navigation is free again. */
  async function handOff(leave: () => void) {
    if (await afterSaving(async () => null)) leave();
  }

  return { operation, exportAudio, handOff, dismiss: () => setOperation(null) };
}
