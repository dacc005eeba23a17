import { useMemo, useState } from "react";
import { useNavigate } from "react-router";
import { generatedAudioProjectApi } from "../../api/generated-audio-api";
import { generatedAudioEditorPath, getGeneratedAudioOwner } from "../../api/generated-audio-owner";
import type { ProjectView } from "../../api/generated-audio-views";
import { useDiskSpace } from "../../page-kit/disk-space";
import { BYPASS_PRESET_GUARD_STATE } from "../../page-kit/leave-guard";
import { usePresetLeaveGuard } from "../../page-kit/preset-guard";
import { useLatest } from "../../ui/use-latest";
import { selectedVariationOf } from "../editor-view";
import { useTrimSaves } from "../trim/trim-saves";
import type { useProjectMutation } from "../use-project-mutation";

/** The object stays the same between renders: a poll then redraws only the takes that changed. */
export interface VariationActions {
  select(variationId: string): void;
  makeOfficial(variationId: string): Promise<unknown>;
  stop(variationId: string): Promise<unknown>;
  retry(variationId: string): Promise<unknown>;
  retryTrimSave(variationId: string): Promise<unknown>;
  askToDelete(variationId: string): void;
}

export interface DeleteTarget {
  variationId: string;
  ordinal: number;
  /** The whole item goes with it. */
  isOnly: boolean;
}

interface Page {
  project: ProjectView;
  selectedVariationId: string | undefined;
  runProjectMutation: ReturnType<typeof useProjectMutation>["runProjectMutation"];
  reload(): Promise<unknown>;
}

const deletedItemIds = new Set<string>();

/** Its page then leads to the library, as do the history's entries, one for each chosen take. */
export function wasDeletedInEditor(projectId: string) {
  return deletedItemIds.has(projectId);
}

/** What can be done with the takes of one item, and which of them is about to be deleted. */
export function useVariationActions(page: Page) {
  const { id: projectId, projectKind: kind } = page.project;
  const navigate = useNavigate();
  const trimSaves = useTrimSaves();
  const { requestReplacement } = usePresetLeaveGuard();
  const { ensureDiskSpaceForGeneration } = useDiskSpace();
  const api = useMemo(() => generatedAudioProjectApi(kind), [kind]);
  const [deleteTarget, setDeleteTarget] = useState<DeleteTarget | null>(null);
  const [deletingVariationId, setDeletingVariationId] = useState<string | null>(null);
  const latest = useLatest({ ...page, navigate, ensureDiskSpaceForGeneration });

  const actions = useMemo<VariationActions>(() => {
    const change = (action: () => Promise<unknown>) => latest.current.runProjectMutation(action);
    return {
      select: (id) => latest.current.navigate(generatedAudioEditorPath(kind, projectId, id)),
      makeOfficial: (id) =>
        change(async () => {
          if (!(await trimSaves.retry(id))) {
            throw new Error("Save the trim before making this variation official.");
          }
          await api.makeVariationOfficial(projectId, id);
        }),
      stop: (id) => change(() => api.cancelVariation(projectId, id)),
      retry: (id) =>
        change(async () => {
          if (!(await latest.current.ensureDiskSpaceForGeneration())) return;
          await api.retryVariation(projectId, id);
        }),
      retryTrimSave: (id) => trimSaves.retry(id),
      askToDelete(variationId) {
        const { variations } = latest.current.project;
        const { ordinal } = variations.find(({ id }) => id === variationId) ?? {};
        if (ordinal) setDeleteTarget({ variationId, ordinal, isOnly: variations.length === 1 });
      },
    };
  }, [kind, projectId, api, trimSaves, latest]);

  async function deleteItem(variationId: string) {
    // An idle page hears nothing of the takes that come and go elsewhere.
    const [left, ...others] = (await api.getProject(projectId)).variations;
    if (left?.id !== variationId || others.length > 0) {
      await page.reload();
      if (left && others.length === 0) {
        setDeleteTarget({ variationId: left.id, ordinal: left.ordinal, isOnly: true });
      }
      const { noun } = getGeneratedAudioOwner(kind);
      const news = others.length > 0 ? "more variations" : "another variation";
      throw new Error(`This ${noun} has ${news} now, so nothing was deleted.`);
    }
    await api.deleteProject(projectId);
    deletedItemIds.add(projectId);
  }

  async function deleteTake(variationId: string) {
    const { project, selectedVariationId } = page;
    if (variationId === selectedVariationId) {
      const variations = project.variations.filter(({ id }) => id !== variationId);
      const next = selectedVariationOf({ ...project, variations }, null);
      await navigate(generatedAudioEditorPath(kind, projectId, next?.id), {
        replace: true,
        state: BYPASS_PRESET_GUARD_STATE,
      });
    }
    await api.deleteVariation(projectId, variationId);
  }

  async function confirmVariationDeletion({ variationId, isOnly }: DeleteTarget) {
    // The composer's form goes with the take. Once that is gone, "Cancel" has nothing to stay for.
    // An item that can't be deleted keeps its form, and so its preset.
    const losesForm = isOnly || variationId === page.selectedVariationId;
    if (losesForm && !(await requestReplacement((preset) => isOnly || preset?.detach()))) return;
    setDeleteTarget(null);
    setDeletingVariationId(variationId);
    const deleted = await page.runProjectMutation(() =>
      isOnly ? deleteItem(variationId) : deleteTake(variationId),
    );
    setDeletingVariationId(null);
    if (deleted) trimSaves.forget(variationId);
  }

  return {
    actions,
    deletingVariationId,
    deletion: {
      target: deleteTarget,
      onConfirm: confirmVariationDeletion,
      onClose: () => setDeleteTarget(null),
    },
  };
}
