import { createContext, type ReactNode, useContext, useMemo, useState } from "react";
import { useLocation } from "react-router";

/** Where the user was on a page. */
interface Place {
  scrollTop: number;
  search: string;
  /** Or the tab. */
  filter: string | null;
}

const PlaceContext = createContext<Place | null>(null);
const HistoryEntryContext = createContext<object | null>(null);

/** The editor and the audiogram: a library and a Project both lead there, and Back leads to either. */
const ITEM_PAGE = /\/editor$|^\/audiogram\//;

/** A page's place is kept for as long as the user is on it, below it, or on an item's page. */
export function PlacesProvider({ children }: { children: ReactNode }) {
  const { pathname, key } = useLocation();
  const [places] = useState(() => new Map<string, Place>());
  const [entries] = useState(() => new Map<string, object>());
  const entry = entries.get(key) ?? {};
  entries.set(key, entry);
  const place = useMemo(() => {
    for (const path of ITEM_PAGE.test(pathname) ? [] : places.keys()) {
      if (path !== pathname && !pathname.startsWith(`${path}/`)) places.delete(path);
    }
    const kept = places.get(pathname) ?? blankPlace();
    places.set(pathname, kept);
    return kept;
  }, [places, pathname]);
  return (
    <PlaceContext value={place}>
      <HistoryEntryContext value={entry}>{children}</HistoryEntryContext>
    </PlaceContext>
  );
}

/** The present page's place, to read when it opens and to write to from then on. */
export function usePlace() {
  const [own] = useState(blankPlace);
  return useContext(PlaceContext) ?? own;
}

/** What a page leaves in its history entry, and finds there when Back leads to it again. */
export function useHistoryEntry<Left extends object>() {
  const [own] = useState({});
  return (useContext(HistoryEntryContext) ?? own) as Partial<Left>;
}

/** Scrolls to the place as soon as the content reaches that far, and then keeps it up to date. */
export function followScrolling(area: HTMLElement, place: Place) {
  const listening = new AbortController();
  const { signal } = listening;
  const growth = new ResizeObserver(() => {
    area.scrollTop = place.scrollTop;
    if (Math.abs(area.scrollTop - place.scrollTop) < 1) follow();
  });
  const note = () => {
    place.scrollTop = area.scrollTop;
  };
  function follow() {
    growth.disconnect();
    area.addEventListener("scroll", note, { signal, passive: true });
  }

  if (place.scrollTop === 0) follow();
  else for (const child of area.children) growth.observe(child);
  // The list may have become shorter, and the user doesn't wait.
  for (const type of ["wheel", "pointerdown", "keydown"]) {
    area.addEventListener(type, follow, { signal, passive: true, once: true });
  }
  return () => {
    growth.disconnect();
    listening.abort();
  };
}

function blankPlace(): Place {
  return { scrollTop: 0, search: "", filter: null };
}
