import {
  AudioWaveform,
  BellRing,
  FolderOpen,
  ListMusic,
  type LucideIcon,
  Music,
  Piano,
  Zap,
} from "lucide-react";
import { useId } from "react";
import {
  PRODUCT_AREA_GRADIENT_COLORS,
  type ProductArea,
} from "../../shared/product-area-gradients";
import { getThemeDefinition } from "../../shared/themes/registry";
import { useAppThemeId } from "./theme-context";

export const PRODUCT_AREA_ICONS: Record<ProductArea, LucideIcon> = {
  songs: Music,
  samples: AudioWaveform,
  "sound-fx": Zap,
  tones: BellRing,
  instruments: Piano,
  playlists: ListMusic,
  projects: FolderOpen,
};

/** An icon in the colours that the current theme gives to an area. */
export function ProductAreaGradientIcon({
  area,
  icon: Icon = PRODUCT_AREA_ICONS[area],
  className,
}: {
  area: ProductArea;
  icon?: LucideIcon;
  className?: string;
}) {
  const { ownerColors, accents } = getThemeDefinition(useAppThemeId());
  const gradientId = `product-area-gradient-${area}-${useId().replace(/\W/g, "")}`;
  const decorative = { className, "aria-hidden": true, focusable: false };

  if (ownerColors) return <Icon {...decorative} color={ownerColors[area].color} />;
  if (accents === "uniform") {
    return <Icon {...decorative} color="var(--theme-control-accent, var(--theme-accent))" />;
  }

  const { start, end } = PRODUCT_AREA_GRADIENT_COLORS[area];
  return (
    <Icon {...decorative} color={`url(#${gradientId})`}>
      <linearGradient id={gradientId} gradientUnits="userSpaceOnUse" x1="0" y1="0" x2="24" y2="24">
        <stop offset="0" stopColor={start} />
        <stop offset="1" stopColor={end} />
      </linearGradient>
    </Icon>
  );
}
