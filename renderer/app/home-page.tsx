import { ArrowRight } from "lucide-react";
import { Link } from "react-router";
import { PageContent, PageScrollArea } from "../page-kit/page-wrappers";
import { AppMark } from "../theme/app-mark";
import {
  OWNER_HERO_SURFACE_CLASSES,
  OWNER_SHEEN_CLASSES,
  THEME_AREA_CLASSES,
} from "../theme/area-classes";
import { PRODUCT_AREA_ICONS } from "../theme/area-icons";
import { cn } from "../ui/class-names";
import { preloadRouteModule } from "./module-loaders";

const AREAS = [
  { area: "samples", title: "Samples", description: "Loops and one-shots, in your key." },
  { area: "sound-fx", title: "Sound FX", description: "Impacts, textures and whole places." },
  { area: "tones", title: "Tones", description: "Ringtones and alarms of your own." },
] as const;

export function HomePage() {
  return (
    <PageScrollArea>
      <PageContent className="my-auto max-w-5xl gap-12 pt-4 pb-16 short:gap-5 short:pt-0 short:pb-3">
        <header className="flex flex-col items-center gap-2 text-center">
          <AppMark className="mb-3 size-16 short:mb-0 short:size-10" />
          <h1 className="font-semibold text-4xl tracking-[-0.025em]">Tolmira</h1>
          <p className="text-base text-muted-foreground">Describe a sound, and hear it made.</p>
        </header>
        <ul className="grid gap-4 min-[36rem]:grid-cols-3">
          {AREAS.map((entry) => (
            <li key={entry.area} className="grid">
              <AreaLink {...entry} />
            </li>
          ))}
        </ul>
      </PageContent>
    </PageScrollArea>
  );
}

function AreaLink({ area, title, description }: (typeof AREAS)[number]) {
  const Icon = PRODUCT_AREA_ICONS[area];
  const path = `/${area}`;
  const preload = () => preloadRouteModule(path);
  return (
    <Link
      to={path}
      onPointerEnter={preload}
      onFocus={preload}
      className={cn(
        "group surface flex flex-col rounded-panel transition-shadow hover:shadow-floating",
        THEME_AREA_CLASSES[area],
      )}
    >
      <div
        className={cn(
          OWNER_HERO_SURFACE_CLASSES,
          // In a theme that rules its surfaces, this line lies on the card's own.
          "m-[calc(0.5rem-9*var(--role-outline-width))] mb-0 relative flex h-36 items-center justify-center overflow-hidden rounded-[max(0px,var(--panel-radius)-0.5rem)] short:h-18",
        )}
      >
        <div className={OWNER_SHEEN_CLASSES} />
        <Icon
          strokeWidth={1.5}
          className="size-11 transition-transform duration-300 group-hover:scale-110"
        />
      </div>
      <div className="flex flex-col gap-0.5 px-5 pt-4 pb-5">
        <h2 className="flex items-center justify-between font-semibold text-base">
          {title}
          <ArrowRight className="size-4 text-muted-foreground transition-transform group-hover:translate-x-0.5" />
        </h2>
        <p className="help-text">{description}</p>
      </div>
    </Link>
  );
}
