import { useCallback, useEffect, useState } from "react";
import type { AudiogramExportProgress, AudiogramExportRequest } from "../../../shared/exports";
import { reportRendererDiagnostic } from "../../api/renderer-diagnostics";
import { notify } from "../../page-kit/notify";

export type AudiogramExportState =
  | { status: "idle" | "choosing" }
  | { status: "running" | "cancelling"; progress: AudiogramExportProgress };

export type AudiogramExport = ReturnType<typeof useAudiogramExport>;

export function useAudiogramExport() {
  const [state, setState] = useState<AudiogramExportState>({ status: "idle" });

  useEffect(
    () =>
      window.electronAPI?.onAudiogramExportProgress?.((progress) =>
        setState((now) => {
          // An export that this page didn't start would never tell it of its end.
          if (now.status === "idle") return now;
          return { status: now.status === "cancelling" ? "cancelling" : "running", progress };
        }),
      ),
    [],
  );

  async function start(request: AudiogramExportRequest) {
    if (state.status !== "idle") return;
    const exportAudiogram = window.electronAPI?.exportAudiogram;
    if (!exportAudiogram) return notify.error("Audiogram export is unavailable.");
    setState({ status: "choosing" });
    try {
      const result = await exportAudiogram(request);
      if (result.status === "exported") notify.success(`Exported ${result.fileName}`);
    } catch (error) {
      const { projectKind, projectId, variationId } = request;
      const context = { projectKind, projectId, variationId };
      reportRendererDiagnostic("audiogram export failed", error, context);
      notify.error("Couldn’t export the audiogram.");
    }
    setState({ status: "idle" });
  }

  /** Never fails: what goes wrong with the export is told by its own answer. */
  const cancel = useCallback(async () => {
    const mark = (status: "running" | "cancelling") =>
      setState((now) => ("progress" in now ? { ...now, status } : now));
    mark("cancelling");
    await window.electronAPI?.cancelAudiogramExport?.().catch(() => {});
    mark("running");
  }, []);

  return { state, start, cancel };
}
