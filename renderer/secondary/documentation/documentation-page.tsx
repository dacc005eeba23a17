import {
  BookOpen,
  CassetteTape,
  CircleArrowDown,
  Gauge,
  House,
  Keyboard,
  type LucideIcon,
  Plug,
  Radio,
  SlidersHorizontal,
} from "lucide-react";
import { type ComponentType, useLayoutEffect, useRef, useState } from "react";
import { PRODUCT_AREA_ICONS } from "../../theme/area-icons";
import { Button } from "../../ui/button";
import {
  NavigationHeading,
  SecondaryContentWindow,
  SecondaryNavigationButton,
} from "../secondary-content-window";
import { useDocumentTitle } from "../window-frame";
import { DataTroubleshootingSection } from "./sections/data-and-troubleshooting";
import { EditingExportSection } from "./sections/editing-and-export";
import { GettingStartedSection } from "./sections/getting-started";
import { HomeNavigationSection } from "./sections/home-and-navigation";
import { InstrumentsSection } from "./sections/instruments";
import { KeyboardShortcutsSection } from "./sections/keyboard-shortcuts";
import { McpServerSection } from "./sections/mcp-server";
import { ModelsSettingsSection } from "./sections/models-and-settings";
import { PlaylistsSection } from "./sections/playlists";
import { PresetsGenerationsSection } from "./sections/presets-and-generations";
import { SamplesSection } from "./sections/samples";
import { SongsSection } from "./sections/songs";
import { SoundFxSection } from "./sections/sound-fx";
import { TonesSection } from "./sections/tones";

const TITLE = "Tolmira Documentation";
const ARTICLE_ID = "documentation-content";

interface DocumentationSection {
  slug: string;
  title: string;
  icon: LucideIcon;
  component: ComponentType;
}

/** In reading order. */
const DOCUMENTATION_SECTIONS: [DocumentationSection, ...DocumentationSection[]] = [
  section("getting-started", "Getting Started", BookOpen, GettingStartedSection),
  section("home-and-navigation", "Home & Navigation", House, HomeNavigationSection),
  section("songs", "Songs", CassetteTape, SongsSection),
  section("samples", "Samples", Radio, SamplesSection),
  section("sound-fx", "Sound FX", PRODUCT_AREA_ICONS["sound-fx"], SoundFxSection),
  section("tones", "Tones", PRODUCT_AREA_ICONS.tones, TonesSection),
  section("playlists", "Playlists", PRODUCT_AREA_ICONS.playlists, PlaylistsSection),
  section(
    "presets-and-generations",
    "Presets & Generations",
    PRODUCT_AREA_ICONS.playlists,
    PresetsGenerationsSection,
  ),
  section(
    "editing-and-export",
    "Variations, Editing & Audio Export",
    SlidersHorizontal,
    EditingExportSection,
  ),
  section("instruments", "Instruments", Gauge, InstrumentsSection),
  section("models-and-settings", "Models & Settings", CircleArrowDown, ModelsSettingsSection),
  section("mcp-server", "MCP Server", Plug, McpServerSection),
  section(
    "data-and-troubleshooting",
    "Data, Privacy & Troubleshooting",
    BookOpen,
    DataTroubleshootingSection,
  ),
  section("keyboard-shortcuts", "Keyboard Shortcuts", Keyboard, KeyboardShortcutsSection),
];

const GROUPS = [
  { label: "Start here", sections: DOCUMENTATION_SECTIONS.slice(0, 2) },
  { label: "Create audio", sections: DOCUMENTATION_SECTIONS.slice(2, 9) },
  { label: "Manage Tolmira", sections: DOCUMENTATION_SECTIONS.slice(9) },
];

export function DocumentationPage() {
  const [shown, setShown] = useState(DOCUMENTATION_SECTIONS[0]);
  const position = DOCUMENTATION_SECTIONS.indexOf(shown);
  const previous = DOCUMENTATION_SECTIONS[position - 1];
  const next = DOCUMENTATION_SECTIONS[position + 1];
  const main = useRef<HTMLElement>(null);
  useDocumentTitle(TITLE);

  useLayoutEffect(() => {
    main.current?.scrollTo({ top: 0 });
  }, [shown]);

  return (
    <SecondaryContentWindow
      title={TITLE}
      navigationAriaLabel="Documentation sections"
      navigation={GROUPS.map(({ label, sections }) => (
        <div key={label} className="flex flex-col not-last:mb-5">
          <NavigationHeading className="tracking-(--control-tracking-wider)">
            {label}
          </NavigationHeading>
          {sections.map((entry) => (
            <SecondaryNavigationButton
              key={entry.slug}
              active={entry === shown}
              controls={ARTICLE_ID}
              icon={entry.icon}
              onClick={() => setShown(entry)}
            >
              {entry.title}
            </SecondaryNavigationButton>
          ))}
        </div>
      ))}
      mainAriaLabel={`${shown.title} documentation`}
      mainRef={main}
    >
      <article
        id={ARTICLE_ID}
        className="documentation-article mx-auto max-w-3xl p-8 lg:p-10 [&_.lead]:mb-8 [&_h2]:mt-10 [&_h2]:text-lg [&_li+li]:mt-3"
      >
        <h1>{shown.title}</h1>
        <shown.component />
        <nav
          aria-label="Continue reading"
          className="mt-12 flex flex-wrap justify-between gap-3 border-border/70 border-t pt-6"
        >
          {previous ? (
            <Button variant="outline" onClick={() => setShown(previous)}>
              ← {previous.title}
            </Button>
          ) : (
            <span />
          )}
          {next && (
            <Button variant="outline" onClick={() => setShown(next)}>
              {next.title} →
            </Button>
          )}
        </nav>
      </article>
    </SecondaryContentWindow>
  );
}

function section(slug: string, title: string, icon: LucideIcon, component: ComponentType) {
  return { slug, title, icon, component };
}
