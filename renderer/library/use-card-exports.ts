import { useCallback, useRef, useState } from "react";
import { useNavigate } from "react-router";
import type { GeneratedAudioExportFormat, GeneratedAudioExportRange } from "../../shared/exports";
import { audiogramPath, getGeneratedAudioOwner } from "../api/generated-audio-owner";
import { TRIM_NOT_SAVED, useTrimSaves } from "../editor/trim/trim-saves";
import { exportGeneratedAudioWithToast } from "../page-kit/export-reports";
import { notify } from "../page-kit/notify";
import type { LibraryCardItem } from "./library-card-items";

/**
 * The ways out of a list's cards: different items side by side, and each item once at a time. What
 * leaves is made from the stored trim, so an edit that is still being saved is waited for.
 */
export function useCardExports() {
  const trimSaves = useTrimSaves();
  const navigate = useNavigate();
  const running = useRef(new Set<string>());
  const [exportingIds, setExportingIds] = useState<ReadonlySet<string>>(new Set());

  const afterSaving = useCallback(
    async ({ id, variationId }: LibraryCardItem, leave: () => unknown) => {
      if (running.current.has(id)) return;
      setExportingIds(new Set(running.current.add(id)));
      if (await trimSaves.retry(variationId)) await leave();
      else notify.error(TRIM_NOT_SAVED);
      running.current.delete(id);
      setExportingIds(new Set(running.current));
    },
    [trimSaves],
  );

  const exportItem = useCallback(
    (item: LibraryCardItem, format: GeneratedAudioExportFormat, range: GeneratedAudioExportRange) =>
      afterSaving(item, () => {
        const { projectKind, projectId, variationId } = item;
        const { noun } = getGeneratedAudioOwner(projectKind);
        return exportGeneratedAudioWithToast(
          { projectKind, projectId, variationId, range, format },
          window.electronAPI?.exportGeneratedAudio,
          { ...notify, error: () => notify.error(`Couldn’t export ${noun}`) },
        );
      }),
    [afterSaving],
  );

  const createAudiogram = useCallback(
    (item: LibraryCardItem) => {
      const page = window.location.pathname;
      return afterSaving(item, () => {
        // While a slow save was waited for, the user may have gone elsewhere.
        if (page !== window.location.pathname) return;
        return navigate(audiogramPath(item.projectKind, item.projectId, item.variationId));
      });
    },
    [afterSaving, navigate],
  );

  return { exportingIds, exportItem, createAudiogram };
}
