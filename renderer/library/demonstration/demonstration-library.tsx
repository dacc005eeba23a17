import { ArrowRight, Plus } from "lucide-react";
import { useRef, useState } from "react";
import { Button } from "../../ui/button";
import { MY_CREATIONS } from "../library-card-items";
import {
  AreaHeading,
  EmptyList,
  FilterChips,
  LibraryFrame,
  ListSection,
  SearchField,
} from "../library-parts";
import { nextPlayingItemId, retainedSelection } from "../playing-item";
import { useListFilter } from "../use-list-filter";
import type { DemonstrationArea, DemonstrationItem } from "./demonstration-areas";
import { EffectCard, PortraitCard } from "./demonstration-cards";
import { GeneratorPanel } from "./generator-panel";

export function DemonstrationLibrary({ area }: { area: DemonstrationArea }) {
  const [items, setItems] = useState(area.items);
  const { visible, ...list } = useListFilter(area, items);
  const promptField = useRef<HTMLTextAreaElement>(null);
  const [playingId, setPlayingId] = useState<string | null>(null);
  const visibleIds = visible.map(({ id }) => id);
  if (retainedSelection(playingId, visibleIds) !== playingId) setPlayingId(null);

  function add(item: DemonstrationItem) {
    setItems([item, ...items.filter(({ id }) => id !== item.id)]);
    list.setSearch("");
    list.chooseFilter(MY_CREATIONS);
  }

  const playerOf = (id: string) => ({
    playing: id === playingId,
    onPlayingChange: (active: boolean) => setPlayingId(nextPlayingItemId(playingId, id, active)),
  });

  return (
    <LibraryFrame area={area}>
      <header className="flex flex-wrap items-end justify-between gap-4 pt-4">
        <AreaHeading area={area} />
        <Button variant="outline" size="lg" onClick={() => promptField.current?.focus()}>
          <Plus />
          Create
        </Button>
      </header>
      <GeneratorPanel area={area} promptRef={promptField} onGenerate={add} />
      <div className="flex flex-wrap justify-between gap-3">
        <FilterChips {...list} colorsOf={area.colorsOf} />
        <SearchField {...list} />
      </div>
      <ListSection
        heading={list.filter ?? "Recently discovered"}
        tools={
          <Button variant="ghost" size="sm">
            View all
            <ArrowRight />
          </Button>
        }
      >
        {visible.length === 0 && <EmptyList />}
        <ul className="grid grid-cols-[repeat(auto-fill,minmax(16rem,1fr))] gap-4">
          {visible.map((item) => (
            <li key={item.id} className="surface rounded-panel p-2">
              {item.image ? (
                <PortraitCard
                  item={item}
                  player={area.id === "voices" ? playerOf(item.id) : undefined}
                />
              ) : (
                <EffectCard item={item} />
              )}
            </li>
          ))}
        </ul>
      </ListSection>
    </LibraryFrame>
  );
}
