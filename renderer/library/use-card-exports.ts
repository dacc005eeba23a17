import { useCallback, useRef, useState } from "react";
import type { GeneratedAudioExportFormat, GeneratedAudioExportRange } from "../../shared/exports";
import { getGeneratedAudioOwner } from "../api/generated-audio-owner";
import { exportGeneratedAudioWithToast } from "../page-kit/export-reports";
import { notify } from "../page-kit/notify";
import type { LibraryCardItem } from "./library-card-items";

/** The exports of a list's cards: different items side by side, and each item once at a time. */
export function useCardExports() {
  const running = useRef(new Set<string>());
  const [exportingIds, setExportingIds] = useState<ReadonlySet<string>>(new Set());

  const exportItem = useCallback(
    async (
      { id, projectKind, projectId, variationId }: LibraryCardItem,
      format: GeneratedAudioExportFormat,
      range: GeneratedAudioExportRange,
    ) => {
      if (running.current.has(id)) return;
      setExportingIds(new Set(running.current.add(id)));
      const { noun } = getGeneratedAudioOwner(projectKind);
      await exportGeneratedAudioWithToast(
        { projectKind, projectId, variationId, range, format },
        window.electronAPI?.exportGeneratedAudio,
        { ...notify, error: () => notify.error(`Couldn’t export ${noun}`) },
      );
      running.current.delete(id);
      setExportingIds(new Set(running.current));
    },
    [],
  );

  return { exportingIds, exportItem };
}
