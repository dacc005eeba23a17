import type { SongOptionsView } from "../../../../shared/kinds/song-views";
import { validateSongCatalog } from "./catalog-check";
import { buildGenre, type CatalogChoice } from "./catalog-records";
import { AMBIENT } from "./genres/ambient";
import { BLUES } from "./genres/blues";
import { CINEMATIC } from "./genres/cinematic";
import { CLASSICAL } from "./genres/classical";
import { DANCE_DISCO } from "./genres/dance-disco";
import { ELECTRONIC } from "./genres/electronic";
import { EXPERIMENTAL } from "./genres/experimental";
import { FOLK_COUNTRY } from "./genres/folk-country";
import { FUNK } from "./genres/funk";
import { HIP_HOP } from "./genres/hip-hop";
import { JAZZ } from "./genres/jazz";
import { LATIN } from "./genres/latin";
import { METAL } from "./genres/metal";
import { POP } from "./genres/pop";
import { PUNK } from "./genres/punk";
import { REGGAE_DUB } from "./genres/reggae-dub";
import { RNB_SOUL } from "./genres/rnb-soul";
import { ROCK } from "./genres/rock";

// The words from which a simple request becomes a recipe. Seeded draws go by index, so a seed gives
// the same song only while every list here and in the genres keeps its order.

/** Stored with every variation and preset. */
export const SONG_CATALOG_VERSION = "sa3-medium-v5";

export const SONG_LENGTHS: SongOptionsView["lengths"] = [
  { id: "extra-short", label: "Extra Short", seconds: 120 },
  { id: "short", label: "Short", seconds: 180 },
  { id: "medium", label: "Medium", seconds: 240 },
  { id: "long", label: "Long", seconds: 300 },
  { id: "extra-long", label: "Extra Long", seconds: 360 },
];

export const SONG_STYLES: CatalogChoice[] = [
  { id: "vintage", label: "Vintage" },
  { id: "1960s", label: "1960s" },
  { id: "1970s", label: "1970s" },
  { id: "1980s", label: "1980s" },
  { id: "1990s", label: "1990s" },
  { id: "2000s", label: "2000s" },
  { id: "modern", label: "Modern" },
  { id: "futuristic", label: "Futuristic" },
  { id: "live", label: "Live Performance" },
  { id: "studio", label: "Studio Recording" },
  { id: "club", label: "Club" },
  { id: "auditorium", label: "Auditorium" },
  { id: "film", label: "Film Instrumental" },
  { id: "video-game", label: "Video Game" },
  { id: "stripped-back", label: "Stripped Back" },
  { id: "building", label: "Building" },
  { id: "expansive", label: "Expansive" },
  { id: "well-arranged", label: "Well Arranged" },
  { id: "acoustic", label: "Acoustic" },
  { id: "lo-fi", label: "Lo-Fi" },
  { id: "psychedelic", label: "Psychedelic" },
  { id: "minimalist", label: "Minimalist" },
  { id: "maximalist", label: "Maximalist" },
  { id: "symphonic", label: "Symphonic" },
  { id: "home-studio", label: "Home Studio" },
  { id: "experimental", label: "Experimental" },
];

export const SONG_MOODS: CatalogChoice[] = [
  { id: "euphoric", label: "Euphoric" },
  { id: "melancholic", label: "Melancholic" },
  { id: "peaceful", label: "Peaceful" },
  { id: "inspiring", label: "Inspiring" },
  { id: "dramatic", label: "Dramatic" },
  { id: "driving", label: "Driving" },
  { id: "soaring", label: "Soaring" },
  { id: "relaxed", label: "Relaxed" },
  { id: "hypnotic", label: "Hypnotic" },
  { id: "atmospheric", label: "Atmospheric" },
  { id: "mystical", label: "Mystical" },
  { id: "spacious", label: "Spacious" },
  { id: "ethereal", label: "Ethereal" },
  { id: "nostalgic", label: "Nostalgic" },
  { id: "raw", label: "Raw" },
  { id: "dark", label: "Dark" },
  { id: "aggressive", label: "Aggressive" },
  { id: "tense", label: "Tense" },
  { id: "joyful", label: "Joyful" },
  { id: "romantic", label: "Romantic" },
  { id: "playful", label: "Playful" },
  { id: "intimate", label: "Intimate" },
  { id: "brooding", label: "Brooding" },
  { id: "triumphant", label: "Triumphant" },
  { id: "energetic", label: "Energetic" },
];

export const SONG_GENRES = [
  ROCK,
  POP,
  HIP_HOP,
  ELECTRONIC,
  RNB_SOUL,
  FUNK,
  JAZZ,
  AMBIENT,
  CINEMATIC,
  FOLK_COUNTRY,
  REGGAE_DUB,
  LATIN,
  METAL,
  PUNK,
  BLUES,
  CLASSICAL,
  DANCE_DISCO,
  EXPERIMENTAL,
].map(buildGenre);

validateSongCatalog({ genres: SONG_GENRES, styles: SONG_STYLES, moods: SONG_MOODS });
