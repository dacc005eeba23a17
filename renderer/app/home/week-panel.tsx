import { Timer } from "lucide-react";
import { useId } from "react";
import { KIND_PRODUCT_AREAS } from "../../theme/area-classes";
import { ProductAreaGradientIcon } from "../../theme/area-icons";
import { cn } from "../../ui/class-names";
import { Tooltip, TooltipContent, TooltipTrigger } from "../../ui/tooltip";
import { type HomeDay, type HomeWeekSummary, summarizeLastSevenDays } from "./home-records";

const HOME_STAT_TILES = [
  { kind: "song", label: "Songs" },
  { kind: "sample", label: "Samples" },
  { kind: "sound-fx", label: "Sound FX" },
  { kind: "tone", label: "Tones" },
] as const;

/** Without a week it is still loading. */
export function LastSevenDaysPanel({ week }: { week: HomeWeekSummary | undefined }) {
  const headingId = useId();
  const { days, activeDayCount } = week ?? summarizeLastSevenDays([], new Date());
  const most = Math.max(1, ...days.map(({ creationCount }) => creationCount));
  const heightOf = ({ creationCount }: HomeDay) => {
    if (!week) return 8;
    return creationCount > 0 ? Math.max(18, (creationCount / most) * 100) : 4;
  };

  return (
    <section
      aria-labelledby={headingId}
      className="surface @container flex flex-col gap-4 rounded-panel p-5 tabular-nums"
    >
      <header className="flex items-center justify-between">
        <h2 id={headingId} className="section-title">
          Last 7 days
        </h2>
        <p className="flex items-center gap-1.5 text-[0.8125rem] text-muted-foreground">
          <Timer className="size-4" />
          <span className="font-semibold text-base text-foreground">
            {week ? Math.round(week.audioSeconds / 60) : "—"}
          </span>
          Minutes
        </p>
      </header>
      <ul className="grid @xl:grid-cols-4 grid-cols-2 gap-2">
        {HOME_STAT_TILES.map(({ kind, label }) => (
          <li key={kind} className="flex items-center gap-3 rounded-card bg-wash px-3.5 py-3">
            <ProductAreaGradientIcon area={KIND_PRODUCT_AREAS[kind]} className="size-5 shrink-0" />
            <p className="flex flex-col">
              <span className="font-semibold text-xl/6">{week?.counts[kind] ?? "—"}</span>
              <span className="text-muted-foreground text-xs">{label}</span>
            </p>
          </li>
        ))}
      </ul>
      <div className="flex flex-1 flex-col gap-3">
        <div className="flex items-baseline justify-between text-[0.8125rem]">
          <h3 className="font-medium">Daily creations</h3>
          <p className="text-muted-foreground">
            {week
              ? `${activeDayCount} active ${activeDayCount === 1 ? "day" : "days"}`
              : "Loading…"}
          </p>
        </div>
        <ul aria-label="Creations in the last 7 days" className="grid flex-1 grid-cols-7 gap-2">
          {days.map((day) => (
            <DayBar key={day.date} day={day} heightPercent={heightOf(day)} />
          ))}
        </ul>
      </div>
    </section>
  );
}

function DayBar({ day, heightPercent }: { day: HomeDay; heightPercent: number }) {
  const { date, label, creationCount } = day;
  const text = `${creationCount} ${creationCount === 1 ? "creation" : "creations"} on ${date}`;
  return (
    <li className="group flex flex-col gap-1.5 text-center text-[0.6875rem]/4 text-muted-foreground last:font-semibold last:text-foreground">
      <Tooltip>
        <TooltipTrigger asChild>
          <div
            role="img"
            aria-label={text}
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the focus shows the day's tooltip
            tabIndex={0}
            data-dashboard-daily-creation-track
            className="relative mx-auto min-h-16 w-full max-w-6 flex-1 rounded-sm transition-colors hover:bg-wash"
          >
            <div
              style={{ height: `${heightPercent}%` }}
              className={cn(
                "absolute inset-x-0 bottom-0 rounded-sm transition-[height] duration-500 ease-out",
                creationCount > 0 ? "bg-foreground" : "bg-foreground/12",
              )}
            />
          </div>
        </TooltipTrigger>
        <TooltipContent sideOffset={6}>{text}</TooltipContent>
      </Tooltip>
      <span aria-hidden>{label}</span>
    </li>
  );
}
