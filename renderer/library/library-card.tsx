/*
 * Draws one library item as a card of fixed height, with a header above a body. The body is the
 * waveform player if the item is playable, otherwise its problem or its status. In a picker the
 * card gives up its links, badges and menu for a select button. Pointer or focus on an ordinary
 * card loads the editor ahead of a visit, and the action props that the card doesn't use itself go
 * on to the menu. A skeleton with the same box can stand in for the card.
 */
import { ArrowRight } from "lucide-react";
import { Link } from "react-router";
import { isOneOf } from "../../shared/guards";
import { ACTIVE_STATUSES } from "../../shared/inference";
import { generatedAudioEditorPath, getGeneratedAudioOwner } from "../api/generated-audio-owner";
import { preloadGeneratedAudioEditor } from "../editor/editor-loaders";
import { GeneratedAudioWaveformCard } from "../playback/cards/waveform-card";
import { CardProblem } from "../playback/cards/waveform-card-face";
import { KIND_THEME_AREA_CLASSES, OWNER_ACCENT_HOVER_TEXT_CLASSES } from "../theme/area-classes";
import { Badge } from "../ui/badge";
import { Button } from "../ui/button";
import { cn } from "../ui/class-names";
import { Skeleton } from "../ui/skeleton";
import type { LibraryCardItem } from "./library-card-items";
import { type LibraryCardActions, LibraryCardMenu } from "./library-card-menu";

/**
 * Extends the menu's actions, so a list gives its handlers to the card and the card hands them
 * down as they are.
 */
interface GeneratedAudioLibraryCardProps extends LibraryCardActions {
  item: LibraryCardItem;
  /** With `onPlayingChange`, for routes without the persistent player. */
  playing?: boolean;
  onPlayingChange?(active: boolean): void;
  /** Makes the card a choice in a picker: a button in place of link, badges and menu. */
  pick?: { label?: string; disabled?: boolean; onPick(): void };
}

/** All cards have one height, so that a long list can be laid out without drawing it. */
export const LIBRARY_CARD_HEIGHT_REM = 7;

/**
 * On Tailwind's default scale h-28 is 28 × 0.25 = 7rem, which must agree with
 * LIBRARY_CARD_HEIGHT_REM. The padding, the h-8 header and the h-10 body take 0.75 + 1 + 2 + 2.5 =
 * 6.25rem, which leaves 0.75rem between the two rows, less any border.
 */
const CARD_CLASSES = "surface flex h-28 min-w-0 flex-col justify-between px-4 pt-3 pb-4";

export function GeneratedAudioLibraryCard({
  item,
  playing,
  onPlayingChange,
  pick,
  ...actions
}: GeneratedAudioLibraryCardProps) {
  const { projectKind, title, bpm, meta, variationCount, playbackError } = item;
  // Carries the variation as well as the project, so the link refers to the take that the card
  // shows.
  const editorPath = generatedAudioEditorPath(projectKind, item.projectId, item.variationId);
  // The playback data can be there while the item isn't playable, so the flag decides. Null leads
  // to the status body and disables the select button of a picker.
  const player = item.playable ? item.playback : null;
  // A card in a picker has no link to the editor, so there is nothing to load ahead.
  const preloadEditor = pick ? undefined : () => preloadGeneratedAudioEditor(projectKind);

  // React's focus event bubbles, so tabbing to a link or button inside the card also starts the
  // preload. The has-data-active classes colour the whole card when something inside it carries
  // data-active. The waveform gets meta only when there is no variation count, as the count has
  // its own badge. A card with a playback problem has no open button, though outside a picker its
  // title and menu still lead to the editor.
  return (
    <article
      data-slot="library-card"
      aria-label={title}
      onPointerEnter={preloadEditor}
      onFocus={preloadEditor}
      className={cn(
        CARD_CLASSES,
        KIND_THEME_AREA_CLASSES[projectKind],
        "transition-[border-color,background-color,opacity] duration-200 hover:border-foreground/25",
        "has-data-active:border-(color:--owner-selection-border) has-data-active:bg-(color:--owner-selection-background) has-data-active:bg-(image:--owner-selection-image)",
        actions.deleting && "opacity-50",
      )}
    >
      <header className="flex h-8 items-center gap-1.5">
        <h3 className="mr-auto flex min-w-0 pr-2 font-semibold tracking-[-0.005em]" title={title}>
          {pick ? (
            <span className="truncate">{title}</span>
          ) : (
            <Link
              to={editorPath}
              className={cn(
                "truncate rounded-xs transition-colors",
                OWNER_ACCENT_HOVER_TEXT_CLASSES[projectKind],
              )}
            >
              {title}
            </Link>
          )}
        </h3>
        {pick ? (
          <Button
            variant="secondary"
            size="sm"
            aria-label={`Select ${title}`}
            disabled={pick.disabled || !player}
            onClick={pick.onPick}
          >
            {pick.label ?? "Select"}
          </Button>
        ) : (
          <>
            {bpm !== null && <Badge className="tabular-nums">{bpm} BPM</Badge>}
            {variationCount !== null && (
              <Badge title={meta} className="normal-case tabular-nums">
                x{variationCount}
              </Badge>
            )}
            <LibraryCardMenu item={item} editorPath={editorPath} {...actions} />
          </>
        )}
      </header>

      {player ? (
        <GeneratedAudioWaveformCard
          {...player}
          title={title}
          meta={variationCount === null ? meta : undefined}
          active={playing}
          onActiveChange={onPlayingChange}
        />
      ) : (
        <div className="flex h-10 items-center justify-between gap-3">
          {playbackError ? <CardProblem>{playbackError}</CardProblem> : <Status>{meta}</Status>}
          {!playbackError && !pick && (
            <Button variant="outline" size="sm" asChild>
              <Link to={editorPath}>
                {meta === "failed" ? "Open failed" : "Open"}{" "}
                {getGeneratedAudioOwner(projectKind).noun}
                <ArrowRight />
              </Link>
            </Button>
          )}
        </div>
      )}
    </article>
  );
}

/**
 * Uses the card's box classes and row heights, so that nothing shifts when a real card takes its
 * place. Hidden from screen readers, as it has nothing to say.
 */
export function GeneratedAudioLibraryCardSkeleton() {
  return (
    <div aria-hidden className={CARD_CLASSES}>
      <div className="flex h-8 items-center">
        <Skeleton className="h-3.5 w-2/5" />
      </div>
      <div className="flex h-10 items-center gap-3">
        <Skeleton className="size-10 rounded-pill" />
        <Skeleton className="h-6 flex-1" />
      </div>
    </div>
  );
}

/**
 * Gets the item's meta, which needn't be a status: a length such as "8s" matches neither case and
 * keeps the muted dot. An active status gets the owner's accent and "failed" the error colour. The
 * capital letter is styling alone, so the comparisons see the raw text.
 */
function Status({ children: status }: { children: string }) {
  return (
    <p className="flex min-w-0 items-center gap-2 text-muted-foreground text-xs">
      <span
        className={cn(
          "size-1.5 shrink-0 rounded-pill bg-muted-foreground",
          isOneOf(status, ACTIVE_STATUSES) && "bg-(color:--owner-accent)",
          status === "failed" && "bg-error",
        )}
      />
      <span className="truncate first-letter:uppercase">{status}</span>
    </p>
  );
}
