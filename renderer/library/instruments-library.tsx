/*
 * Draws the page that lists the instruments and opens the chosen one in a window of its own. The
 * card catalogue goes through the shared list filter, which gives back the cards to show and the
 * search field's props; a card then hands its click to the page's handler. That handler reaches
 * the desktop host through the Electron bridge, and first closes the persistent preview player
 * that the page takes from context.
 */
import { ArrowUpRight, FlaskConical } from "lucide-react";
import { useContext } from "react";
import { errorText } from "../api/api-client";
import {
  type InstrumentCatalogueCard,
  LIBRARY_INSTRUMENT_CARDS,
} from "../instruments/instrument-catalogue";
import { notify } from "../page-kit/notify";
import { PersistentPreviewContext } from "../playback/player/persistent-preview";
import { Badge } from "../ui/badge";
import { cn } from "../ui/class-names";
import { InteractiveCardButton } from "../ui/interactive-card-button";
import { INSTRUMENTS_AREA } from "./library-areas";
import {
  AreaHeading,
  EmptyList,
  HeroPanel,
  LibraryFrame,
  ListSection,
  SearchField,
} from "./library-parts";
import { useListFilter } from "./use-list-filter";

export function InstrumentsLibrary() {
  // The filter's other results go straight to the search field, so the field and the shown cards
  // work from one filter state.
  const { visible, ...list } = useListFilter(INSTRUMENTS_AREA, LIBRARY_INSTRUMENT_CARDS);
  const player = useContext(PersistentPreviewContext);

  async function open({ instrumentId, title }: InstrumentCatalogueCard) {
    const openWindow = window.electronAPI?.openInstrumentWindow;
    // Covers a host without the bridge, such as a plain browser. The check stands before the
    // player is closed, so a running preview goes on when no window can open.
    if (!openWindow) return notify.error("Instrument windows are unavailable");
    // Closed before the window is asked for, so that the preview isn't left on while the
    // instrument opens. A failed opening doesn't bring it back.
    player?.close();
    try {
      // Awaited inside the try, because a promise that was merely returned would let its rejection
      // pass the catch.
      await openWindow(instrumentId);
    } catch (error) {
      notify.error(errorText(error, `Couldn’t open ${title}.`));
    }
  }

  return (
    <LibraryFrame area={INSTRUMENTS_AREA}>
      <HeroPanel>
        <AreaHeading area={INSTRUMENTS_AREA} />
      </HeroPanel>
      <ListSection heading="Recent additions" tools={<SearchField {...list} />}>
        {visible.length === 0 && <EmptyList />}
        <ul className="grid gap-4 sm:grid-cols-2 2xl:grid-cols-3">
          {visible.map((card) => (
            <li key={card.id} className="grid">
              <InstrumentCard card={card} onOpen={() => open(card)} />
            </li>
          ))}
        </ul>
      </ListSection>
    </LibraryFrame>
  );
}

/**
 * The picture, the texts and the "Open" pill are plain elements; one button stretched over them
 * takes the click, and it needs the relative position of the outer box. The picture's alt is empty
 * since the button's label names the instrument: title "Pad" with attribution "Lab" gives "Open
 * Pad instrument by Lab", and without an attribution the label ends after "instrument".
 */
function InstrumentCard({ card, onOpen }: { card: InstrumentCatalogueCard; onOpen(): void }) {
  const { title, subtitle, attribution } = card;
  return (
    <div className="group surface relative flex flex-col rounded-panel p-2 transition-shadow hover:shadow-floating">
      <span
        className={cn(
          "relative flex h-60 justify-center overflow-hidden rounded-[max(0px,var(--panel-radius)-0.5rem)] px-6 pt-11 pb-6",
          card.color,
        )}
      >
        <img
          src={card.image}
          alt=""
          className="h-full object-contain transition-transform duration-300 group-hover:scale-103"
        />
        {attribution && (
          <Badge className="absolute top-3 left-3 h-6 border bg-card text-card-foreground">
            <FlaskConical />
            {attribution}
          </Badge>
        )}
      </span>
      <span className="flex items-center justify-between gap-4 px-3 pt-4 pb-3">
        <span className="flex min-w-0 flex-col gap-0.5">
          <span className="font-semibold text-base">{title}</span>
          <span className="help-text truncate">{subtitle}</span>
        </span>
        <span className="control-text flex h-8 items-center gap-1 rounded-control bg-(color:--owner-action-background) bg-(image:--owner-action-image) pr-3 pl-4 font-semibold text-(color:--owner-action-foreground) text-xs">
          Open
          <ArrowUpRight className="size-3.5" />
        </span>
      </span>
      {/* Over the card, not around it: a button's own words would have to be its name. */}
      <InteractiveCardButton
        aria-label={`Open ${title} instrument${attribution ? ` by ${attribution}` : ""}`}
        onClick={onOpen}
        className="absolute inset-0 rounded-[inherit]"
      />
    </div>
  );
}
