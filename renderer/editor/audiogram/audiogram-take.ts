import { useEffect, useState } from "react";
import { audiogramBadgeLabel } from "../../../shared/audiogram-design";
import type { ExportedVariation } from "../../../shared/exports";
import type { VariationTrim } from "../../../shared/kinds/generated-audio-views";
import { peakStoreForVariation } from "../../../shared/peaks/audiowaveform";
import type { PeakStore } from "../../../shared/peaks/peak-store";
import type { ProjectView } from "../../api/generated-audio-views";
import { reportRendererDiagnostic } from "../../api/renderer-diagnostics";
import { fetchVariationAudio, fetchVariationPeaks } from "../../api/variation-assets";

/** A variation that has all that an audiogram needs. */
export interface AudiogramTake extends ExportedVariation {
  generationJobId: string;
  badgeLabel: string;
  sourceSampleRateHz: number;
  sourceChannelCount: number | null;
  sourceFrameCount: number;
  trim: VariationTrim;
}

type TakeAssets =
  { status: "loading" | "failed" } | { status: "ready"; audioUrl: string; peaks: PeakStore };

export function audiogramTake(project: ProjectView, variationId: string): AudiogramTake | null {
  const variation = project.variations.find(({ id }) => id === variationId);
  if (variation?.status !== "completed") return null;
  const { id: projectId, projectKind } = project;
  const { generationJobId, sourceSampleRateHz, sourceChannelCount, sourceFrameCount } = variation;
  const generationType = "generationType" in variation ? variation.generationType : undefined;
  const badgeLabel = audiogramBadgeLabel(projectKind, generationType);
  if (!variation.trim || !sourceSampleRateHz || !sourceFrameCount || !badgeLabel) return null;
  return {
    projectKind,
    projectId,
    variationId,
    generationJobId,
    badgeLabel,
    sourceSampleRateHz,
    sourceChannelCount,
    sourceFrameCount,
    trim: variation.trim,
  };
}

/** The take's audio and peaks, for as long as the page shows it. */
export function useTakeAssets(take: AudiogramTake | null) {
  const [assets, setAssets] = useState<TakeAssets>({ status: "loading" });

  // A job's audio never changes, so the rest of the take is no reason to fetch it again.
  useEffect(() => {
    if (!take) return;
    const { projectKind, projectId, variationId, generationJobId } = take;
    const request = new AbortController();
    const address = [projectKind, projectId, variationId, generationJobId, request.signal] as const;
    let audioUrl: string | undefined;
    setAssets({ status: "loading" });
    Promise.all([fetchVariationAudio(...address), fetchVariationPeaks(...address)])
      .then(([audio, peaksFile]) => {
        if (request.signal.aborted) return;
        const peaks = peakStoreForVariation(peaksFile, take);
        audioUrl = URL.createObjectURL(audio);
        setAssets({ status: "ready", audioUrl, peaks });
      })
      .catch((error) => {
        if (request.signal.aborted) return;
        const context = { projectKind, projectId, variationId };
        reportRendererDiagnostic("audiogram preview load failed", error, context);
        setAssets({ status: "failed" });
      });
    return () => {
      request.abort();
      if (audioUrl) URL.revokeObjectURL(audioUrl);
    };
  }, [take?.generationJobId]);
  return assets;
}
