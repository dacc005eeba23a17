/*
 * Draws one model of the catalog as a card that is a single large button. Pressing it calls
 * `onOpen`, and the parent decides what opens. Name, status, size, memory and output are summed up
 * from the model, with one line below on hardware fit or incompatibility. While a download runs, a
 * thin bar along the bottom edge follows its progress.
 */
import { ArrowUpRight, TriangleAlert } from "lucide-react";
import type { ModelView } from "../../shared/models";
import { Badge } from "../ui/badge";
import { cn } from "../ui/class-names";
import { InteractiveCardButton } from "../ui/interactive-card-button";
import { Progress } from "../ui/progress";
import { downloadPercent, isDownloading, packageSizeLabel } from "./catalog-entries";
import { MODEL_INTENT_PRESENTATION, ModelIcon, ModelStatusBadge } from "./model-looks";

export function ModelTile({ model, onOpen }: { model: ModelView; onOpen(): void }) {
  // The two share one line: a compatible model shows its hardware reason, if it has one, and an
  // incompatible model shows only the first of its reasons. The dialog lists them all.
  const { compatibility, hardwareRecommendation } = model;
  // The accent goes on the whole card, so its descendants inherit the colour variables, while the
  // glow colours just the corner spot.
  const { accent, glow } = MODEL_INTENT_PRESENTATION[model.intent];
  // The content is built from spans because a button may hold only phrasing content. `relative`
  // anchors the glow and the progress bar to the card, and `overflow-clip` cuts them at its
  // rounded edge. `isolate` gives the card its own stacking context; without it the glow's
  // negative z-index could put it behind the card's background.
  return (
    <InteractiveCardButton
      aria-haspopup="dialog"
      onClick={onOpen}
      className={cn(
        "group surface relative isolate flex flex-col gap-3 overflow-clip rounded-panel p-5 text-left transition-[box-shadow,border-color] hover:border-foreground/25 hover:shadow-floating",
        accent,
      )}
    >
      <span
        className={cn(
          "absolute -top-14 -right-10 -z-1 size-44 rounded-full blur-2xl [display:var(--sheen-display)]",
          glow,
        )}
      />
      <span className="flex w-full items-start gap-3">
        <ModelIcon model={model} />
        <span className="flex min-w-0 flex-1 flex-col">
          <span className="flex items-center justify-between gap-2">
            <span className="eyebrow truncate text-muted-foreground">{model.shortName}</span>
            <ModelStatusBadge
              model={model}
              tokenHint="Connect a Hugging Face token after accepting the model terms."
            />
          </span>
          <span className="font-semibold text-base/5.5">{model.name}</span>
        </span>
      </span>
      <span className="help-text line-clamp-2">{model.summary}</span>
      <span className="mt-auto flex w-full items-end gap-2">
        <span className="flex min-w-0 flex-1 flex-wrap gap-1.5 tabular-nums">
          <Badge>{packageSizeLabel(model)}</Badge>
          <Badge>~{model.estimatedMemoryGb} GB RAM</Badge>
          <Badge>
            <span className="truncate">{model.outputFormat}</span>
          </Badge>
        </span>
        <ArrowUpRight className="mb-0.5 size-4 text-muted-foreground transition-transform group-hover:translate-x-0.5 group-hover:-translate-y-0.5" />
      </span>
      {compatibility.compatible ? (
        hardwareRecommendation && (
          <span className="text-muted-foreground text-xs">{hardwareRecommendation.reason}</span>
        )
      ) : (
        <span className="flex gap-1.5 text-xs">
          <TriangleAlert className="mt-px size-3.5 shrink-0 text-warning" />
          {compatibility.reasons[0]}
        </span>
      )}
      {isDownloading(model) && (
        <Progress
          aria-label="Download"
          value={downloadPercent(model.download)}
          className="absolute inset-x-0 bottom-0 h-1 rounded-none"
        />
      )}
    </InteractiveCardButton>
  );
}
