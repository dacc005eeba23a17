import { type ReactNode, type RefObject, useLayoutEffect, useMemo, useRef, useState } from "react";
import { clamp } from "../../shared/clamp";
import { useAnswer } from "../api/polling";
import { LIBRARY_CARD_HEIGHT_REM } from "./library-card";
import { useCardEntrance } from "./use-card-entrance";

const MIN_CARD_WIDTH_REM = 21.5;
const GAP_REM = 0.75;
/** Drawn beyond each edge of the window, so that scrolling and Tab always find a card. */
const SPARE_ROWS = 4;

/** The same columns, for a few cards that need no more than CSS. */
export const CARD_COLUMNS_STYLE = {
  display: "grid",
  gap: `${GAP_REM}rem`,
  gridTemplateColumns: `repeat(auto-fill, minmax(min(${MIN_CARD_WIDTH_REM}rem, 100%), 1fr))`,
};

/** Has the height of all its cards, but draws only those near the window and the focused one. */
export function CardGrid<Item extends { id: string }>({
  items,
  maxColumns = Infinity,
  children: renderCard,
}: {
  items: readonly Item[];
  maxColumns?: number;
  children(item: Item): ReactNode;
}) {
  const grid = useRef<HTMLUListElement>(null);
  const { columns, firstRow, endRow } = useRowsNearWindow(grid, maxColumns);
  const [focusedId, setFocusedId] = useState<string | null>(null);
  const order = useMemo(() => items.map(({ id }) => id).join(), [items]);
  useCardEntrance(grid, endRow > 0 ? order : null);

  const isNear = (index: number) => index >= firstRow * columns && index < endRow * columns;
  return (
    <ul
      ref={grid}
      style={{
        ...CARD_COLUMNS_STYLE,
        gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
        gridTemplateRows: `repeat(${Math.ceil(items.length / columns)}, ${LIBRARY_CARD_HEIGHT_REM}rem)`,
      }}
    >
      {items.flatMap((item, index) =>
        isNear(index) || item.id === focusedId ? (
          <li
            key={item.id}
            aria-posinset={index + 1}
            aria-setsize={items.length}
            onFocus={() => setFocusedId(item.id)}
            style={{ gridRow: Math.floor(index / columns) + 1, gridColumn: (index % columns) + 1 }}
          >
            {renderCard(item)}
          </li>
        ) : (
          []
        ),
      )}
    </ul>
  );
}

function useRowsNearWindow(gridRef: RefObject<HTMLElement | null>, maxColumns: number) {
  const [rows, setRows] = useAnswer({ columns: 1, firstRow: 0, endRow: 0 });
  useLayoutEffect(() => {
    const grid = gridRef.current;
    if (!grid) return;
    const rem = Number.parseFloat(getComputedStyle(document.documentElement).fontSize) || 16;
    const rowPitch = (LIBRARY_CARD_HEIGHT_REM + GAP_REM) * rem;
    const measure = () => {
      const { top, width } = grid.getBoundingClientRect();
      const fitting = Math.floor((width / rem + GAP_REM) / (MIN_CARD_WIDTH_REM + GAP_REM));
      setRows({
        columns: clamp(fitting, 1, maxColumns),
        firstRow: Math.max(0, Math.floor(-top / rowPitch) - SPARE_ROWS),
        endRow: Math.max(0, Math.ceil((window.innerHeight - top) / rowPitch)) + SPARE_ROWS,
      });
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(grid);
    window.addEventListener("scroll", measure, { capture: true, passive: true });
    window.addEventListener("resize", measure);
    return () => {
      observer.disconnect();
      window.removeEventListener("scroll", measure, { capture: true });
      window.removeEventListener("resize", measure);
    };
  }, [gridRef, maxColumns, setRows]);
  return rows;
}
