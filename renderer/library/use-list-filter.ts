/*
 * Narrows a list to the items that pass both the chosen filter and the search. Both values start
 * from the page's place and are written back to it after each change.
 */
import { useEffect, useMemo, useState } from "react";
import { usePlace } from "../page-kit/places";
import type { LibraryArea, ListedItem } from "./library-areas";

export type ListFilter = Omit<ReturnType<typeof useListFilter>, "visible">;

export function useListFilter<Item extends ListedItem>(area: LibraryArea, items: readonly Item[]) {
  const place = usePlace();
  const [search, setSearch] = useState(place.search);
  const [filter, setFilter] = useState(place.filter);
  useEffect(() => void Object.assign(place, { search, filter }), [place, search, filter]);
  const visible = useMemo(() => {
    const query = search.toLowerCase();
    // Without a `matchesFilter` on the area, a filter other than null lets nothing through.
    return items.filter(
      (item) =>
        (filter === null || area.matchesFilter?.(filter, item)) &&
        (query === "" || searchTextOf(item).includes(query)),
    );
  }, [area, items, search, filter]);

  return {
    area,
    visible,
    search,
    setSearch,
    /** Null under the area's first filter, which lets everything through. */
    filter,
    chooseFilter: (label: string) => setFilter(label === area.tags[0] ? null : label),
  };
}

/**
 * Keyed by the item object, so each text is built once and can be collected with its item. An item
 * changed in place would keep its old text.
 */
const searchTexts = new WeakMap<ListedItem, string>();

function searchTextOf(item: ListedItem) {
  let text = searchTexts.get(item);
  if (text === undefined) {
    const { title, subtitle, tag, generationType, attribution } = item;
    text = [title, subtitle, tag, generationType, attribution].join(" ").toLowerCase();
    searchTexts.set(item, text);
  }
  return text;
}
