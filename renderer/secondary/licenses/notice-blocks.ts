export type NoticeBlock =
  | { type: "heading"; level: 1 | 2 | 3; text: string }
  | { type: "list"; items: string[] }
  | { type: "paragraph"; text: string };

/** Knows headings, flat lists and paragraphs. All other markup is a paragraph's text. */
export function parseNoticesMarkdown(markdown: string): NoticeBlock[] {
  const blocks: NoticeBlock[] = [];
  let open: NoticeBlock | undefined;
  const begin = (block: NoticeBlock) => {
    blocks.push(block);
    open = block;
  };

  for (const line of markdown.split("\n").map((it) => it.trim())) {
    const [, marks, text] = /^(#{1,3})\s+(.+)$/s.exec(line) ?? [];
    if (line === "") {
      open = undefined;
    } else if (marks && text) {
      begin({ type: "heading", level: marks.length as 1 | 2 | 3, text });
    } else if (line.startsWith("- ")) {
      const item = line.slice(2).trim();
      if (open?.type === "list") open.items.push(item);
      else begin({ type: "list", items: [item] });
    } else if (open?.type === "paragraph") {
      open.text += ` ${line}`;
    } else {
      begin({ type: "paragraph", text: line });
    }
  }
  return blocks;
}
