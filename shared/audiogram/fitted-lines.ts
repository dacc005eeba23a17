import type { AudiogramBox } from "./layout";

/** A longer word would have to be set smaller than half its size, and breaks anywhere instead. */
const WIDEST_WHOLE_WORD = 2;

/**
 * Sets a text as large as its box lets it, up to `largestSize`, for which `measure` answers. Its
 * lines are of even length: broken at the narrowest width that needs no further line. The preview
 * and the video both ask here, since a canvas has no such rule and browsers differ in theirs.
 */
export function fittedLines(
  text: string,
  box: Pick<AudiogramBox, "width" | "height">,
  { largestSize, lineHeight }: { largestSize: number; lineHeight: number },
  measure: (text: string) => number,
) {
  const widths = new Map<string, number>();
  function widthOf(line: string) {
    const width = widths.get(line) ?? measure(line.trimEnd());
    widths.set(line, width);
    return width;
  }
  const pieces = words(text).flatMap((word) =>
    widthOf(word) > box.width * WIDEST_WHOLE_WORD ? letters(word) : word,
  );
  const widestPiece = Math.max(0, ...pieces.map(widthOf));

  function linesWithin(width: number) {
    const lines: string[] = [];
    for (const piece of pieces) {
      const last = lines.at(-1);
      if (last !== undefined && widthOf(last + piece) <= width) lines[lines.length - 1] += piece;
      else lines.push(piece);
    }
    return lines;
  }

  let size = largestSize;
  // Smaller letters in the box are the measured ones in a wider box.
  const boxWidth = () => (box.width * largestSize) / size;
  const fits = () =>
    widestPiece <= boxWidth() && linesWithin(boxWidth()).length * lineHeight * size <= box.height;
  while (size > 1 && !fits()) size--;

  const lineCount = linesWithin(boxWidth()).length;
  let tooNarrow = widestPiece - 1;
  let wideEnough = boxWidth();
  while (lineCount > 1 && wideEnough - tooNarrow > 1) {
    const width = (tooNarrow + wideEnough) / 2;
    if (linesWithin(width).length > lineCount) tooNarrow = width;
    else wideEnough = width;
  }
  return { size, lines: linesWithin(wideEnough).map((line) => line.trimEnd()) };
}

const GRAPHEMES = new Intl.Segmenter("en", { granularity: "grapheme" });
/** Written without spaces, and free to break between any two. */
const STANDS_ALONE = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{Emoji_Presentation}]/u;
const NEVER_BEGINS_A_LINE = /^[ \p{Pe}\p{Pf}\p{Pd}.,:;!?、。！？ー]/u;

function letters(text: string) {
  return Array.from(GRAPHEMES.segment(text), ({ segment }) => segment);
}

/** What stays together, each with the space that follows it. */
function words(text: string) {
  const found: string[] = [];
  let previous = "";
  for (const letter of letters(text.trim().replace(/ +/g, " "))) {
    const mayBreak = /[ \p{Pd}]/u.test(previous) || STANDS_ALONE.test(previous + letter);
    if (!previous || (mayBreak && !NEVER_BEGINS_A_LINE.test(letter))) found.push(letter);
    else found[found.length - 1] += letter;
    previous = letter;
  }
  return found;
}
