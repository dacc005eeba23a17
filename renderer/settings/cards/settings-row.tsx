import type { LucideIcon } from "lucide-react";
import { type ComponentProps, type ReactNode, useId } from "react";
import { cn } from "../../ui/class-names";
import { IconTile } from "../../ui/icon-tile";
import { Switch } from "../../ui/switch";

/** One frame around several rows. */
export function SettingsList({ className, ...props }: ComponentProps<"div">) {
  return <div className={cn("surface divide-y", className)} {...props} />;
}

interface SettingsRowProps {
  icon: LucideIcon;
  iconClassName?: string;
  title: string;
  badge?: ReactNode;
  description: ReactNode;
  descriptionId?: string;
  /** At the right edge, or under the words where they leave no room. */
  control?: ReactNode;
  /** Under the row, in line with its words. */
  children?: ReactNode;
}

export function SettingsRow({
  icon: Icon,
  iconClassName,
  title,
  badge,
  description,
  descriptionId,
  control,
  children,
}: SettingsRowProps) {
  return (
    <div className="flex gap-4 px-5 py-4">
      <IconTile className={cn("mt-0.5", iconClassName)}>
        <Icon />
      </IconTile>
      <div className="flex min-w-0 flex-1 flex-col gap-3">
        <div className="flex flex-wrap items-start gap-x-6 gap-y-2">
          <div className="min-w-0 flex-1 basis-60">
            <div className="flex flex-wrap items-center gap-x-2">
              <h3 className="font-medium">{title}</h3>
              {badge}
            </div>
            <p id={descriptionId} className="help-text wrap-anywhere mt-0.5 max-w-2xl">
              {description}
            </p>
          </div>
          {control && <div className="flex min-h-10 max-w-full items-center">{control}</div>}
        </div>
        {children}
      </div>
    </div>
  );
}

interface SettingsSwitchCardProps extends Omit<SettingsRowProps, "control" | "descriptionId"> {
  ariaLabel: string;
  enabled: boolean;
  disabled: boolean;
  /** The switch's colour while it is on. */
  enabledClassName?: string;
  onToggle(): unknown;
}

export function SettingsSwitchCard({
  ariaLabel,
  enabled,
  disabled,
  enabledClassName,
  onToggle,
  ...row
}: SettingsSwitchCardProps) {
  const descriptionId = useId();
  return (
    <SettingsRow
      {...row}
      descriptionId={descriptionId}
      control={
        <Switch
          aria-label={ariaLabel}
          aria-describedby={descriptionId}
          checked={enabled}
          disabled={disabled}
          onCheckedChange={onToggle}
          className={enabledClassName}
        />
      }
    />
  );
}

/** The colours that the themes give to the icons of related rows. */
export const ROW_TINTS = {
  notifications:
    "bg-(color:--settings-notifications-icon-surface) text-(color:--settings-notifications-icon-foreground)",
  cloud: "bg-(color:--settings-cloud-icon-surface) text-(color:--settings-cloud-icon-foreground)",
  instruments:
    "bg-(color:--settings-instruments-icon-surface) text-(color:--settings-instruments-icon-foreground)",
  models: "bg-(color:--models-icon-background) text-(color:--models-icon-foreground)",
  provider: "bg-(color:--provider-icon-background) text-(color:--provider-icon-foreground)",
};

export const CLOUD_SWITCH_CLASSES =
  "data-[state=checked]:bg-(color:--settings-cloud-switch-background)";
