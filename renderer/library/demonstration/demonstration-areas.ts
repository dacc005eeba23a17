import { MicVocal, SlidersVertical, Users } from "lucide-react";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { KIND_THEME_AREA_CLASSES } from "../../theme/area-classes";
import type { LibraryArea, ListedItem } from "../library-areas";
import { MY_CREATIONS } from "../library-card-items";
import amber from "./pictures/amber.svg?no-inline";
import coral from "./pictures/coral.svg?no-inline";
import indigo from "./pictures/indigo.svg?no-inline";
import jade from "./pictures/jade.svg?no-inline";

// Areas that show what is to come. Nothing made in them reaches the host or outlives the page.

export interface DemonstrationItem extends ListedItem {
  image?: string;
}

export interface DemonstrationArea extends LibraryArea {
  id: "voices" | "musicians" | "effects";
  colorsOf: GeneratedAudioProjectKind;
  generatorTitle: string;
  generatorCopy: string;
  promptPlaceholder: string;
  promptIdeas: readonly string[];
  recipe: readonly { label: string; options: readonly string[] }[];
  /** The words on the card that these choices make, given in the recipe's order. */
  describe(choices: readonly string[]): Pick<ListedItem, "subtitle" | "meta" | "tag">;
  items: readonly DemonstrationItem[];
}

export const VOICES_AREA: DemonstrationArea = {
  id: "voices",
  label: "Voices",
  icon: MicVocal,
  eyebrow: "Voice booth",
  title: "Speak in any voice.",
  description:
    "Clone a speaker from a short reference, design one from a description, or dial delivery until it feels right.",
  ...borrowColors("sound-fx"),
  tags: ["All voices", MY_CREATIONS, "Cloned", "Designed", "Narration", "Character"],
  matchesFilter,
  generatorTitle: "Craft a voice",
  generatorCopy:
    "Start from a reference clip, a written description, or a delivery brief. Tolmira builds a reusable speaking voice.",
  promptPlaceholder:
    "A low, unhurried storyteller with a dry Midwestern cadence and a slight smile in the consonants…",
  promptIdeas: ["Late-night radio host", "Bright product demo voice", "Weathered folk narrator"],
  recipe: [
    { label: "Source", options: ["Clone from clip", "Design from text", "Blend both"] },
    { label: "Delivery", options: ["Natural", "Expressive", "Deadpan"] },
    { label: "Length", options: ["Short phrases", "Long-form ready"] },
  ],
  describe: ([source, delivery, length]) => ({
    subtitle: `${delivery} · ${length}`,
    ...(source?.startsWith("Clone")
      ? { meta: "Cloned", tag: "Narration" }
      : { meta: "Designed", tag: "Designed" }),
  }),
  items: firstIsMine([
    ["Marlow", "Audiobooks · Warm baritone", "Cloned", "Narration", jade],
    ["Ines", "Documentary · Clear alto", "Cloned", "Narration", coral],
    ["Lumen", "Assistants · Soft and airy", "Designed", "Designed", indigo],
    ["Old Bram", "Games · Dry gravel", "Cloned", "Character", amber],
  ]),
};

export const MUSICIANS_AREA: DemonstrationArea = {
  id: "musicians",
  label: "Musicians",
  icon: Users,
  eyebrow: "Musicians",
  title: "Make it together.",
  description:
    "Create virtual musicians with distinct instincts, influences, and chemistry—or meet one already making waves.",
  ...borrowColors("tone"),
  tags: ["Everyone", MY_CREATIONS, "Following", "Available now", "Producers", "Players"],
  matchesFilter,
  generatorTitle: "Create a musician",
  generatorCopy:
    "Shape a virtual collaborator’s taste, technique, and creative temperament—not just their sound.",
  promptPlaceholder:
    "An adventurous neo-soul drummer who plays behind the beat and loves asymmetric percussion…",
  promptIdeas: ["Ambient pedal steel player", "Minimalist beatmaker", "Choral arranger"],
  recipe: [
    { label: "Temperament", options: ["Collaborative", "Opinionated", "Adaptive"] },
    { label: "Timing", options: ["Human feel", "Tight", "Loose"] },
    { label: "Depth", options: ["Full persona", "Playing style only"] },
  ],
  describe: ([temperament, timing = "", depth]) => ({
    subtitle: `${temperament} · ${depth}`,
    meta: timing,
    tag: "Players",
  }),
  items: firstIsMine([
    ["Odile Varga", "Drummer · Broken beats", "Available", "Players", coral],
    ["Teo Marchand", "Producer · Tape textures", "12 mutuals", "Producers", amber],
    ["Suvi Okoro", "Bassist · Deep pocket", "Available", "Players", indigo],
    ["Ravi Lindqvist", "Arranger · Close harmony", "5 mutuals", "Following", jade],
  ]),
};

export const EFFECTS_AREA: DemonstrationArea = {
  id: "effects",
  label: "Effects",
  icon: SlidersVertical,
  eyebrow: "Effects bench",
  title: "Shape the signal.",
  description:
    "Generate entirely new signal processors from an idea, then shape their character by ear.",
  ...borrowColors("song"),
  tags: ["All effects", MY_CREATIONS, "Space", "Modulation", "Color", "Dynamics"],
  matchesFilter,
  generatorTitle: "Invent an effect",
  generatorCopy:
    "Describe what it should do to a sound. Tolmira turns the idea into a playable device with focused controls.",
  promptPlaceholder:
    "A spectral delay that freezes bright transients and lets the rest dissolve like old magnetic tape…",
  promptIdeas: ["Moonlit plate reverb", "Cardboard overdrive", "Elastic pitch echo"],
  recipe: [
    { label: "Format", options: ["Stereo", "Mono"] },
    { label: "Timing", options: ["Tempo-aware", "Free-running"] },
    { label: "Controls", options: ["3 macro controls", "6 detailed controls"] },
  ],
  describe: ([format, timing, controls = ""]) => ({
    subtitle: `${format} · ${timing}`,
    meta: controls,
    tag: "Color",
  }),
  items: firstIsMine([
    ["Glass Cathedral", "Shimmer reverb", "Space", "Space"],
    ["Low Tide", "Tape delay", "Space", "Space"],
    ["Slow Carousel", "Rotary speaker", "Modulation", "Modulation"],
    ["Heat Haze", "Chorus", "Modulation", "Modulation"],
    ["Ember", "Valve saturation", "Color", "Color"],
    ["Soft Hands", "Optical compressor", "Dynamics", "Dynamics"],
  ]),
};

export function generateDemonstrationItem(
  area: DemonstrationArea,
  prompt: string,
  choices: readonly string[],
): DemonstrationItem {
  const words = prompt.trim().split(/\s+/).slice(0, 4).join(" ");
  return {
    id: `${area.id}-${Date.now()}`,
    title: words.charAt(0).toUpperCase() + words.slice(1) || "Untitled",
    image: area.items[0]?.image,
    mine: true,
    ...area.describe(choices),
  };
}

/** The themes have no colours for these areas. */
function borrowColors(kind: GeneratedAudioProjectKind) {
  return { colorsOf: kind, accent: KIND_THEME_AREA_CLASSES[kind] };
}

function matchesFilter(filter: string, { mine, meta, tag }: ListedItem) {
  if (filter === MY_CREATIONS) return mine === true;
  if (filter === "Available now") return meta === "Available";
  return tag === filter || (meta === filter && (filter === "Cloned" || filter === "Designed"));
}

function firstIsMine(
  rows: [title: string, subtitle: string, meta: string, tag: string, image?: string][],
) {
  return rows.map(([title, subtitle, meta, tag, image], index) => ({
    id: title,
    title,
    subtitle,
    meta,
    tag,
    image,
    mine: index === 0,
  }));
}
