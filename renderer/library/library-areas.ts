/*
 * Holds the wording, icon, colour class and filters of the library pages, one area per generated
 * audio kind plus one for instruments. An area's tags are offered as filters, and the chosen label
 * goes back into its matchesFilter together with a card. The labels are thus keys as well as text,
 * so the areas with several filters build their tags from the option lists that come with the
 * matching functions.
 */
import type { LucideIcon } from "lucide-react";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import type { PlaybackIntent } from "../../shared/kinds/generated-audio-recipes";
import {
  matchesPlaybackIntentFilter,
  PLAYBACK_INTENT_FILTERS,
} from "../../shared/kinds/playback-intents";
import { TONE_TYPE_FILTER_OPTIONS, toneTypeMatchesFilter } from "../../shared/kinds/tone-models";
import { INSTRUMENTS_THEME_AREA_CLASS } from "../instruments/instrument-catalogue";
import { KIND_THEME_AREA_CLASSES } from "../theme/area-classes";
import { PRODUCT_AREA_ICONS } from "../theme/area-icons";

/** What the search and the filters read of a card. */
export interface ListedItem {
  id: string;
  title: string;
  subtitle: string;
  meta: string;
  tag: string;
  mine?: boolean;
  attribution?: string;
  /**
   * May be left out or null; the tone filter reads both as null.
   */
  generationType?: string | null;
  playbackIntent?: PlaybackIntent | null;
}

export interface LibraryArea {
  label: string;
  icon: LucideIcon;
  eyebrow: string;
  title: string;
  description: string;
  /** The theme-area class that gives the page its colours. */
  accent: string;
  /** The filters' labels. The first lets everything through. */
  tags: readonly string[];
  /**
   * Takes the label itself, not an index, so renaming a tag changes what arrives here. Left out
   * where a single tag lets everything through, as for songs and instruments.
   */
  matchesFilter?(filter: string, item: ListedItem): boolean;
  /** What to say when a filter alone leaves nothing. */
  emptyFilter?(filter: string): { line: string; hint: string };
}

/**
 * Spread into the sample and sound FX areas, so that their tags and their matching stay a pair.
 */
const BY_PLAYBACK_INTENT = {
  tags: PLAYBACK_INTENT_FILTERS.map(({ label }) => label),
  // A card that lacks the field is matched like one whose intent is null.
  matchesFilter: (filter: string, item: ListedItem) =>
    matchesPlaybackIntentFilter(filter, item.playbackIntent ?? null),
};

/**
 * The Record type makes a kind without an area a type error, and a project kind can index this
 * directly.
 */
export const GENERATED_AREAS: Record<GeneratedAudioProjectKind, LibraryArea> = {
  song: {
    label: "Songs",
    icon: PRODUCT_AREA_ICONS.songs,
    eyebrow: "Song library",
    title: "Compose the feeling.",
    description: "Generate complete instrumental tracks based on mood, genre, style and more.",
    accent: KIND_THEME_AREA_CLASSES.song,
    tags: ["All songs"],
  },
  sample: {
    label: "Samples",
    icon: PRODUCT_AREA_ICONS.samples,
    eyebrow: "Sample library",
    title: "Catch a sound.",
    description: "Generate original musical fragments, loops, and instrument performances.",
    accent: KIND_THEME_AREA_CLASSES.sample,
    ...BY_PLAYBACK_INTENT,
  },
  "sound-fx": {
    label: "Sound FX",
    icon: PRODUCT_AREA_ICONS["sound-fx"],
    eyebrow: "Sound FX library",
    title: "Shape the impact.",
    description: "Generate custom sound effects, environments, foley, and transitions.",
    accent: KIND_THEME_AREA_CLASSES["sound-fx"],
    ...BY_PLAYBACK_INTENT,
  },
  tone: {
    label: "Tones",
    icon: PRODUCT_AREA_ICONS.tones,
    eyebrow: "Tone library",
    title: "Make it ring.",
    description: "Generate personal, recognizable ringtones and alarms for your phone.",
    accent: KIND_THEME_AREA_CLASSES.tone,
    tags: TONE_TYPE_FILTER_OPTIONS.map(({ label }) => label),
    matchesFilter: (filter, item) => toneTypeMatchesFilter(filter, item.generationType ?? null),
    // A filter labelled "Alarms" would give the line "No alarms found".
    emptyFilter: (filter) => ({
      line: `No ${filter.toLowerCase()} found`,
      hint: "Try another Tone type.",
    }),
  },
};

/**
 * Stands outside the record above because instruments aren't a generated audio kind.
 */
export const INSTRUMENTS_AREA: LibraryArea = {
  label: "Instruments",
  icon: PRODUCT_AREA_ICONS.instruments,
  eyebrow: "Instrument rack",
  title: "Play the moment.",
  description: "Experiment with responsive real-time generative musical instruments.",
  accent: INSTRUMENTS_THEME_AREA_CLASS,
  tags: ["All instruments"],
};
