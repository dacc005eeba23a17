import { useCallback, useEffect, useRef, useState } from "react";
import {
  isActiveDownloadStatus,
  type ModelCatalogResponse,
  type ModelDownloadProgress,
  type ModelView,
} from "../../shared/models";
import { apiDelete, apiGet, apiPost, errorText } from "../api/api-client";
import { poll, useAnswer } from "../api/polling";
import { isDownloading } from "./catalog-entries";

export type ModelsCatalog = ReturnType<typeof useModelsCatalog>;

const DOWNLOAD_POLL_MS = 750;

const pathOf = (modelId: string) => `/api/models/${encodeURIComponent(modelId)}`;

/** The catalogue, the model whose details are open, and what can be done with it. */
export function useModelsCatalog() {
  const { data, error, refresh, changeModel, applyProgress } = useCatalog();
  const [dialog, setDialog] = useState<DialogState | null>(null);
  /** Rises when the dialog opens or closes: what was asked for before has nothing to say in it. */
  const generation = useRef(0);

  function dialogUpdater() {
    const own = generation.current;
    return (patch: Partial<DialogState>) => {
      if (own === generation.current) setDialog((shown) => shown && { ...shown, ...patch });
    };
  }

  async function openModel(selectedId: string) {
    generation.current++;
    const update = dialogUpdater();
    setDialog({ selectedId, detailLoading: true, actionError: null });
    try {
      // Only the size is news. The rest may be older than a download that has begun meanwhile.
      const { packageBytes, packageBytesExact } = await apiGet<ModelView>(pathOf(selectedId));
      changeModel(selectedId, (model) => ({ ...model, packageBytes, packageBytesExact }));
    } catch (failure) {
      update({ actionError: errorText(failure, "Failed to load model details.") });
    }
    update({ detailLoading: false });
  }

  async function act(fallback: string, action: () => Promise<unknown>) {
    const update = dialogUpdater();
    update({ actionError: null });
    await action().catch((failure) => update({ actionError: errorText(failure, fallback) }));
  }

  return {
    data,
    error,
    loading: !data && !error,
    refresh,
    selectedId: dialog?.selectedId ?? null,
    detailLoading: dialog?.detailLoading ?? false,
    actionError: dialog?.actionError ?? null,
    openModel,
    closeModel() {
      generation.current++;
      setDialog(null);
    },
    startDownload: (id: string) =>
      act("Could not start download.", async () => {
        await applyProgress(await apiPost<ModelDownloadProgress>(`${pathOf(id)}/download`));
        // This overtakes a load from before the start, whose answer would end the polling.
        await refresh();
      }),
    cancelDownload: (id: string) =>
      act("Could not cancel download.", () =>
        apiPost<ModelDownloadProgress>(`${pathOf(id)}/download/cancel`).then(applyProgress),
      ),
    deleteModel: (id: string) =>
      act("Could not delete model.", async () => {
        const deleted = await apiDelete<ModelView>(pathOf(id));
        changeModel(id, () => deleted);
        await refresh();
      }),
  };
}

/** The list only estimates a size that a model's details have told exactly. */
function withKnownSize(model: ModelView, known: readonly ModelView[]) {
  const exact = known.find(({ id, packageBytesExact }) => id === model.id && packageBytesExact);
  return exact ? { ...model, packageBytes: exact.packageBytes, packageBytesExact: true } : model;
}

interface DialogState {
  selectedId: string;
  detailLoading: boolean;
  actionError: string | null;
}

/** Follows every download that runs, wherever it was started. */
function useCatalog() {
  const [data, setData, latest] = useAnswer<ModelCatalogResponse | null>(null);
  const [error, setError] = useState<string | null>(null);
  const newestLoad = useRef(0);

  const refresh = useCallback(async () => {
    const own = ++newestLoad.current;
    try {
      const catalog = await apiGet<ModelCatalogResponse>("/api/models");
      if (own !== newestLoad.current) return;
      const known = latest.current?.models ?? [];
      setData({ ...catalog, models: catalog.models.map((model) => withKnownSize(model, known)) });
      setError(null);
    } catch (failure) {
      if (own === newestLoad.current) setError(errorText(failure, "Failed to load models."));
    }
  }, [setData, latest]);
  useEffect(() => void refresh(), [refresh]);

  const changeModel = useCallback(
    (modelId: string, change: (model: ModelView) => ModelView) => {
      const catalog = latest.current;
      if (!catalog) return;
      const models = catalog.models.map((model) => (model.id === modelId ? change(model) : model));
      setData({ ...catalog, models });
    },
    [setData, latest],
  );

  const applyProgress = useCallback(
    async (progress: ModelDownloadProgress) => {
      // Its end changes more than the download: what is installed, and the free disk.
      if (!isActiveDownloadStatus(progress.status)) return refresh();
      changeModel(progress.modelId, (model) => ({ ...model, download: progress }));
    },
    [changeModel, refresh],
  );

  const anyDownloads = data?.models.some(isDownloading) ?? false;
  useEffect(() => {
    if (!anyDownloads) return;
    const follow = ({ id }: ModelView) =>
      apiGet<ModelDownloadProgress>(`${pathOf(id)}/download`).then(applyProgress, () => {});
    const round = () => Promise.all(latest.current?.models.filter(isDownloading).map(follow) ?? []);
    return poll(round, { everyMs: DOWNLOAD_POLL_MS });
  }, [anyDownloads, applyProgress, latest]);

  return { data, error, refresh, changeModel, applyProgress };
}
