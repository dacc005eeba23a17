// biome-ignore-all lint/suspicious/noArrayIndexKey: the pieces of a fixed text have only their place
import { memo } from "react";
import { OutsideLink } from "../../ui/outside-link";
import type { NoticeBlock } from "./notice-blocks";
import { splitSearchMatches } from "./notice-search";

const ADDRESS_OR_CODE = /(https?:\/\/[^\s`]+|`[^`]+`)/;

interface TextProps {
  text: string;
  query: string;
}

export function NoticeBlockView(props: { block: NoticeBlock; lead?: boolean; query: string }) {
  const { block, lead, query } = props;
  if (block.type === "list") {
    return (
      <ul>
        {block.items.map((item, index) => (
          <li key={index}>
            <NoticeInlineText text={item} query={query} />
          </li>
        ))}
      </ul>
    );
  }
  const Tag = block.type === "heading" ? (`h${block.level}` as const) : "p";
  return (
    <Tag className={lead ? "lead" : undefined}>
      <NoticeInlineText text={block.text} query={query} />
    </Tag>
  );
}

function NoticeInlineText({ text, query }: TextProps) {
  return text.split(ADDRESS_OR_CODE).map((piece, index) => {
    const isToken = index % 2 === 1;
    if (!isToken) return <HighlightedText key={index} text={piece} query={query} />;
    return piece.startsWith("`") ? (
      // An option of a program breaks after its dashes, unless it is a box of its own.
      <code key={index} className="inline-block">
        <HighlightedText text={piece.slice(1, -1)} query={query} />
      </code>
    ) : (
      <OutsideLink key={index} href={piece}>
        <HighlightedText text={piece} query={query} />
      </OutsideLink>
    );
  });
}

/** Memoised: a keystroke draws the page before the search has caught up with it. */
export const HighlightedText = memo(({ text, query }: TextProps) =>
  splitSearchMatches(text, query).map((segment, index) =>
    segment.match ? (
      <mark
        key={index}
        data-license-match="true"
        className="rounded-xs bg-amber-300/80 px-0.5 text-neutral-950"
      >
        {segment.text}
      </mark>
    ) : (
      segment.text
    ),
  ),
);
