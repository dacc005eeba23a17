import { type RefObject, useLayoutEffect } from "react";
import { useAnswer } from "../api/polling";

/** Drawn beyond each edge of the window, so that scrolling and Tab always find a row. */
const SPARE_ROWS = 4;

/** For a long list of equal rows, which has the height of them all but draws only these. */
export function useRowsNearWindow(listRef: RefObject<HTMLElement | null>, rowPitchRem: number) {
  const [rows, setRows] = useAnswer({ firstRow: 0, endRow: 0, widthRem: 0 });
  useLayoutEffect(() => {
    const list = listRef.current;
    if (!list) return;
    const rem = Number.parseFloat(getComputedStyle(document.documentElement).fontSize) || 16;
    const rowPitch = rowPitchRem * rem;
    const measure = () => {
      const { top, width } = list.getBoundingClientRect();
      setRows({
        firstRow: Math.max(0, Math.floor(-top / rowPitch) - SPARE_ROWS),
        endRow: Math.max(0, Math.ceil((window.innerHeight - top) / rowPitch)) + SPARE_ROWS,
        widthRem: width / rem,
      });
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(list);
    window.addEventListener("scroll", measure, { capture: true, passive: true });
    window.addEventListener("resize", measure);
    return () => {
      observer.disconnect();
      window.removeEventListener("scroll", measure, { capture: true });
      window.removeEventListener("resize", measure);
    };
  }, [listRef, rowPitchRem, setRows]);
  return rows;
}
