import { BadgeCheck, ChevronRight, Circle, CircleAlert, Ellipsis, Trash2 } from "lucide-react";
import { memo, useEffect, useId, useRef, useState } from "react";
import { isOneOf } from "../../../shared/guards";
import { ACTIVE_STATUSES, type InferenceJobStatus } from "../../../shared/inference";
import type { ProjectView, VariationView } from "../../api/generated-audio-views";
import {
  OWNER_ACCENT_TEXT_CLASSES,
  OWNER_BADGE_CLASSES,
  OWNER_SELECTION_CLASSES,
} from "../../theme/area-classes";
import { Badge } from "../../ui/badge";
import { blurAfterPointerClick } from "../../ui/blur-after-pointer-click";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from "../../ui/collapsible";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "../../ui/dropdown-menu";
import { Spinner } from "../../ui/spinner";
import {
  canMakeOfficial,
  formatVariationCreatedAt,
  generationStatusLabel,
  sortVariationsForDisplay,
  variationProgressLabel,
} from "../editor-view";
import type { TrimSaveState } from "../trim/trim-save-queue";
import { VariationDetailsPanel, type VariationDetailsProps } from "./variation-details";

interface VariationListProps extends Pick<VariationDetailsProps, "busy" | "actions"> {
  project: ProjectView;
  selectedVariationId: string | undefined;
  openRowIds: (string | null)[];
  toggleRow(variationId: string, open: boolean): void;
  deletingVariationId: string | null;
  trimStates: Readonly<Record<string, TrimSaveState | undefined>>;
}

export function GeneratedAudioVariationList({
  project: { projectKind, variations },
  selectedVariationId,
  openRowIds,
  deletingVariationId,
  trimStates,
  ...shared
}: VariationListProps) {
  const headingId = useId();
  const heading = useFocusAfterChange(shared.busy);
  return (
    <section aria-labelledby={headingId} className="flex flex-col gap-2 pb-1">
      <div className="mb-0.5 flex items-baseline justify-between gap-3">
        <h2 id={headingId} ref={heading} tabIndex={-1} className="section-title outline-none">
          Variations
        </h2>
        <p className="help-text tabular-nums">
          {variations.length} {variations.length === 1 ? "take" : "takes"}
        </p>
      </div>
      {sortVariationsForDisplay<VariationView>(variations).map((variation) => (
        <GeneratedAudioVariationRow
          key={variation.id}
          kind={projectKind}
          variation={variation}
          selected={variation.id === selectedVariationId}
          expanded={openRowIds.includes(variation.id)}
          deleting={variation.id === deletingVariationId}
          isOnly={variations.length === 1}
          trimState={trimStates[variation.id] ?? "idle"}
          {...shared}
        />
      ))}
      <News variations={variations} selectedVariationId={selectedVariationId} />
    </section>
  );
}

/** Tells a screen reader that a take has ended. */
function News({
  variations,
  selectedVariationId,
}: Pick<ProjectView, "variations"> & Pick<VariationListProps, "selectedVariationId">) {
  const lastSeenStatus = useRef(new Map<string, InferenceJobStatus>());
  const [news, setNews] = useState({ count: 0, text: "" });
  useEffect(() => {
    const ended = variations.filter(({ id, status }) => {
      const wasActive = isOneOf(lastSeenStatus.current.get(id), ACTIVE_STATUSES);
      lastSeenStatus.current.set(id, status);
      // Of a failure of the selected take, the placeholder of its waveform tells, and why.
      return wasActive && (status === "completed" || id !== selectedVariationId);
    });
    const text = ended
      .filter(({ status }) => status in ENDINGS)
      .map(({ ordinal, status }) => `Variation ${ordinal} ${ENDINGS[status]}`)
      .join(". ");
    if (text) setNews(({ count }) => ({ count: count + 1, text }));
  }, [variations, selectedVariationId]);
  return (
    <p role="status" className="sr-only">
      {/* A new element is read out even if its text is the same, as after a retry. */}
      <span key={news.count}>{news.text}</span>
    </p>
  );
}

const ENDINGS: Partial<Record<InferenceJobStatus, string>> = {
  completed: "is ready",
  failed: "has failed",
  interrupted: "was interrupted",
};

/** A change can take away the very button that asked for it. The focus then stays with the list. */
function useFocusAfterChange(busy: boolean) {
  const heading = useRef<HTMLHeadingElement>(null);
  const wasBusy = useRef(busy);
  useEffect(() => {
    if (wasBusy.current && !busy && document.activeElement === document.body) {
      heading.current?.focus({ preventScroll: true });
    }
    wasBusy.current = busy;
  }, [busy]);
  return heading;
}

interface RowProps extends VariationDetailsProps {
  selected: boolean;
  expanded: boolean;
  deleting: boolean;
  isOnly: boolean;
  toggleRow: VariationListProps["toggleRow"];
}

const GeneratedAudioVariationRow = memo(function GeneratedAudioVariationRow(props: RowProps) {
  const { kind, variation, selected, expanded, deleting, isOnly, busy, actions, toggleRow } = props;
  const { id, ordinal, tempoBpm, musicalKey, isOfficial } = variation;
  const hasOptions = variationProgressLabel(variation) === null && (!isOfficial || isOnly);
  return (
    <Collapsible asChild open={expanded} onOpenChange={(open) => toggleRow(id, open)}>
      <article
        aria-label={`Variation ${ordinal}`}
        className={cn(
          "surface transition-[border-color,background-color,opacity] duration-200",
          selected ? [OWNER_SELECTION_CLASSES[kind], "ring-inset"] : "hover:border-foreground/25",
          deleting && "animate-dim",
        )}
      >
        <div
          ref={selected ? reveal : undefined}
          className="relative flex items-center gap-1.5 px-2"
        >
          <CollapsibleTrigger asChild>
            <Button
              variant="ghost"
              size="icon"
              aria-label={`${expanded ? "Collapse" : "Expand"} details for Variation ${ordinal}`}
              disabled={busy}
              onClick={blurAfterPointerClick}
              className={cn(ROW_BUTTON_CLASSES, "aria-expanded:not-hover:bg-transparent")}
            >
              <ChevronRight className={cn("transition-transform", expanded && "rotate-90")} />
            </Button>
          </CollapsibleTrigger>
          {/* Its hit area is the whole row. The two buttons beside it lie above that. */}
          <button
            type="button"
            aria-pressed={selected}
            disabled={busy}
            onClick={(event) => {
              blurAfterPointerClick(event);
              if (!selected) actions.select(id);
            }}
            className="flex min-w-0 flex-1 items-center gap-3 py-2.5 text-left outline-none after:absolute after:inset-0 after:rounded-card focus-visible:after:outline-2 focus-visible:after:outline-foreground"
          >
            <span className="flex min-w-0 flex-1 flex-col gap-0.5">
              <span className="flex flex-wrap items-center gap-1.5 tabular-nums">
                <time dateTime={variation.createdAt} className="mr-1 font-semibold">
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
              </span>
              <Activity variation={variation} />
            </span>
            {isOfficial && (
              <span
                className={cn(
                  "control-text mr-2 flex items-center gap-1 font-medium text-xs",
                  OWNER_ACCENT_TEXT_CLASSES[kind],
                )}
              >
                <BadgeCheck className="size-3.5" />
                Official
              </span>
            )}
          </button>
          {hasOptions && <OptionsMenu {...props} />}
        </div>
        <CollapsibleContent>
          <VariationDetailsPanel {...props} />
        </CollapsibleContent>
      </article>
    </Collapsible>
  );
});

const ROW_BUTTON_CLASSES = "relative z-1 text-muted-foreground hover:text-foreground";

function reveal(row: HTMLElement | null) {
  row?.scrollIntoView({ block: "nearest" });
}

/** The work on a take, or how that ended. A finished one is known by the user's own words. */
function Activity({ variation }: { variation: VariationView }) {
  const work = variationProgressLabel(variation);
  if (!work && variation.status === "completed") {
    return <span className="help-text wrap-anywhere line-clamp-1">{variation.originalPrompt}</span>;
  }
  return (
    <span
      data-slot="variation-activity"
      className="flex items-center gap-1.5 font-medium text-[0.8125rem]/5 tabular-nums"
    >
      {work ? (
        <Spinner className="size-3.5 text-(color:--owner-accent)" />
      ) : variation.status === "failed" ? (
        <CircleAlert className="size-3.5 text-error" />
      ) : (
        <Circle className="mx-0.5 size-2.5 text-muted-foreground" />
      )}
      {work?.label ?? generationStatusLabel(variation.status)}
      {typeof work?.progress === "number" && ` · ${work.progress}%`}
    </span>
  );
}

function OptionsMenu({ variation, trimState, deleting, busy, actions }: RowProps) {
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild disabled={busy || deleting}>
        <Button
          variant="ghost"
          size="icon"
          aria-label={`Open options for Variation ${variation.ordinal}`}
          className={ROW_BUTTON_CLASSES}
        >
          <Ellipsis />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="w-48">
        {canMakeOfficial(variation) && (
          <>
            <DropdownMenuItem
              disabled={busy || trimState === "error"}
              onSelect={() => actions.makeOfficial(variation.id)}
            >
              <BadgeCheck />
              Make official
            </DropdownMenuItem>
            <DropdownMenuSeparator />
          </>
        )}
        <DropdownMenuItem
          variant="destructive"
          disabled={busy || deleting}
          onSelect={() => actions.askToDelete(variation.id)}
        >
          <Trash2 />
          {deleting ? "Deleting…" : "Delete variation"}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
