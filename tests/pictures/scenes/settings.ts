import { mkdirSync } from "node:fs";
import { join } from "node:path";
import type { McpSettingsView } from "../../../shared/mcp-settings";
import type { SettingsView } from "../../../shared/settings";
import type { Application } from "../../rig/application";
import { answerInstead, visit } from "../../rig/pages";
import type { Scene } from "../scene";

export const SETTINGS_SCENES: Scene[] = [
  { name: "settings-top", show: showSettings },
  {
    name: "settings-appearance",
    show: showSettings,
    async arrange(page) {
      // The look was changed behind the page's back.
      await page.reload();
      await page.getByLabel("Access token").waitFor();
      await page.locator("#appearance").evaluate((section) => section.scrollIntoView());
    },
  },
  { name: "settings-everything", height: 3500, show: showEverything },
  {
    name: "settings-message",
    show: showEverything,
    async arrange(page) {
      await page.getByRole("button", { name: "Copy Claude Desktop configuration" }).press("Enter");
      await page.getByText("MCP configuration copied").first().waitFor();
    },
  },
  {
    name: "dialog-storage-moving",
    async show(app) {
      await startLibraryMove(app);
      await app.panel("file");
    },
  },
  {
    name: "dialog-storage-moved",
    async show(app) {
      const drive = join(app.home, "Drive");
      mkdirSync(drive);
      await startLibraryMove(app);
      await app.pickPath(drive);
      await app.mainWindow.getByRole("button", { name: "Done" }).waitFor();
    },
  },
];

async function showSettings(app: Application) {
  const page = await visit(app, "/settings");
  await page.getByLabel("Access token").waitFor();
}

async function startLibraryMove(app: Application) {
  await showSettings(app);
  const library = app.mainWindow.getByRole("region", { name: "Library" });
  await library.getByRole("button", { name: "Change location" }).click();
}

/** Every row that Settings can have, with long texts and things gone wrong. */
async function showEverything(app: Application) {
  const page = app.mainWindow;
  const settings = await app.api.get<SettingsView>("/api/settings");
  const activeLocation =
    "/Volumes/Studio Archive 2019–2026/Sessions and field recordings/Do not delete/Tolmira/Library";
  await answerInstead(page, "/api/settings", {
    ...settings,
    instrumentsEnabled: true,
    cloudGenerationEnabled: true,
    stabilityConfigured: true,
    geminiConfigured: true,
    libraryStorage: {
      ...settings.libraryStorage,
      activeLocation,
      activeLocationAvailable: false,
      pendingDefaultMove: true,
    },
  } satisfies SettingsView);

  const saved = { configured: true, encryptionAvailable: true };
  await answerInstead(page, "/api/settings/stability", saved);
  await answerInstead(page, "/api/settings/gemini", { error: "The keychain is locked." }, 500);
  await answerInstead(page, "/api/models/huggingface", { ...saved, identity: { name: "mira" } });

  const command =
    "/Applications/Tolmira.app/Contents/Helpers/Tolmira MCP.app/Contents/MacOS/Tolmira";
  const text = JSON.stringify({ tolmira: { command, args: ["--mcp-stdio"] } }, null, 2);
  await answerInstead(page, "/api/settings/mcp", {
    enabled: true,
    allowCloud: false,
    status: "ready",
    connections: 2,
    configurations: { claude: text, codex: text, generic: text },
  } satisfies McpSettingsView);
  await showSettings(app);
}
