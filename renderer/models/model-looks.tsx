/*
 * Maps a model's intent, id and status to icons, colours and a badge, so that tiles and the dialog
 * look alike. The intent picks an accent, which sets CSS variables on an element for its
 * descendants to inherit, and a fallback icon that single model ids can override. The status picks
 * the badge's tone and text. All tables are constants, and the components only look things up in
 * them.
 */
import { type LucideIcon, MicVocal, PencilSparkles, Sparkles, Speech } from "lucide-react";
import type { ModelIntent, ModelView } from "../../shared/models";
import {
  KIND_THEME_AREA_CLASSES,
  OWNER_ICON_TILE_CLASSES,
  THEME_AREA_CLASSES,
} from "../theme/area-classes";
import { PRODUCT_AREA_ICONS } from "../theme/area-icons";
import { Badge } from "../ui/badge";
import { cn } from "../ui/class-names";
import { IconTile } from "../ui/icon-tile";
import { Tooltip, TooltipContent, TooltipTrigger } from "../ui/tooltip";
import { modelStatus } from "./catalog-entries";

interface IntentPresentation {
  /**
   * Used for models whose id has no entry in `MODEL_ICONS`.
   */
  icon: LucideIcon;
  /** Sets the `--owner-…` tokens. */
  accent: string;
  /**
   * Background class for the blurred spot in a tile's corner.
   */
  glow: string;
  /**
   * Shown under the heading of the intent's section on the models page.
   */
  description: string;
}

/** For the intents that no product area lends its colours to. */
const OWN_ACCENT =
  "[--owner-content:var(--intent-content)] [--owner-icon-foreground:var(--intent-foreground)] [--owner-surface-background:var(--intent-surface-background)] [--owner-surface-outline-width:var(--role-outline-width)]";

/**
 * The `Record` type makes a new intent fail type checking until it has an entry here. Tailwind
 * finds classes by scanning source text, so each class has to be written out whole; joining
 * complete classes, as with `OWN_ACCENT`, is fine.
 */
export const MODEL_INTENT_PRESENTATION: Record<ModelIntent, IntentPresentation> = {
  "loops-and-sfx": {
    icon: PRODUCT_AREA_ICONS["sound-fx"],
    accent: KIND_THEME_AREA_CLASSES.sample,
    glow: "bg-rose-500/10",
    description: "Compact generators for loops, one-shots, textures, and production elements.",
  },
  "live-instrument": {
    icon: PRODUCT_AREA_ICONS.instruments,
    accent: THEME_AREA_CLASSES.instruments,
    glow: "bg-sky-500/10",
    description: "Low-latency models built to respond like playable instruments.",
  },
  "song-and-vocals": {
    icon: MicVocal,
    accent: KIND_THEME_AREA_CLASSES.song,
    glow: "bg-violet-500/10",
    description: "Full-song generation with arrangement, lyrics, and vocal support.",
  },
  "text-to-speech": {
    icon: Speech,
    accent: `${OWN_ACCENT} [--owner-surface-image:var(--speech-surface-image)]`,
    glow: "bg-teal-500/10",
    description: "Local text-to-speech with voice cloning, voice design, and delivery control.",
  },
  "prompt-assist": {
    icon: Sparkles,
    accent: `${OWN_ACCENT} [--owner-surface-image:var(--adapter-surface-image)]`,
    glow: "bg-amber-500/10",
    description: "On-device language models for rewriting prompts and other short text assists.",
  },
};

/**
 * Keyed by exact model id. An id that isn't listed yields undefined at run time, although the type
 * doesn't say so, and the icon of the intent is used then.
 */
const MODEL_ICONS: Record<string, LucideIcon> = {
  "stable-audio-3-small-music": PRODUCT_AREA_ICONS.samples,
  "stable-audio-3-small-sfx": PRODUCT_AREA_ICONS["sound-fx"],
  "stable-audio-3-medium": PRODUCT_AREA_ICONS.songs,
  "qwen3-1.7b": PencilSparkles,
  "qwen3-4b-instruct-2507": PencilSparkles,
};

export function ModelIcon({ model, className }: { model: ModelView; className?: string }) {
  const { icon, accent } = MODEL_INTENT_PRESENTATION[model.intent];
  const Icon = MODEL_ICONS[model.id] ?? icon;
  // The accent is set on the tile itself, so the icon has its colours even outside an accented
  // parent. The caller's classes come last, after the default `size-11`; the dialog passes
  // `size-12`.
  return (
    <IconTile className={cn(OWNER_ICON_TILE_CLASSES, "size-11", accent, className)}>
      <Icon className="size-5" />
    </IconTile>
  );
}

/** Only the dot and the tint are coloured: coloured words can't be read on every theme's page. */
const TONE_CLASSES = {
  active:
    "bg-(color:--provider-icon-background) *:animate-pulse *:bg-(color:--provider-icon-foreground)",
  warning: "bg-warning/12 *:bg-warning",
  success: "bg-success/12 *:bg-success",
  error: "bg-error/12 *:bg-error",
  gated: "bg-(color:--cloud-icon-background) *:bg-(color:--settings-cloud-icon-foreground)",
  muted: "*:bg-foreground/30",
};

/** `tokenHint` says what to do about a model that requires a token. */
export function ModelStatusBadge({ model, tokenHint }: { model: ModelView; tokenHint: string }) {
  // Tone and text come from one call so that they always describe the same state. A running
  // download with 2 of 3 bytes reads "Downloading 67%".
  const { tone, text } = modelStatus(model);
  // The dot is the only child element, so the `*:` colours of the tone reach it and not the text,
  // which is a bare text node.
  const badge = (
    <Badge className={cn("h-5.5 text-foreground tabular-nums", TONE_CLASSES[tone])}>
      <span className="size-1.5 rounded-pill" />
      {text}
    </Badge>
  );
  // `tokenHint` has a use only for the gated tone; every other badge is returned without a
  // tooltip.
  if (tone !== "gated") return badge;
  // `asChild` makes the badge itself the trigger instead of wrapping it in a button, which would
  // be invalid inside the button of a model tile.
  return (
    <Tooltip>
      <TooltipTrigger asChild>{badge}</TooltipTrigger>
      <TooltipContent side="bottom">{tokenHint}</TooltipContent>
    </Tooltip>
  );
}
