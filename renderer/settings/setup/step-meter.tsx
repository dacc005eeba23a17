import { THEME_AREA_CLASSES } from "../../theme/area-classes";
import { cn } from "../../ui/class-names";

// A little waveform for each step, as the heights of its bars in pixels.
const WAVEFORMS = [
  { area: "sound-fx", bars: [4, 9, 17, 24, 14, 8, 5] },
  { area: "samples", bars: [6, 20, 11, 26, 16, 10, 4] },
  { area: "songs", bars: [5, 12, 22, 15, 28, 18, 7] },
  { area: "tones", bars: [8, 25, 19, 13, 9, 6, 4] },
] as const;

/** Decoration: the words beside it say which step this is. */
export function StepMeter({ reached }: { reached: number }) {
  return (
    <div aria-hidden className="flex h-7 gap-2.5">
      {WAVEFORMS.map(({ area, bars }, index) => (
        <div key={area} className={cn("flex items-center gap-0.5", THEME_AREA_CLASSES[area])}>
          {bars.map((height) => (
            <span
              key={height}
              style={{ height: index < reached ? height : 3 }}
              className={cn(
                "w-0.75 rounded-pill transition-[height] duration-500 ease-out",
                index < reached
                  ? "bg-(color:--owner-action-background) bg-(image:--owner-surface-image)"
                  : "bg-foreground/20",
              )}
            />
          ))}
        </div>
      ))}
    </div>
  );
}
