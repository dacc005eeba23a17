import { EFFECTS_AREA, MUSICIANS_AREA, VOICES_AREA } from "./demonstration/demonstration-areas";
import { DemonstrationLibrary } from "./demonstration/demonstration-library";
import { GeneratedLibrary } from "./generated-library";
import { InstrumentsLibrary } from "./instruments-library";

// One component for each area, so that search and filter never travel from one page to the next.

export const SongsPage = () => <GeneratedLibrary kind="song" />;
export const SamplesPage = () => <GeneratedLibrary kind="sample" />;
export const SoundFxPage = () => <GeneratedLibrary kind="sound-fx" />;
export const TonesPage = () => <GeneratedLibrary kind="tone" />;
export const InstrumentsPage = InstrumentsLibrary;
export const VoicesPage = () => <DemonstrationLibrary area={VOICES_AREA} />;
export const MusiciansPage = () => <DemonstrationLibrary area={MUSICIANS_AREA} />;
export const EffectsPage = () => <DemonstrationLibrary area={EFFECTS_AREA} />;
