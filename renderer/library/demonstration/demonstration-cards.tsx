import { Heart, Pause, Play, Plus } from "lucide-react";
import type { ReactNode } from "react";
import { OWNER_HERO_SURFACE_CLASSES } from "../../theme/area-classes";
import { Badge } from "../../ui/badge";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import type { DemonstrationItem } from "./demonstration-areas";

const PICTURE_CLASSES = "relative overflow-hidden rounded-[max(0px,var(--panel-radius)-0.5rem)]";
const ON_PICTURE_CLASSES = "absolute bg-card text-card-foreground hover:bg-card";

/** Each knob's label, and how far it is turned. */
const KNOBS = [
  ["MIX", "rotate-[-50deg]"],
  ["TONE", "rotate-[20deg]"],
  ["TIME", "rotate-[85deg]"],
];

export function PortraitCard({
  item,
  player,
}: {
  item: DemonstrationItem;
  player?: { playing: boolean; onPlayingChange(active: boolean): void };
}) {
  const PlayerIcon = player?.playing ? Pause : Play;
  return (
    <>
      <div className={PICTURE_CLASSES}>
        <img src={item.image} alt="" className="aspect-4/3 w-full object-cover" />
        <Badge className={cn(ON_PICTURE_CLASSES, "top-3.5 left-3 h-6")}>{item.tag}</Badge>
        <Button
          variant="ghost"
          size="icon-sm"
          aria-label={`Favorite ${item.title}`}
          className={cn(ON_PICTURE_CLASSES, "top-3 right-3")}
        >
          <Heart />
        </Button>
        {player && (
          <Button
            variant="ghost"
            size="icon"
            aria-label={`${player.playing ? "Pause" : "Play"} ${item.title}`}
            onClick={() => player.onPlayingChange(!player.playing)}
            className={cn(ON_PICTURE_CLASSES, "right-3 bottom-3 size-10 rounded-pill")}
          >
            <PlayerIcon className="fill-current" />
          </Button>
        )}
      </div>
      <Caption item={item}>
        {item.meta === "Available" ? (
          <Badge className="bg-success/15">
            <span className="size-1.5 rounded-pill bg-success" />
            {item.meta}
          </Badge>
        ) : (
          <span className="shrink-0 text-muted-foreground text-xs">{item.meta}</span>
        )}
      </Caption>
    </>
  );
}

export function EffectCard({ item }: { item: DemonstrationItem }) {
  return (
    <>
      <div
        className={cn(
          OWNER_HERO_SURFACE_CLASSES,
          PICTURE_CLASSES,
          "flex h-32 items-center justify-evenly",
        )}
      >
        {KNOBS.map(([label, turn]) => (
          <span key={label} className="eyebrow flex flex-col items-center gap-2">
            <span
              className={cn("size-11 rounded-[50%] bg-current/15 ring-2 ring-current/50", turn)}
            >
              <span className="mx-auto mt-1.5 block h-3 w-0.5 rounded-pill bg-current" />
            </span>
            {label}
          </span>
        ))}
      </div>
      <Caption item={item}>
        <Button variant="outline" size="icon" aria-label={`Add ${item.title}`}>
          <Plus />
        </Button>
      </Caption>
    </>
  );
}

function Caption({ item, children }: { item: DemonstrationItem; children: ReactNode }) {
  return (
    <div className="grid grid-cols-[minmax(0,1fr)_auto] items-center gap-x-3 px-3 pt-3 pb-2">
      <h3 className="truncate font-semibold text-base">{item.title}</h3>
      {children}
      <p className="help-text col-span-2 truncate">{item.subtitle}</p>
    </div>
  );
}
