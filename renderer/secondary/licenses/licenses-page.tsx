import { APPLICATION_NOTICES, DEPENDENCY_LICENSE_REPORT } from "virtual:notice-texts";
import { type LucideIcon, PackageOpen, Search, ShieldCheck } from "lucide-react";
import { type ReactNode, useDeferredValue, useEffect, useMemo, useRef, useState } from "react";
import { Input } from "../../ui/input";
import { SecondaryContentWindow, SecondaryNavigationButton } from "../secondary-content-window";
import { useDocumentTitle } from "../window-frame";
import { parseNoticesMarkdown } from "./notice-blocks";
import { countMatches, countNoticeMatches, highlightQueryWithinLimit } from "./notice-search";
import { HighlightedText, NoticeBlockView } from "./notice-views";

const TITLE = "Tolmira Open Source Licenses";
const ARTICLE_ID = "license-notice-content";

const applicationNoticeBlocks = parseNoticesMarkdown(APPLICATION_NOTICES);
const [firstBlock] = applicationNoticeBlocks;
const applicationNoticesTitle =
  firstBlock?.type === "heading" && firstBlock.level === 1 ? firstBlock.text : undefined;
const applicationNoticeBody = applicationNoticeBlocks.slice(applicationNoticesTitle ? 1 : 0);
const leadParagraphIndex = applicationNoticeBody.findIndex(({ type }) => type === "paragraph");
const packagedDependencyCount = /^Installed package instances:[^\S\n]*(\d+)$/m.exec(
  DEPENDENCY_LICENSE_REPORT,
)?.[1];

interface LicenseNoticeCollection {
  id: string;
  title: string;
  /** Over the text, where that is not the title. */
  heading?: string;
  description: string;
  icon: LucideIcon;
  count(query: string): number;
  content(highlightQuery: string): ReactNode;
}

const LICENSE_NOTICE_COLLECTIONS: [LicenseNoticeCollection, LicenseNoticeCollection] = [
  {
    id: "application",
    title: "Application notices",
    heading: applicationNoticesTitle,
    description: "Runtimes, models, and adapted components",
    icon: ShieldCheck,
    count: (query) => countNoticeMatches(applicationNoticeBlocks, query),
    content: (query) =>
      applicationNoticeBody.map((block, index) => (
        <NoticeBlockView
          key={index}
          block={block}
          lead={index === leadParagraphIndex}
          query={query}
        />
      )),
  },
  {
    id: "packages",
    title: "Node.js packages",
    description: packagedDependencyCount
      ? `${packagedDependencyCount} packaged dependencies`
      : "Packaged dependency licenses",
    icon: PackageOpen,
    count: (query) => countMatches(DEPENDENCY_LICENSE_REPORT, query),
    content: (query) => (
      <pre className="mt-4 whitespace-pre-wrap font-mono text-[11px]/5 text-muted-foreground">
        <HighlightedText text={DEPENDENCY_LICENSE_REPORT} query={query} />
      </pre>
    ),
  },
];

export function LicensesPage() {
  const [shown, setShown] = useState(LICENSE_NOTICE_COLLECTIONS[0]);
  const [typedQuery, setTypedQuery] = useState("");
  const query = useDeferredValue(typedQuery.trim());
  const count = useMemo(() => shown.count(query), [shown, query]);
  const highlightQuery = highlightQueryWithinLimit(query, count);
  const main = useRef<HTMLElement>(null);
  useDocumentTitle(TITLE);

  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      const match = main.current?.querySelector("[data-license-match]");
      if (match) match.scrollIntoView({ block: "center" });
      else main.current?.scrollTo({ top: 0 });
    });
    return () => cancelAnimationFrame(frame);
  }, [shown, query]);

  return (
    <SecondaryContentWindow
      title={TITLE}
      navigationAriaLabel="License notice collections"
      navigationLabel="Notices"
      navigation={LICENSE_NOTICE_COLLECTIONS.map((collection) => (
        <SecondaryNavigationButton
          key={collection.id}
          active={collection === shown}
          activeSemantics="pressed"
          controls={ARTICLE_ID}
          icon={collection.icon}
          onClick={() => setShown(collection)}
        >
          {collection.title}
          <span className="sr-only"> — {collection.description}</span>
        </SecondaryNavigationButton>
      ))}
      mainAriaLabel={shown.title}
      mainRef={main}
    >
      <article
        id={ARTICLE_ID}
        className="documentation-article mx-auto max-w-3xl px-8 pb-8 [&_a]:scroll-mt-32"
      >
        {/* It stays in sight, or the first match would carry the field away under the typing. But
            in a low window, as at 300 %, it would leave no room for the text. */}
        <div className="top-0 -mx-2 bg-background px-2 pt-6 pb-2 [@media(min-height:22rem)]:sticky">
          <div className="flex flex-wrap items-center justify-between gap-3">
            <h1>{shown.heading ?? shown.title}</h1>
            <SearchField value={typedQuery} onChange={setTypedQuery} />
          </div>
          <p role="status" className="mt-2 min-h-5 text-muted-foreground text-xs">
            {query ? describeMatches(query, count, highlightQuery !== "") : shown.description}
          </p>
        </div>
        {shown.content(highlightQuery)}
      </article>
    </SecondaryContentWindow>
  );
}

function SearchField({ value, onChange }: { value: string; onChange: (value: string) => void }) {
  return (
    <label htmlFor="license-search" className="relative max-w-xs grow basis-40">
      <span className="sr-only">Search selected notices</span>
      <Search className="pointer-events-none absolute top-1/2 left-3 size-3.5 -translate-y-1/2 text-muted-foreground" />
      <Input
        id="license-search"
        type="search"
        spellCheck={false}
        placeholder="Search notices"
        className="h-9 bg-(color:--license-search-surface) pl-8.5 text-xs [&::-webkit-search-cancel-button]:grayscale"
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
    </label>
  );
}

function describeMatches(query: string, count: number, highlighted: boolean) {
  if (count === 0) return `No matches for “${query}”`;
  const matches = `${count.toLocaleString()} ${count === 1 ? "match" : "matches"}`;
  return highlighted ? matches : `${matches} · refine search to highlight`;
}
