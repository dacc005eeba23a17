/*
 * Draws one job of the history: its status, its title, the actions that fit its state, a link to
 * the project it belongs to and, while previewed, an audio player. The store passed in carries out
 * the actions, and the row reads the outcome back from the shared state. Jobs with an owner can be
 * stopped here while active and are otherwise handled in their editor; the rest can also be
 * retried, played or deleted.
 */
import { CircleAlert, CircleCheck, Play, RotateCcw, Square, Trash2 } from "lucide-react";
import { type MouseEvent, useCallback } from "react";
import { Link } from "react-router";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { generatedAudioEditorPath, getGeneratedAudioOwner } from "../../api/generated-audio-owner";
import { useDiskSpace } from "../../page-kit/disk-space";
import { KIND_PRODUCT_AREAS, KIND_THEME_AREA_CLASSES } from "../../theme/area-classes";
import { PRODUCT_AREA_ICONS } from "../../theme/area-icons";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import { Spinner } from "../../ui/spinner";
import { Tooltip, TooltipContent, TooltipTrigger } from "../../ui/tooltip";
import {
  isActiveJob,
  jobDisplayTitle,
  jobOwner,
  jobStatusLine,
  type RecentJob,
} from "./recent-jobs";
import type { JobPreview, RecentJobsState, RecentJobsStore } from "./recent-jobs-store";

interface RowProps {
  job: RecentJob;
  state: RecentJobsState;
  store: RecentJobsStore;
  onDelete(): void;
  onProjectOpen(): void;
}

/**
 * The list item's tabIndex of -1 lets scripts focus it without adding a tab stop, which fromRow
 * depends on. The shared state holds a single preview, so its player appears only in the row whose
 * id matches.
 */
export function RecentJobRow(props: RowProps) {
  const { job, state, onProjectOpen } = props;
  const title = jobDisplayTitle(job);
  const owner = jobOwner(job);
  return (
    <li
      tabIndex={-1}
      className="-outline-offset-2 grid grid-cols-[auto_minmax(0,1fr)_auto] items-center gap-x-3 gap-y-1.5 px-4 py-3"
    >
      <StatusSign job={job} />
      <div>
        <p className="truncate font-medium" title={title}>
          {title}
        </p>
        <p className="text-muted-foreground text-xs/5 tabular-nums">{jobStatusLine(job)}</p>
      </div>
      <div className="flex items-center gap-1.5">
        <JobActions {...props} />
        {owner && <RecentJobOpenButton {...owner} title={title} onOpen={onProjectOpen} />}
      </div>
      {job.error && job.error.message !== "Cancelled" && (
        <p className="wrap-anywhere col-span-2 col-start-2 text-[0.8125rem]/5">
          {job.error.message}
        </p>
      )}
      {state.preview?.jobId === job.id && <RecentJobAudioPlayer {...state.preview} title={title} />}
    </li>
  );
}

/**
 * Active jobs are sorted out first, so what follows has ended. A cancelled job gets the muted
 * sign, and an outcome such as "failed" or "interrupted" gets the error color.
 */
function StatusSign({ job }: { job: RecentJob }) {
  if (isActiveJob(job)) return <Spinner className="text-muted-foreground" />;
  if (job.status === "completed") return <CircleCheck className="size-4 text-success" />;
  return (
    <CircleAlert
      className={cn("size-4", job.status === "cancelled" ? "text-muted-foreground" : "text-error")}
    />
  );
}

/**
 * The cases build on each other in order: active jobs, then jobs with an owner, then unfinished
 * ones. The code at the end can therefore count on a completed job without an owner.
 */
function JobActions({ job, state: { busyJobId, preview }, store, onDelete }: RowProps) {
  const disk = useDiskSpace();
  const isBusy = busyJobId === job.id;

  // A job that is already "cancelling" is still active but gets no button, so it can't be stopped
  // twice.
  if (isActiveJob(job)) {
    return (
      job.status !== "cancelling" && (
        <Button
          variant="outline"
          size="sm"
          disabled={isBusy || !job.canCancel}
          onClick={fromRow(() => store.stop(job))}
        >
          <Square className="size-2.5 fill-current" /> Stop
        </Button>
      )
    );
  }
  // Whatever else can be done with a project's take is done on its own page.
  if (jobOwner(job)) return null;
  // Retry is disabled while the disk is blocked, and the disk object also goes to the store, since
  // a new generation needs space.
  if (job.status !== "completed") {
    return (
      <Button
        variant="outline"
        size="sm"
        disabled={isBusy || disk.blocked}
        onClick={fromRow(() => store.retry(job, disk))}
      >
        <RotateCcw /> Retry
      </Button>
    );
  }

  const title = jobDisplayTitle(job);
  // A preview without a URL is one whose audio is still being fetched. With no preview at all the
  // expression is undefined, which isn't null, so the buttons stay usable.
  const isFetchingAudio = preview?.url === null;
  // Play and Delete are locked in each row while any job is busy or any audio is being fetched,
  // whereas Stop and Retry look only at their own job.
  const look = {
    variant: "ghost",
    size: "icon-sm",
    disabled: busyJobId !== null || isFetchingAudio,
  } as const;
  return (
    <>
      <Button {...look} aria-label={`Play ${title}`} onClick={fromRow(() => store.play(job))}>
        {isFetchingAudio && preview.jobId === job.id ? <Spinner /> : <Play />}
      </Button>
      <Button {...look} aria-label={`Delete ${title}`} onClick={onDelete}>
        <Trash2 />
      </Button>
    </>
  );
}

/** An action disables or removes its own button, so the row keeps the keyboard's place. */
function fromRow(action: () => Promise<void>) {
  // Focus must move before the action starts, as a disabled or removed button would drop it. The
  // promise is discarded, so failures have to reach the user through the store's state.
  return ({ currentTarget }: MouseEvent) => {
    currentTarget.closest("li")?.focus();
    void action();
  };
}

/**
 * The Record type makes a kind without an entry a type error. The class names are written out in
 * full because Tailwind finds them by scanning the source, and names put together at run time
 * would get no CSS.
 */
const RECENT_JOB_KIND_STYLES: Record<GeneratedAudioProjectKind, string> = {
  sample:
    "border-(color:--history-sample-border) text-(color:--history-sample-foreground) hover:border-(color:--history-sample-hover-border) hover:bg-(color:--history-sample-hover-background)",
  "sound-fx":
    "border-(color:--history-sound-fx-border) text-(color:--history-sound-fx-foreground) hover:border-(color:--history-sound-fx-hover-border) hover:bg-(color:--history-sound-fx-hover-background)",
  tone: "border-(color:--history-tone-border) text-(color:--history-tone-foreground) hover:border-(color:--history-tone-hover-border) hover:bg-(color:--history-tone-hover-background)",
  song: "border-(color:--history-song-border) text-(color:--history-song-foreground) hover:border-(color:--history-song-hover-border) hover:bg-(color:--history-song-hover-background)",
};

/**
 * Built on what jobOwner returns when it isn't null, so the row can spread the owner straight into
 * the button.
 */
interface OpenButtonProps extends NonNullable<ReturnType<typeof jobOwner>> {
  title: string;
  onOpen(): void;
}

function RecentJobOpenButton({ kind, projectId, variationId, title, onOpen }: OpenButtonProps) {
  const { noun } = getGeneratedAudioOwner(kind);
  const Icon = PRODUCT_AREA_ICONS[KIND_PRODUCT_AREAS[kind]];
  const colors = cn(
    "bg-(color:--history-control-background)",
    KIND_THEME_AREA_CLASSES[kind],
    RECENT_JOB_KIND_STYLES[kind],
  );
  // Each asChild hands its props down to the child, so a single anchor carries the tooltip, the
  // button's look and the navigation, with no control nested in another.
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button asChild variant="outline" size="icon-sm" className={colors}>
          <Link
            to={generatedAudioEditorPath(kind, projectId, variationId)}
            aria-label={`Open ${noun} ${title}`}
            onClick={onOpen}
          >
            <Icon />
          </Link>
        </Button>
      </TooltipTrigger>
      <TooltipContent side="left">Open {noun}</TooltipContent>
    </Tooltip>
  );
}

function RecentJobAudioPlayer({ playback, url, title }: JobPreview & { title: string }) {
  // React calls a ref callback with null and then with the element again whenever the function's
  // identity changes. Without useCallback each render would detach the player and start it anew.
  const attach = useCallback(
    (element: HTMLAudioElement | null) => {
      playback.attach(element);
      // A playback that is no longer the current one is attached but not started, so it can't
      // sound over its successor.
      if (element && playback.isCurrent()) void playback.play();
    },
    [playback],
  );
  // This return has to follow the hook, which must run in every render. The element mounts once
  // the URL arrives, and mounting is what starts the sound.
  if (url === null) return null;
  return (
    // biome-ignore lint/a11y/useMediaCaption: generated sound has no words to caption
    <audio
      ref={attach}
      src={url}
      controls
      aria-label={title}
      className="col-span-full h-9 w-full"
    />
  );
}
