import { getThemeDefinition } from "../../shared/themes/registry";
import blackMark from "./marks/black.svg";
import gradientMark from "./marks/gradient.svg";
import whiteMark from "./marks/white.svg";
import { useAppThemeId, useIsDarkTheme } from "./theme-context";

interface MarkProps {
  className?: string;
  /** The mark lies on something light, even when the page is dark. */
  lightSurface?: boolean;
}

export function AppMark(props: MarkProps) {
  const { mark } = getThemeDefinition(useAppThemeId());
  if (mark === "monochrome") return <PlainAppMark {...props} />;
  return <img src={gradientMark} alt="" draggable={false} className={props.className} />;
}

export function PlainAppMark({ className, lightSurface = false }: MarkProps) {
  const source = useIsDarkTheme() && !lightSurface ? whiteMark : blackMark;
  return <img src={source} alt="" draggable={false} className={className} />;
}
