import { type ReactNode, useMemo, useRef, useState } from "react";
import { clamp } from "../../shared/clamp";
import { useRowsNearWindow } from "../ui/use-rows-near-window";
import { LIBRARY_CARD_HEIGHT_REM } from "./library-card";
import { useCardEntrance } from "./use-card-entrance";

const MIN_CARD_WIDTH_REM = 21.5;
const GAP_REM = 0.75;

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
  const { firstRow, endRow, widthRem } = useRowsNearWindow(grid, LIBRARY_CARD_HEIGHT_REM + GAP_REM);
  const fitting = Math.floor((widthRem + GAP_REM) / (MIN_CARD_WIDTH_REM + GAP_REM));
  const columns = clamp(fitting, 1, maxColumns);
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
