/*
 * Puts the history of generations in a titlebar panel whose code is loaded lazily, with a loading
 * note as fallback. The open state is held here so that following a link to a project can close
 * the panel.
 */
import { History } from "lucide-react";
import { useState } from "react";
import { lazyComponent } from "../../page-kit/lazy-component";
import { loadRecentGenerationsModule } from "../module-loaders";
import { PanelNote, TitlebarPanel } from "./titlebar-panel";

const LazyPanel = lazyComponent(
  loadRecentGenerationsModule,
  (module) => module.RecentGenerationsPanel,
);

export function RecentGenerationsPopover() {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <TitlebarPanel
      icon={<History />}
      title="Recent generations"
      open={isOpen}
      onOpenChange={setIsOpen}
    >
      <LazyPanel
        onProjectOpen={() => setIsOpen(false)}
        fallback={<PanelNote>Loading generation history…</PanelNote>}
      />
    </TitlebarPanel>
  );
}
