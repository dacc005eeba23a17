import { Monitor, Moon, Palette, Sun, SunMoon } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import type { AppThemeId } from "../../../shared/app-theme";
import type { Appearance } from "../../../shared/settings";
import { APP_THEMES } from "../../../shared/themes/registry";
import { useAppSettings } from "../../page-kit/app-settings";
import { cn } from "../../ui/class-names";
import { SettingsList, SettingsRow } from "../cards/settings-row";
import type { SettingsChanges } from "../use-settings-changes";
import { SettingsSection } from "./settings-section";
import { ThemeMiniature } from "./theme-miniature";

const COLOR_MODE_OPTIONS = [
  { value: "system", label: "System", description: "Match macOS appearance", Icon: Monitor },
  { value: "light", label: "Light", description: "Always use light mode", Icon: Sun },
  { value: "dark", label: "Dark", description: "Always use dark mode", Icon: Moon },
] as const;

export function AppearanceSection({ changes }: { changes: SettingsChanges }) {
  const { settings } = useAppSettings();
  const { locked, error, save } = changes;
  // After a failure the host may not have what the page shows, so the same choice is sent again.
  const sends = (isCurrent: boolean) => !locked && (!isCurrent || error !== null);

  async function chooseTheme(theme: AppThemeId) {
    if (sends(theme === settings.theme)) await save({ theme }, "Could not save theme.");
  }

  async function chooseColorMode(appearance: Appearance) {
    if (sends(appearance === settings.appearance)) {
      await save({ appearance }, "Could not save appearance.");
    }
  }

  return (
    <SettingsSection
      id="appearance"
      description="Choose a theme and color mode for the app. Realtime instruments use their own styling."
    >
      <SettingsList>
        <SettingsRow
          icon={Palette}
          title="Theme"
          description="Choose the colors, type, and finish of your workspace."
        >
          <Choices label="Theme" locked={locked} className="mt-1 grid grid-cols-3 gap-4">
            {APP_THEMES.map(({ value, label }) => (
              <Choice
                key={value}
                name="theme"
                checked={value === settings.theme}
                onClick={() => chooseTheme(value)}
                className="flex-col gap-2.5 rounded-xl"
              >
                <div className="w-full rounded-xl p-0.75 ring-1 ring-foreground/10 transition-shadow group-hover:ring-foreground/30 group-has-checked:ring-(color:--settings-switch-background) group-has-checked:ring-2">
                  <ThemeMiniature theme={value} />
                </div>
                {label}
              </Choice>
            ))}
          </Choices>
        </SettingsRow>
        <SettingsRow
          icon={SunMoon}
          title="Color mode"
          description="Choose how Tolmira resolves its light and dark surfaces."
          control={
            <Choices
              label="Color mode"
              locked={locked}
              className="flex flex-wrap gap-0.5 rounded-control bg-wash p-0.5"
            >
              {COLOR_MODE_OPTIONS.map(({ value, label, description, Icon }) => (
                <Choice
                  key={value}
                  name="color-mode"
                  aria-description={description}
                  checked={value === settings.appearance}
                  onClick={() => chooseColorMode(value)}
                  className="h-7 gap-1.5 rounded-control border border-transparent px-3 has-checked:border-border has-checked:bg-card"
                >
                  <Icon className="size-3.5" />
                  {label}
                </Choice>
              ))}
            </Choices>
          }
        />
      </SettingsList>
    </SettingsSection>
  );
}

/** Locked for the ear and for clicks, but not `disabled`: that would drop the focus at each save. */
function Choices(props: {
  label: string;
  locked: boolean;
  className: string;
  children: ReactNode;
}) {
  return (
    <div
      role="radiogroup"
      aria-label={props.label}
      aria-busy={props.locked}
      aria-disabled={props.locked}
      className={cn("aria-disabled:animate-dim", props.className)}
    >
      {props.children}
    </div>
  );
}

/** A native radio button, unseen but for its focus outline, laid over its label. */
function Choice({ className, children, ...props }: ComponentProps<"input">) {
  return (
    <label
      className={cn(
        "group control-text relative flex select-none items-center font-medium text-foreground/70 text-xs transition-colors hover:text-foreground has-checked:text-foreground",
        className,
      )}
    >
      <input
        type="radio"
        readOnly
        className="absolute inset-0 size-full appearance-none rounded-[inherit] outline-offset-4"
        {...props}
      />
      {children}
    </label>
  );
}
