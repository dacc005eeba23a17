/*
 * Gives pages their frame: a scrolling body, a column with common edges, and a layout with links
 * to the sections of a long page. The scrolling body restores and records its position through the
 * page's place. The sectioned layout finds that body by its data-slot, so it must be rendered
 * inside one for the marked link to follow the user.
 */
import {
  type ComponentProps,
  type MouseEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useState,
} from "react";
import { cn } from "../ui/class-names";
import { prefersReducedMotion } from "../ui/reduced-motion";
import { followScrolling, usePlace } from "./places";

/** The scrolling body of a page. It slides under the title bar and ends clear of the preview bar. */
export function PageScrollArea({ className, children, ...props }: ComponentProps<"div">) {
  const place = usePlace();
  // The ref must stay the same between renders: React would detach and attach a new one each time,
  // restarting the scroll tracking. The returned cleanup runs when the area goes away or the place
  // changes.
  const attach = useCallback(
    (area: HTMLDivElement) => {
      takeFocusFromFrame(area);
      return followScrolling(area, place);
    },
    [place],
  );
  return (
    <div
      data-slot="page-scroll-area"
      ref={attach}
      tabIndex={-1}
      className={cn(
        "relative -mt-(--titlebar-height) flex min-h-0 flex-1 scroll-pt-[calc(var(--titlebar-height)+1.5rem)] scroll-pb-[calc(var(--preview-bar-room)+1.5rem)] flex-col overflow-y-auto overflow-x-hidden outline-none [scrollbar-gutter:stable]",
        className,
      )}
      {...props}
    >
      <div className="h-(--titlebar-height) shrink-0" />
      {children}
      <div className="h-(--preview-bar-room) shrink-0" />
    </div>
  );
}

/** The column that gives every page the same edges. */
export function PageContent({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="page-content"
      className={cn("mx-auto flex w-full max-w-[1500px] flex-col pr-4 pb-10 pl-6", className)}
      {...props}
    />
  );
}

interface SectionedPageProps {
  label: string;
  /** Each id is that of a focusable element among the children. */
  sections: readonly { id: string; label: string }[];
  children: ReactNode;
}

export function SectionedPage({ label, sections, children }: SectionedPageProps) {
  const currentId = useSectionInView(sections);
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] items-start gap-8 lg:grid-cols-[10rem_minmax(0,1fr)] lg:gap-12">
      <nav aria-label={label} className="top-[calc(var(--titlebar-height)+1.5rem)] lg:sticky">
        <p className="eyebrow mb-3 text-muted-foreground lg:mt-1.5">On this page</p>
        <ul className="-mx-2.5 flex flex-wrap gap-0.5 lg:flex-col">
          {sections.map(({ id, label }) => (
            <li key={id}>
              <a
                href={`#${id}`}
                aria-current={id === currentId ? "location" : undefined}
                onClick={(event) => goToSection(event, id)}
                className="control-text flex min-h-8 items-center rounded-control px-2.5 py-1.5 font-medium text-[0.8125rem] text-muted-foreground transition-colors hover:text-foreground aria-[current]:bg-wash aria-[current]:text-foreground"
              >
                {label}
              </a>
            </li>
          ))}
        </ul>
      </nav>
      <div className="flex flex-col gap-12">{children}</div>
    </div>
  );
}

/** A page that arrives after its navigation: from here the arrow keys scroll it. */
function takeFocusFromFrame(area: HTMLElement) {
  // Focus moves only if the surrounding main element holds it, so a control that the user has
  // already reached keeps it.
  if (document.activeElement === area.closest("main")) area.focus();
}

/** Scrolls without a new history entry, so that Back leaves the page. */
function goToSection(event: MouseEvent, id: string) {
  event.preventDefault();
  const section = document.getElementById(id);
  // Focusing would scroll by itself and spoil the smooth movement, hence preventScroll. The focus
  // also tells sectionInView which section was chosen.
  section?.focus({ preventScroll: true });
  const still = prefersReducedMotion();
  section?.scrollIntoView({ behavior: still ? "instant" : "smooth" });
}

function useSectionInView(sections: SectionedPageProps["sections"]) {
  const [currentId, setCurrentId] = useState(sections[0]?.id);
  useEffect(() => {
    const area = document.querySelector("[data-slot=page-scroll-area]");
    if (!area) return;
    const follow = () => setCurrentId(sectionInView(area, sections)?.id);
    area.addEventListener("scroll", follow, { passive: true });
    // At the end of the page, going to another section may move nothing and so fire no scroll
    // event. The change of focus is then the only sign.
    area.addEventListener("focusin", follow);
    return () => {
      area.removeEventListener("scroll", follow);
      area.removeEventListener("focusin", follow);
    };
  }, [sections]);
  return currentId;
}

function sectionInView(area: Element, sections: SectionedPageProps["sections"]) {
  const topOf = (id: string) => document.getElementById(id)?.getBoundingClientRect().top ?? 0;
  // Scroll positions can be fractional: a height of 2000 with 800 visible and scrollTop at 1199.5
  // leaves 0.5, which counts as the end. A page too short to scroll also has nothing left, and the
  // first condition keeps it out.
  const isAtEnd = area.scrollTop > 0 && area.scrollHeight - area.clientHeight - area.scrollTop < 1;
  // The current section is the last one whose top is above a quarter of the area's height. In an
  // area 800 high, tops at -900, 150 and 700 give the second, as 150 is under 200. Before any top
  // gets there, it is the first.
  if (!isAtEnd)
    return sections.findLast(({ id }) => topOf(id) < area.clientHeight / 4) ?? sections[0];
  // The last sections never reach the top. Of those, the one that was gone to is meant.
  const goneTo = sections.find(({ id }) => id === document.activeElement?.id && topOf(id) >= 0);
  return goneTo ?? sections.at(-1);
}
