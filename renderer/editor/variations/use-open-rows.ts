import { useCallback, useState } from "react";
import type { ProjectView, VariationView } from "../../api/generated-audio-views";
import { variationProgressLabel } from "../editor-view";
import type { TrimSaveState } from "../trim/trim-save-queue";

interface OpenRows {
  /** The one that the user opened. Undefined means the official take's, null none. */
  own?: string | null;
  /** Those that opened by themselves. */
  urgent: string[];
}

/**
 * The takes that show their details. Beside the user's own row, those open by themselves that have
 * the only way to save a trim that failed, or to stop or retry the latest or the selected take.
 */
export function useOpenRows(
  { variations, officialVariationId }: ProjectView,
  selected: VariationView | undefined,
  trimStates: Record<string, TrimSaveState | undefined>,
) {
  const [{ own = officialVariationId, urgent }, setRows] = useState<OpenRows>({ urgent: [] });
  const [knownNeeds, setKnownNeeds] = useState<string[]>([]);

  const needs = variations.flatMap((take) => {
    const { id, status } = take;
    if (trimStates[id] === "error") return { id, need: `save ${id}` };
    if (status === "completed" || ![selected, variations.at(-1)].includes(take)) return [];
    return { id, need: `${variationProgressLabel(take) ? "stop" : "retry"} ${id}` };
  });
  const hasNews = needs.some(({ need }) => !knownNeeds.includes(need));
  if (hasNews) setRows(({ own = null }) => ({ own, urgent: needs.map(({ id }) => id) }));
  if (hasNews || needs.length < knownNeeds.length) setKnownNeeds(needs.map(({ need }) => need));

  const toggleRow = useCallback((id: string, open: boolean) => {
    setRows(({ own = null, urgent }) => {
      if (open) return { own: id, urgent };
      return { own: own === id ? null : own, urgent: urgent.filter((other) => other !== id) };
    });
  }, []);
  return { openRowIds: [own, ...urgent], toggleRow };
}
