import { useCallback, useEffect } from "react";
import { useAppSettings } from "../app/app-settings";
import { PageContent, PageScrollArea, SectionedPage } from "../app/page-wrappers";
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

const SECTION_LINKS = Object.entries(SETTINGS_SECTIONS).map(([id, label]) => ({ id, label }));

export function SettingsPage() {
  const { loadError, refreshSettings } = useAppSettings();
  const changes = useSettingsChanges();

  // Sizes and places may have changed. When the host can't say, what the page has still serves.
  const refresh = useCallback(() => void refreshSettings().catch(() => {}), [refreshSettings]);
  useEffect(refresh, [refresh]);

  const retry = loadError !== null && (
    <Button variant="outline" size="sm" onClick={refresh}>
      Retry
    </Button>
  );
  return (
    <PageScrollArea>
      <PageContent className="max-w-6xl gap-8 lg:px-10">
        <header className="flex flex-col gap-1 pt-4">
          <h1 className="page-title">Settings</h1>
          <p className="text-muted-foreground">
            Manage model access, appearance, playback, notifications, and experimental tools.
          </p>
        </header>
        {changes.error !== null && (
          // It stays in view, because the switch that failed may be far down the page.
          <div className="sticky top-[calc(var(--titlebar-height)+0.5rem)] z-20 rounded-lg bg-background lg:ml-52">
            <Notice action={retry}>{changes.error}</Notice>
          </div>
        )}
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
