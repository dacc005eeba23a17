import { ArrowUpRight } from "lucide-react";
import { useId } from "react";
import { GENERATED_AUDIO_LABELS } from "../../../shared/generated-audio";
import { getGeneratedAudioOwner } from "../../api/generated-audio-owner";
import {
  KIND_PRODUCT_AREAS,
  KIND_THEME_AREA_CLASSES,
  OWNER_ICON_TILE_CLASSES,
} from "../../theme/area-classes";
import { PRODUCT_AREA_ICONS, ProductAreaGradientIcon } from "../../theme/area-icons";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import { IconTile } from "../../ui/icon-tile";
import { Skeleton } from "../../ui/skeleton";
import { CreateLink, durationAndTempo, ProjectLink, UpdatedTime } from "./card-parts";
import type { HomeProject } from "./home-records";
import type { Home } from "./use-home";

const GRID_CLASSES = "grid grid-cols-[minmax(0,1fr)] gap-4 md:grid-cols-3";

export function FreshWorkSection({ home }: { home: Home | null }) {
  const headingId = useId();
  return (
    <section aria-labelledby={headingId} className="flex flex-col gap-4">
      <header className="flex flex-wrap items-center justify-between gap-3">
        <h2 id={headingId} className="section-title">
          Fresh Work
        </h2>
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for the fields of a form */}
        <div role="group" aria-label="Create new" className="flex flex-wrap gap-2">
          {(["song", "sample", "sound-fx", "tone"] as const).map((kind) => (
            <Button
              key={kind}
              asChild
              className="rounded-pill border-(color:--dashboard-action-border) bg-(color:--dashboard-action-surface) pr-3.5 font-medium hover:bg-(color:--dashboard-action-hover)"
            >
              <CreateLink kind={kind}>
                <ProductAreaGradientIcon area={KIND_PRODUCT_AREAS[kind]} />
                New {GENERATED_AUDIO_LABELS[kind]}
              </CreateLink>
            </Button>
          ))}
        </div>
      </header>
      <FreshWork home={home} />
    </section>
  );
}

function FreshWork({ home }: { home: Home | null }) {
  if (!home) {
    return (
      <div className={GRID_CLASSES}>
        {[1, 2, 3].map((key) => (
          <Skeleton key={key} className="h-54 rounded-panel" />
        ))}
      </div>
    );
  }
  if (home.freshWork.length === 0) {
    return (
      <p className="grid h-54 place-items-center text-balance rounded-panel border border-foreground/20 border-dashed p-8 text-center text-muted-foreground">
        {home.loadError ??
          "More of your recent Samples, Sound FX, Tones, and Songs will appear here."}
      </p>
    );
  }
  return (
    <div className={GRID_CLASSES}>
      {home.freshWork.map((project) => (
        <FreshWorkCard key={project.id} project={project} />
      ))}
    </div>
  );
}

function FreshWorkCard({ project }: { project: HomeProject }) {
  const { projectKind: kind, title, initialPrompt } = project;
  const Icon = PRODUCT_AREA_ICONS[KIND_PRODUCT_AREAS[kind]];
  const { duration, tempo } = durationAndTempo(project);
  return (
    <ProjectLink
      project={project}
      className={cn(
        "group surface relative flex h-54 animate-fade-in flex-col overflow-clip rounded-panel p-5 pt-6 transition-shadow hover:shadow-floating",
        KIND_THEME_AREA_CLASSES[kind],
      )}
    >
      <span className="absolute inset-x-0 top-0 h-1 bg-(color:--owner-action-background) bg-(image:--owner-action-image)" />
      <div className="flex items-start justify-between">
        <IconTile className={OWNER_ICON_TILE_CLASSES}>
          <Icon />
        </IconTile>
        <ArrowUpRight className="size-4 text-muted-foreground transition-transform group-hover:translate-x-0.5 group-hover:-translate-y-0.5" />
      </div>
      <p className="mt-3 truncate font-medium text-(color:--owner-accent) text-xs tabular-nums first-letter:uppercase">
        {[getGeneratedAudioOwner(kind).noun, duration, tempo].filter(Boolean).join(" · ")}
      </p>
      <h3 className="mt-0.5 truncate font-semibold text-base">{title}</h3>
      <p className="help-text wrap-anywhere line-clamp-2">{initialPrompt}</p>
      <p className="mt-auto text-muted-foreground text-xs">
        <UpdatedTime project={project} />
      </p>
    </ProjectLink>
  );
}
