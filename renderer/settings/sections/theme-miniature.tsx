import type { AppThemeId } from "../../../shared/app-theme";
import { getThemeDefinition } from "../../../shared/themes/registry";
import { useIsDarkTheme } from "../../theme/theme-context";

const SHOWN_AREAS = ["samples", "sound-fx", "tones"] as const;
const AREA_FILL = "bg-(color:--owner-action-background) bg-(image:--owner-surface-image)";

/** The window in small, drawn with a theme's real tokens in the present colour mode. */
export function ThemeMiniature({ theme }: { theme: AppThemeId }) {
  const definition = getThemeDefinition(theme);
  const mode = useIsDarkTheme() ? "dark" : "light";
  const areaTokens = (area: (typeof SHOWN_AREAS)[number]) => definition.owners[area][mode];
  return (
    <div aria-hidden className="overflow-hidden rounded-lg">
      <div
        style={definition[mode].tokens}
        className="flex aspect-16/10 gap-[4%] bg-background p-[5%] [--corner:calc(var(--panel-radius)/3)]"
      >
        <div className="flex w-[9%] flex-col gap-[5%] rounded-(--corner) border bg-sidebar p-[1.5%]">
          {SHOWN_AREAS.map((area) => (
            <span
              key={area}
              style={areaTokens(area)}
              className={`aspect-square rounded-pill ${AREA_FILL}`}
            />
          ))}
        </div>
        <div className="flex flex-1 flex-col gap-[6%]">
          <div
            style={areaTokens("samples")}
            className="h-[46%] rounded-(--corner) border-(length:--owner-surface-outline-width) bg-(color:--owner-surface-background) bg-(image:--owner-surface-image)"
          />
          <div className="flex flex-1 gap-[4%]">
            {SHOWN_AREAS.map((area) => (
              <div
                key={area}
                className="flex flex-1 flex-col justify-between rounded-(--corner) border bg-card p-[4%]"
              >
                <span className="h-[12%] w-4/5 rounded-pill bg-foreground/30" />
                <span
                  style={areaTokens(area)}
                  className={`aspect-square w-2/5 rounded-pill ${AREA_FILL}`}
                />
              </div>
            ))}
          </div>
        </div>
      </div>
    </div>
  );
}
