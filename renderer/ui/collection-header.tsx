import { type LucideIcon, Plus } from "lucide-react";
import type { ReactNode } from "react";
import type { ProductArea } from "../../shared/product-area-gradients";
import {
  OWNER_HERO_SURFACE_CLASSES,
  OWNER_SHEEN_CLASSES,
  THEME_AREA_CLASSES,
} from "../theme/area-classes";
import { Button } from "./button";
import { cn } from "./class-names";

interface CollectionHeaderProps {
  area: ProductArea;
  icon: LucideIcon;
  label: string;
  title: string;
  description: string;
  actionLabel: string;
  disabled?: boolean;
  onCreate: () => void;
  /** Decoration, drawn behind everything else. */
  children?: ReactNode;
}

/** The band in an area's colours at the top of a collection page. */
export function CollectionHeader({
  area,
  icon: Icon,
  label,
  title,
  description,
  actionLabel,
  disabled,
  onCreate,
  children,
}: CollectionHeaderProps) {
  return (
    <section
      className={cn(
        "relative overflow-hidden p-8",
        OWNER_HERO_SURFACE_CLASSES,
        THEME_AREA_CLASSES[area],
      )}
    >
      {children}
      <div className={OWNER_SHEEN_CLASSES} />
      <div className="relative flex flex-col items-start gap-6 md:flex-row md:items-end md:justify-between">
        <div className="flex flex-col gap-2">
          <p className="eyebrow flex items-center gap-2 text-[color:var(--on-surface,var(--accent-content-70))] tracking-(--label-tracking-extra-wide)">
            <Icon className="size-4" />
            {label}
          </p>
          <h1 className="page-title">{title}</h1>
          <p className="max-w-xl text-[color:var(--on-surface,var(--accent-content-80))]">
            {description}
          </p>
        </div>
        <Button
          size="lg"
          disabled={disabled}
          onClick={onCreate}
          className="bg-(color:--dashboard-action-surface) hover:bg-(color:--dashboard-action-hover)"
        >
          <Plus />
          {actionLabel}
        </Button>
      </div>
    </section>
  );
}
