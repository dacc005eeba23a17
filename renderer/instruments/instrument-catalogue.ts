/*
 * Describes the instruments as cards for display, built from shared defaults that each card
 * spreads first and then completes. The pictures are imported with `?no-inline`, which makes Vite
 * give the URL of a file and not embed the image as data.
 */
import type { InstrumentId } from "../../shared/instruments";
import { THEME_AREA_CLASSES } from "../theme/area-classes";
import colliderPreview from "./pictures/collider-preview.svg?no-inline";
import jamPreview from "./pictures/jam-preview.svg?no-inline";
import vorelPreview from "./pictures/vorel-preview.svg?no-inline";

export interface InstrumentCatalogueCard {
  id: InstrumentId;
  instrumentId: InstrumentId;
  title: string;
  subtitle: string;
  /** The maker of the model that the instrument plays. */
  attribution?: string;
  meta: string;
  tag: string;
  /** The classes that paint the surface under the picture. */
  color: string;
  image: string;
}

export const INSTRUMENTS_THEME_AREA_CLASS = THEME_AREA_CLASSES.instruments;

const INSTRUMENT_CARD_SURFACE_CLASSES =
  "bg-(color:--instrument-hero-background) bg-(image:--instrument-hero-image) text-(color:--owner-content) outline-(length:--role-outline-width) outline-border outline-solid -outline-offset-1";

const LIVE_INSTRUMENT = { tag: "Synths", color: INSTRUMENT_CARD_SURFACE_CLASSES };

/**
 * Adds to the live defaults what Jam and Collider have in common. Vorel starts from
 * `LIVE_INSTRUMENT` instead, so it has no attribution and must give its own subtitle and meta.
 */
const ON_MAGENTA = {
  ...LIVE_INSTRUMENT,
  subtitle: "Magenta RealTime 2",
  attribution: "Google Labs",
  meta: "Live instrument",
};

const INSTRUMENT_CATALOGUE: InstrumentCatalogueCard[] = [
  { ...ON_MAGENTA, id: "jam", instrumentId: "jam", title: "Jam", image: jamPreview },
  {
    ...ON_MAGENTA,
    id: "collider",
    instrumentId: "collider",
    title: "Collider",
    image: colliderPreview,
  },
  {
    ...LIVE_INSTRUMENT,
    id: "vorel",
    instrumentId: "vorel",
    title: "Vorel",
    subtitle: "Realtime generative instrument",
    meta: "Live instrument + AUv3",
    image: vorelPreview,
  },
];

/**
 * Leaves Vorel out and keeps the order above: Jam, then Collider.
 */
export const LIBRARY_INSTRUMENT_CARDS = INSTRUMENT_CATALOGUE.filter(({ id }) => id !== "vorel");
