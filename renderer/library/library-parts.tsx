/*
 * Draws the building blocks of a library page and keeps no state of its own. The area supplies
 * words, icon and colours, while search and filter come in as the result of `useListFilter`. Chips
 * and search field report changes through the setters in that result, so both must be given the
 * same one, and the caller passes the narrowed items as children of a list section.
 */
import { Search } from "lucide-react";
import { type ReactNode, type Ref, useId } from "react";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { PageContent, PageScrollArea } from "../page-kit/page-wrappers";
import {
  OWNER_FILTER_IDLE_CLASSES,
  OWNER_FILTER_SELECTED_CLASSES,
  OWNER_HERO_SURFACE_CLASSES,
  OWNER_SHEEN_CLASSES,
} from "../theme/area-classes";
import { cn } from "../ui/class-names";
import { IconTile } from "../ui/icon-tile";
import { SearchInput } from "../ui/search-input";
import type { LibraryArea } from "./library-areas";
import type { ListFilter } from "./use-list-filter";

// What the library pages of all areas are made of.

export function LibraryFrame({ area, children }: { area: LibraryArea; children: ReactNode }) {
  // The accent class stands on the outermost element, so custom properties set by it are inherited
  // by everything on the page.
  return (
    <PageScrollArea className={area.accent}>
      <PageContent className="gap-8">{children}</PageContent>
    </PageScrollArea>
  );
}

/** The panel in the area's colours at the top of its page. */
export function HeroPanel({ children }: { children: ReactNode }) {
  // The content is positioned and follows the sheen in the markup, which paints it above the sheen
  // unless a z-index says otherwise.
  return (
    <div className={cn("relative p-5 md:p-8", OWNER_HERO_SURFACE_CLASSES)}>
      <div className={OWNER_SHEEN_CLASSES} />
      <div className="relative">{children}</div>
    </div>
  );
}

/** Takes its colour from what it stands on. */
export function AreaHeading({ area }: { area: LibraryArea }) {
  return (
    <div className="flex flex-col">
      <p className="eyebrow flex items-center gap-2 tracking-(--label-tracking-extra-wide)">
        <area.icon className="size-4" />
        {area.eyebrow}
      </p>
      <h1 className="mt-3 font-semibold text-4xl tracking-[-0.03em]">{area.title}</h1>
      <p className="mt-2 max-w-4xl text-pretty text-[0.9375rem]/6">{area.description}</p>
    </div>
  );
}

interface ListSectionProps {
  heading: string;
  /**
   * Lets a page move focus to the heading. Its `tabIndex` of -1 allows that without adding a stop
   * for the Tab key.
   */
  headingRef?: Ref<HTMLHeadingElement>;
  /** What stands at the heading's right. */
  tools: ReactNode;
  children: ReactNode;
}

export function ListSection({ heading, headingRef, tools, children }: ListSectionProps) {
  // Ties the section to its heading as its accessible name, and stays unique when a page has
  // several sections.
  const headingId = useId();
  return (
    <section aria-labelledby={headingId} className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center justify-end gap-x-4 gap-y-3">
        <h2
          id={headingId}
          ref={headingRef}
          tabIndex={-1}
          className="section-title mr-auto rounded-xs"
        >
          {heading}
        </h2>
        {tools}
      </div>
      {children}
    </section>
  );
}

/**
 * `colorsOf` picks the kind's entry from the selected or the idle class map. Labels serve as React
 * keys, so an area's tags must differ from each other.
 */
export function FilterChips({
  area,
  filter,
  chooseFilter,
  colorsOf,
}: ListFilter & { colorsOf: GeneratedAudioProjectKind }) {
  return (
    <fieldset aria-label="Filter" className="flex min-w-0 flex-wrap gap-1.5">
      {area.tags.map((label) => {
        // A null filter stands for the first tag. With tags “All” and “Loop”, null marks “All” as
        // pressed, and clicking “All” leads back to null through `chooseFilter`.
        const selected = label === (filter ?? area.tags[0]);
        return (
          <button
            key={label}
            type="button"
            aria-pressed={selected}
            onClick={() => chooseFilter(label)}
            className={cn(
              "control-text h-8 rounded-control border px-3.5 font-medium text-xs transition-colors",
              (selected ? OWNER_FILTER_SELECTED_CLASSES : OWNER_FILTER_IDLE_CLASSES)[colorsOf],
            )}
          >
            {label}
          </button>
        );
      })}
    </fieldset>
  );
}

/**
 * Passes on the text exactly as typed, spaces included.
 */
export function SearchField({ area, search, setSearch }: ListFilter) {
  return (
    <SearchInput
      aria-label={`Search ${area.label}`}
      placeholder={`Search ${area.label}`}
      value={search}
      onChange={(event) => setSearch(event.target.value)}
      className="w-56 max-sm:grow lg:w-64"
    />
  );
}

/**
 * Each text has its own default, so a caller can replace the line and keep the hint. The status
 * role lets screen readers announce the change without taking focus.
 */
export function EmptyList({ line = "Nothing found", hint = "Try another search or collection." }) {
  return (
    <div
      role="status"
      className="flex min-h-59 flex-col items-center justify-center rounded-card border border-foreground/20 border-dashed p-8 text-center"
    >
      <IconTile className="mb-4 size-11 rounded-pill text-(color:--owner-accent)">
        <Search />
      </IconTile>
      <p className="font-semibold text-base">{line}</p>
      <p className="help-text mt-1">{hint}</p>
    </div>
  );
}
