/*
 * Renders the settings screen as one scrolling page of sections, with a list of links to them. One
 * `useSettingsChanges` value is handed to the general, appearance and experimental sections, and
 * the error it holds shows in the single notice above them all. The other sections take no such
 * prop. Opening the page also asks for the settings again.
 */
import { useCallback, useEffect } from "react";
import { useAppSettings } from "../page-kit/app-settings";
import { PageContent, PageScrollArea, SectionedPage } from "../page-kit/page-wrappers";
import { Button } from "../ui/button";
import { Notice } from "../ui/notice";
import { ApiKeysSection } from "./sections/api-keys-section";
import { AppearanceSection } from "./sections/appearance-section";
import { ExperimentalSection } from "./sections/experimental-section";
import { GeneralSection } from "./sections/general-section";
import { McpSection } from "./sections/mcp-section";
import { SETTINGS_SECTIONS } from "./sections/settings-section";
import { StorageSection } from "./sections/storage-section";
import { useSettingsChanges } from "./use-settings-changes";

/**
 * Built once, when the module loads. The links come in the key order of `SETTINGS_SECTIONS`,
 * whereas the sections are placed by hand in the JSX, so moving one doesn't move the other.
 */
const SECTION_LINKS = Object.entries(SETTINGS_SECTIONS).map(([id, label]) => ({ id, label }));

export function SettingsPage() {
  const { loadError, refreshSettings } = useAppSettings();
  const changes = useSettingsChanges();

  // Sizes and places may have changed. When the host can't say, what the page has still serves.
  const refresh = useCallback(() => void refreshSettings().catch(() => {}), [refreshSettings]);
  // `void` makes `refresh` return undefined, so it can serve as the effect itself. An effect that
  // returned the promise would hand React something that isn't a cleanup function.
  useEffect(refresh, [refresh]);

  // The notice hangs on `changes.error`, the button on `loadError`: an error that isn't about
  // loading shows without a Retry.
  const retry = loadError !== null && (
    <Button variant="outline" size="sm" onClick={refresh}>
      Retry
    </Button>
  );
  return (
    <PageScrollArea>
      <PageContent className="max-w-6xl lg:px-10">
        <header className="flex flex-col gap-1 pt-4">
          <h1 className="page-title">Settings</h1>
          <p className="text-muted-foreground">
            Manage model access, appearance, playback, notifications, and experimental tools.
          </p>
        </header>
        {/* Its room is kept, so that a failure moves no switch from under the pointer. It stays in
            view, because that switch may be far down the page. */}
        <div className="pointer-events-none sticky top-(--titlebar-height) z-20 h-14 pt-2 lg:ml-52">
          {changes.error !== null && (
            <div className="pointer-events-auto rounded-lg bg-background">
              <Notice action={retry}>{changes.error}</Notice>
            </div>
          )}
        </div>
        <SectionedPage label="Settings sections" sections={SECTION_LINKS}>
          <GeneralSection changes={changes} />
          <ApiKeysSection />
          <StorageSection />
          <AppearanceSection changes={changes} />
          <McpSection />
          <ExperimentalSection changes={changes} />
        </SectionedPage>
      </PageContent>
    </PageScrollArea>
  );
}
