import { BadgeCheck, Circle, CircleAlert, RotateCw, Square } from "lucide-react";
import { memo, type ReactNode, useId, useState } from "react";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import type { ProjectView, VariationView } from "../api/project-views";
import { useAppSettings } from "../page-kit/app-settings";
import { useDiskSpace } from "../page-kit/disk-space";
import { formatPlaybackTime } from "../playback/playback-time";
import { GeneratedAudioWaveformCard } from "../playback/waveform-card";
import { OWNER_BADGE_CLASSES, OWNER_SELECTION_CLASSES } from "../theme/area-classes";
import { Badge } from "../ui/badge";
import { Button } from "../ui/button";
import { cn } from "../ui/class-names";
import { Progress } from "../ui/progress";
import { Spinner } from "../ui/spinner";
import {
  canRetryVariation,
  canStopVariation,
  formatVariationCreatedAt,
  generationStatusLabel,
  sortVariationsForDisplay,
  variationProgressLabel,
} from "./editor-view";

/** Keep this object the same between renders: a poll then redraws only the takes that changed. */
export interface VariationActions {
  select(variationId: string): void;
  stop(variationId: string): Promise<unknown>;
  retry(variationId: string): Promise<unknown>;
}

interface VariationListProps {
  project: ProjectView;
  selectedVariationId: string | undefined;
  disabled: boolean;
  actions: VariationActions;
}

export function GeneratedAudioVariationList({
  project: { projectKind, title, variations },
  selectedVariationId,
  ...shared
}: VariationListProps) {
  const headingId = useId();
  return (
    <section aria-labelledby={headingId} className="flex flex-col gap-3 pb-1">
      <div className="flex items-baseline justify-between gap-3">
        <h2 id={headingId} className="section-title">
          Variations
        </h2>
        <p className="help-text tabular-nums">
          {variations.length} {variations.length === 1 ? "take" : "takes"}
        </p>
      </div>
      {sortVariationsForDisplay<VariationView>(variations).map((variation) => (
        <VariationRow
          key={variation.id}
          kind={projectKind}
          title={title}
          variation={variation}
          selected={variation.id === selectedVariationId}
          {...shared}
        />
      ))}
    </section>
  );
}

interface RowProps extends Pick<VariationListProps, "disabled" | "actions"> {
  kind: GeneratedAudioProjectKind;
  title: string;
  variation: VariationView;
  selected: boolean;
}

const VariationRow = memo(function VariationRow(props: RowProps) {
  const { kind, variation, selected, disabled, actions } = props;
  const { ordinal, tempoBpm, musicalKey } = variation;
  return (
    <article
      ref={selected ? reveal : undefined}
      aria-label={`Variation ${ordinal}`}
      className={cn(
        "surface relative flex flex-col gap-3 px-4 pt-3.5 pb-4 transition-[border-color,background-color] duration-200",
        selected ? [OWNER_SELECTION_CLASSES[kind], "ring-inset"] : "hover:border-foreground/25",
      )}
    >
      {/* Its hit area is the whole card. The player and the buttons lie above that. */}
      <button
        type="button"
        aria-pressed={selected}
        disabled={disabled}
        onClick={() => selected || actions.select(variation.id)}
        className="flex flex-col gap-1.5 text-left outline-none after:absolute after:inset-0 after:rounded-card focus-visible:after:outline-2 focus-visible:after:outline-foreground"
      >
        <span className="flex w-full flex-wrap items-center gap-1.5 tabular-nums">
          <time dateTime={variation.createdAt} className="mr-1.5 font-semibold">
            {formatVariationCreatedAt(variation.createdAt)}
          </time>
          <Badge
            role="img"
            aria-label={`Variation ${ordinal}`}
            className={cn(OWNER_BADGE_CLASSES[kind], "border font-semibold normal-case")}
          >
            v{ordinal}
          </Badge>
          {tempoBpm !== null && <Badge>{tempoBpm} BPM</Badge>}
          {musicalKey && <Badge>{musicalKey}</Badge>}
          {variation.isOfficial && (
            <span className="control-text ml-auto flex items-center gap-1 font-medium text-(color:--owner-accent) text-xs">
              <BadgeCheck className="size-3.5" />
              Official
            </span>
          )}
        </span>
        <span className="help-text wrap-anywhere line-clamp-1">{variation.originalPrompt}</span>
      </button>
      <Outcome {...props} />
    </article>
  );
});

function reveal(row: HTMLElement | null) {
  row?.scrollIntoView({ block: "nearest" });
}

/** The sound of a take, the work on it, or why it has none. */
function Outcome(props: RowProps) {
  const { kind, title, variation } = props;
  const { status, trim, sourceSampleRateHz, sourceChannelCount, sourceFrameCount } = variation;
  if (
    status === "completed" &&
    trim &&
    sourceSampleRateHz &&
    sourceChannelCount &&
    sourceFrameCount
  ) {
    return (
      <div className="relative">
        <GeneratedAudioWaveformCard
          projectKind={kind}
          projectId={variation.projectId}
          variationId={variation.id}
          generationJobId={variation.generationJobId}
          title={title}
          meta={formatPlaybackTime((trim.endFrame - trim.startFrame) / sourceSampleRateHz, true)}
          {...{ trim, sourceSampleRateHz, sourceChannelCount, sourceFrameCount }}
        />
      </div>
    );
  }
  return (
    <div className="flex min-h-10 items-center gap-3">
      <Activity variation={variation} />
      <StopOrRetry {...props} />
    </div>
  );
}

function Activity({ variation }: { variation: VariationView }) {
  const work = variationProgressLabel(variation);
  if (work) {
    return (
      <MarkedText mark={<Spinner className="text-(color:--owner-accent)" />}>
        <p className="font-medium text-[0.8125rem] tabular-nums">
          <span role="status">{work.label}</span>
          {work.progress !== null && (
            <span className="font-normal text-muted-foreground"> · {work.progress}%</span>
          )}
        </p>
        {work.progress !== null && (
          <Progress
            aria-label={work.label}
            value={work.progress}
            className="mt-1.5 *:bg-(color:--owner-action-background)"
          />
        )}
      </MarkedText>
    );
  }
  const failed = variation.status === "failed";
  const label = generationStatusLabel(variation.status);
  const reason = variation.error?.message ?? label;
  return (
    <MarkedText
      mark={
        failed ? <CircleAlert className="size-4.5 text-error" /> : <Circle className="size-3" />
      }
    >
      <p className="font-medium text-[0.8125rem]">{label}</p>
      {reason !== label && (
        <p role="alert" className="help-text wrap-anywhere relative">
          {reason}
        </p>
      )}
    </MarkedText>
  );
}

/** The mark stands where a finished take has its play button. */
function MarkedText({ mark, children }: { mark: ReactNode; children: ReactNode }) {
  return (
    <>
      <span className="grid size-10 shrink-0 place-items-center self-start rounded-pill bg-wash text-muted-foreground">
        {mark}
      </span>
      <div className="min-w-0 flex-1">{children}</div>
    </>
  );
}

/** One button for both, so that the focus stays when the one becomes the other. */
function StopOrRetry({ variation, disabled, actions }: RowProps) {
  const { cloudGenerationEnabled } = useAppSettings().settings;
  const { blocked } = useDiskSpace();
  const [pressed, setPressed] = useState(false);
  const isWorking = variationProgressLabel(variation) !== null;
  if (!isWorking && !canRetryVariation(variation, cloudGenerationEnabled)) return null;

  async function press() {
    setPressed(true);
    await (isWorking ? actions.stop : actions.retry)(variation.id);
    setPressed(false);
  }

  return (
    <Button
      variant={isWorking ? "destructive" : "outline"}
      busy={pressed}
      disabled={disabled || (isWorking ? !canStopVariation(variation) : blocked)}
      // The second click of a double click would undo the first.
      onClick={({ detail }) => detail < 2 && press()}
      className="relative ml-1 min-w-20"
    >
      {!pressed &&
        (isWorking ? (
          <Square className="size-3 fill-current" />
        ) : (
          <RotateCw className="size-3.5" />
        ))}
      {isWorking ? "Stop" : "Retry"}
    </Button>
  );
}
