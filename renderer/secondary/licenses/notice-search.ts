import type { NoticeBlock } from "./notice-blocks";

const MAX_HIGHLIGHTED_MATCHES = 500;

interface MatchSegment {
  text: string;
  match: boolean;
}

export function countMatches(text: string, query: string) {
  return matchPositions(text, query).length;
}

export function countNoticeMatches(blocks: NoticeBlock[], query: string) {
  return blocks
    .flatMap((block) => (block.type === "list" ? block.items : block.text))
    .reduce((sum, text) => sum + countMatches(text, query), 0);
}

/** The segments join to exactly the text. */
export function splitSearchMatches(text: string, query: string, limit = MAX_HIGHLIGHTED_MATCHES) {
  const segments: MatchSegment[] = [];
  let end = 0;
  for (const start of matchPositions(text, query, limit)) {
    if (start > end) segments.push({ text: text.slice(end, start), match: false });
    end = start + query.trim().length;
    segments.push({ text: text.slice(start, end), match: true });
  }
  if (end < text.length || text === "") segments.push({ text: text.slice(end), match: false });
  return segments;
}

/** Either every match is highlighted or none is. */
export function highlightQueryWithinLimit(
  query: string,
  count: number,
  limit = MAX_HIGHLIGHTED_MATCHES,
) {
  return count > limit ? "" : query;
}

function matchPositions(text: string, query: string, limit = Number.POSITIVE_INFINITY) {
  const wanted = foldCase(query.trim());
  if (wanted === "") return [];
  const searched = foldCase(text);
  const positions: number[] = [];
  let position = searched.indexOf(wanted);
  while (position >= 0 && positions.length < limit) {
    positions.push(position);
    position = searched.indexOf(wanted, position + wanted.length);
  }
  return positions;
}

/**
 * Without a locale: the Turkish one doesn't find "MIT" by "mit". "İ" is the one letter whose lower
 * case is longer than itself, which would shift every position after it.
 */
function foldCase(text: string) {
  return text.replaceAll("İ", "i").toLowerCase();
}
