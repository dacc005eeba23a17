import { ArrowRight, CalendarDays, Clock, Gauge, Layers, Plus } from "lucide-react";
import type { ReactNode } from "react";
import { getGeneratedAudioOwner } from "../../api/generated-audio-owner";
import { AppMark } from "../../theme/app-mark";
import {
  KIND_PRODUCT_AREAS,
  KIND_THEME_AREA_CLASSES,
  OWNER_ACCENT_TEXT_CLASSES,
  OWNER_ACTION_CLASSES,
  OWNER_BADGE_CLASSES,
} from "../../theme/area-classes";
import { PRODUCT_AREA_ICONS } from "../../theme/area-icons";
import { Badge } from "../../ui/badge";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import { Skeleton } from "../../ui/skeleton";
import { CreateLink, durationAndTempo, ProjectLink, UpdatedTime } from "./card-parts";
import { HomeHeroWaveform } from "./hero-waveform";
import type { Home } from "./use-home";

const HOME_HERO_TAG_LIMIT = 3;

export function HeroCard({ home }: { home: Home | null }) {
  if (!home) return <LatestProjectSkeleton />;
  if (!home.hero) return <BeginCreatingCard loadError={home.loadError} />;
  return <LatestProjectCard {...home.hero} />;
}

interface HeroFrameProps {
  className?: string;
  picture?: ReactNode;
  facts?: ReactNode;
  children: ReactNode;
}

/** One frame for all three looks, so that the page doesn't move when its work arrives. */
function HeroFrame({ className, picture, facts, children }: HeroFrameProps) {
  return (
    <article
      aria-label="Continue creating"
      className={cn(
        "surface @container relative isolate flex min-h-[clamp(22rem,52dvh,30rem)] flex-col overflow-clip rounded-panel",
        className,
      )}
    >
      <div className="pointer-events-none absolute inset-0 -z-1 bg-(image:--owner-surface-image) opacity-14 [mask:radial-gradient(70%_110%_at_85%_0%,#000,transparent)] dark:opacity-22" />
      <div className="grid flex-1 @xl:grid-cols-[minmax(0,1fr)_42%] grid-cols-[minmax(0,1fr)] items-center gap-x-8 gap-y-4 @xl:p-9 p-6">
        <div className="flex flex-col items-start gap-4">{children}</div>
        <div className="relative @3xl:h-56 @4xl:h-64 @xl:h-48 h-24 overflow-clip @max-xl:empty:hidden">
          {picture}
        </div>
      </div>
      <ul
        className={cn(
          "flex min-h-13 flex-wrap items-center gap-x-6 gap-y-1.5 @xl:px-9 px-6 py-3 text-[0.8125rem] text-muted-foreground tabular-nums",
          facts ? "border-t" : "min-h-0 py-0",
        )}
      >
        {facts}
      </ul>
    </article>
  );
}

const TITLE_CLASSES =
  "wrap-anywhere line-clamp-2 text-balance font-semibold @3xl:text-[2.75rem]/13 text-3xl/9.5 tracking-[-0.025em]";

function LatestProjectCard({ project, tags, bars }: NonNullable<Home["hero"]>) {
  const { projectKind: kind, title, variationCount } = project;
  const { noun } = getGeneratedAudioOwner(kind);
  const { duration, tempo } = durationAndTempo(project);
  const moreTags = tags.length - HOME_HERO_TAG_LIMIT;
  const facts = [
    [PRODUCT_AREA_ICONS[KIND_PRODUCT_AREAS[kind]], `${noun} project`],
    [Clock, duration],
    [Gauge, tempo],
    [Layers, `${variationCount} ${variationCount === 1 ? "variation" : "variations"}`],
    [CalendarDays, <UpdatedTime key="time" project={project} />],
  ] as const;
  const tagClasses = cn(OWNER_BADGE_CLASSES[kind], "h-6 border px-2.5 text-xs");

  return (
    <HeroFrame
      className={KIND_THEME_AREA_CLASSES[kind]}
      picture={bars.length > 0 && <HomeHeroWaveform kind={kind} bars={bars} />}
      facts={facts.map(
        ([Icon, text]) =>
          text && (
            <li key={Icon.displayName} className="flex items-center gap-2">
              <Icon className={cn("size-4", OWNER_ACCENT_TEXT_CLASSES[kind])} />
              <span className="first-letter:uppercase">{text}</span>
            </li>
          ),
      )}
    >
      <header className="flex flex-col gap-2">
        <p className={cn("eyebrow", OWNER_ACCENT_TEXT_CLASSES[kind])}>Latest {noun}</p>
        <h2 title={title} className={TITLE_CLASSES}>
          {title}
        </h2>
      </header>
      <ul aria-label={`${noun} tags`} className="flex max-w-full flex-wrap gap-1.5 empty:hidden">
        {tags.slice(0, HOME_HERO_TAG_LIMIT).map((tag) => (
          <li key={tag} className="flex max-w-full">
            <Badge className={tagClasses}>
              <span className="truncate">{tag}</span>
            </Badge>
          </li>
        ))}
        {moreTags > 0 && (
          <li className="flex">
            <Badge
              role="img"
              aria-label={`${moreTags} more tags`}
              title={tags.slice(HOME_HERO_TAG_LIMIT).join(", ")}
              className={tagClasses}
            >
              +{moreTags}
            </Badge>
          </li>
        )}
      </ul>
      <Button
        asChild
        variant="secondary"
        size="lg"
        className={cn(OWNER_ACTION_CLASSES, "group mt-2 font-semibold")}
      >
        <ProjectLink project={project}>
          Open {noun}
          <ArrowRight className="transition-transform group-hover:translate-x-0.5" />
        </ProjectLink>
      </Button>
    </HeroFrame>
  );
}

const OTHER_BEGINNINGS = [
  { kind: "sound-fx", label: "Create Sound FX" },
  { kind: "tone", label: "Create a tone" },
  { kind: "song", label: "Create a song" },
] as const;

function BeginCreatingCard({ loadError }: Pick<Home, "loadError">) {
  return (
    <HeroFrame
      className={KIND_THEME_AREA_CLASSES.song}
      picture={<AppMark className="absolute inset-0 m-auto @xl:size-32 size-20" />}
    >
      <header className="flex flex-col gap-2">
        <p className="eyebrow text-muted-foreground">Begin creating</p>
        <h2 className={TITLE_CLASSES}>Your next sound starts here</h2>
        <p role={loadError ? "alert" : undefined} className="text-pretty text-muted-foreground">
          {loadError ??
            "Create a Sample, Sound FX project, Tone, or Song and Tolmira will keep your latest work ready here."}
        </p>
      </header>
      <div className="mt-1 grid grid-cols-2 gap-2">
        <Button asChild className="h-9">
          <CreateLink kind="sample">
            <Plus />
            Create a sample
          </CreateLink>
        </Button>
        {OTHER_BEGINNINGS.map(({ kind, label }) => (
          <Button key={kind} asChild variant="outline" className="h-9">
            <CreateLink kind={kind}>{label}</CreateLink>
          </Button>
        ))}
      </div>
    </HeroFrame>
  );
}

function LatestProjectSkeleton() {
  const three = (className: string, Item: "li" | "div") =>
    [1, 2, 3].map((key) => (
      <Item key={key} aria-hidden>
        <Skeleton className={className} />
      </Item>
    ));
  return (
    <HeroFrame picture={<div />} facts={three("h-4 w-24", "li")}>
      <Skeleton className="h-4 w-28" />
      <Skeleton className="-mt-2 h-10 w-4/5" />
      <div className="flex gap-1.5">{three("h-6 w-16", "div")}</div>
      <Skeleton className="mt-2 h-10 w-36" />
    </HeroFrame>
  );
}
