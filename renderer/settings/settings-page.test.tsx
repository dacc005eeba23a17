import { fireEvent, render, screen, within } from "@testing-library/react";
import { beforeEach, expect, it, vi } from "vitest";
import type { ElectronApi } from "../../shared/bridge";
import { GIB, MIB } from "../../shared/byte-units";
import type { McpSettingsView } from "../../shared/mcp-settings";
import type { SettingsPatch, SettingsView } from "../../shared/settings";
import { DEFAULT_APP_SETTINGS } from "../api/settings-client";
import { fakeHost, refusal } from "../api/testing/fake-host";
import { passTime, stopTime } from "../api/testing/pass-time";
import { AppSettingsProvider } from "../page-kit/app-settings";
import { AppUpdatesProvider } from "../page-kit/app-updates";
import { SettingsPage } from "./settings-page";

beforeEach(stopTime);

const NO_KEY = { configured: false, encryptionAvailable: true };
const MCP: McpSettingsView = {
  enabled: true,
  allowCloud: true,
  status: "ready",
  connections: 2,
  configurations: { claude: "for Claude", codex: "for Codex", generic: "for any" },
};

async function showSettings(
  stored: Partial<SettingsView> = {},
  answers: Parameters<typeof fakeHost>[0] = {},
  bridge: Partial<ElectronApi> = {},
) {
  const host = fakeHost(
    {
      "GET /api/settings/mcp": MCP,
      "GET /api/settings": () => stored,
      "PATCH /api/settings": (patch: SettingsPatch) => Object.assign(stored, patch),
      "GET /api/models/huggingface": NO_KEY,
      "GET /api/settings/stability": NO_KEY,
      "GET /api/settings/gemini": { ...NO_KEY, encryptionAvailable: false },
      ...answers,
    },
    bridge,
  );
  render(
    <AppSettingsProvider>
      <AppUpdatesProvider>
        <SettingsPage />
      </AppUpdatesProvider>
    </AppSettingsProvider>,
  );
  await passTime();
  return host;
}

async function press(role: string, name: string) {
  fireEvent.click(screen.getByRole(role, { name }));
  await passTime();
}

const alerts = () => screen.queryAllByRole("alert").map((alert) => alert.textContent);

it("sends the present choice again only after a failure", async () => {
  const host = await showSettings({}, { "PATCH /api/settings": () => refusal(500, "No room.") });
  await press("radio", "System");
  await press("radio", "Dark");
  expect(alerts()).toEqual(["No room."]);
  host.answers["PATCH /api/settings"] = {};
  await press("radio", "System");
  expect(host.sentTo("PATCH /api/settings")).toEqual([
    { appearance: "dark" },
    { appearance: "system" },
  ]);
  expect(alerts()).toEqual([]);
});

it("says when the settings can't be read, and heals on Retry", async () => {
  const host = await showSettings({}, { "GET /api/settings": () => refusal(500, "Unreadable.") });
  await press("switch", "Share anonymous usage");
  expect(host.sentTo("PATCH /api/settings")).toEqual([]);
  host.answers["GET /api/settings"] = {};
  await press("button", "Retry");
  expect(alerts()).toEqual([]);
});

it("says nothing of macOS where the shell needs no permission, and opens none of its settings", async () => {
  const host = await showSettings({ ownNotifications: true });
  await press("switch", "Enable system notifications");
  expect(screen.queryByText(/macOS notification/)).toBeNull();
  expect(host.sentTo("POST /api/notifications/settings")).toEqual([]);
});

it("keeps notifications on when the system's settings can't be opened, and says where to go", async () => {
  const host = await showSettings();
  await press("switch", "Enable system notifications");
  screen.getByRole("switch", { name: "Enable system notifications", checked: true });
  expect(alerts()).toEqual([expect.stringContaining("Go to System Settings > Notifications")]);
  await press("switch", "Enable system notifications");
  expect(host.sentTo("POST /api/notifications/settings")).toHaveLength(1);
});

it("keeps a refused key in its field, and forgets a saved one", async () => {
  const stored = { cloudGenerationEnabled: true, geminiConfigured: true };
  const host = await showSettings(stored, {
    "PUT /api/settings/stability": () => refusal(400, "That key was refused."),
  });
  screen.getByText(/Secure storage is unavailable .* saving an API key/);
  const field = screen.getByLabelText<HTMLInputElement>("API key");
  fireEvent.change(field, { target: { value: " sk-secret " } });
  await press("button", "Save key");
  expect([alerts(), field.value]).toEqual([["That key was refused."], " sk-secret "]);
  expect(screen.queryByRole("combobox")).toBeNull();

  host.answers["PUT /api/settings/stability"] = () => {
    Object.assign(stored, { stabilityConfigured: true });
    return { ...NO_KEY, configured: true };
  };
  await press("button", "Save key");
  expect(host.sentTo("PUT /api/settings/stability").at(-1)).toEqual({ apiKey: "sk-secret" });
  expect([alerts(), field.value]).toEqual([[], ""]);
  screen.getByRole("combobox", { name: "Default cloud provider" });
});

it("shows the way out of a drive that stays away", async () => {
  const useDefaultLibraryFolder = vi.fn(async () => ({ status: "cancelled" }) as const);
  const libraryStorage = {
    ...DEFAULT_APP_SETTINGS.libraryStorage,
    activeLocation: "/Volumes/Gone",
    activeLocationAvailable: false,
    pendingDefaultMove: true,
    storedBytes: 512 * MIB,
    storedBytesExact: false,
    freeBytes: 1.5 * GIB,
  };
  await showSettings({ libraryStorage }, {}, { useDefaultLibraryFolder });
  const card = within(screen.getByRole("region", { name: "Library" }));
  card.getByText(/Tolmira cannot reach \/Volumes\/Gone\. Reconnect that drive/);
  card.getByText("~512 MB stored · 1.5 GB free");

  const leave = screen.getByRole("button", { name: "Use Default Folder" });
  fireEvent.click(leave);
  fireEvent.click(card.getByRole("button", { name: "Retry copy" }));
  await passTime();
  expect(useDefaultLibraryFolder).toHaveBeenCalledOnce();
});

it("follows the MCP connector, and keeps a failed change in view", async () => {
  const writeClipboardText = vi.fn(async () => {});
  const host = await showSettings(
    {},
    { "GET /api/settings/mcp": MCP, "POST /api/notifications": {} },
    { writeClipboardText },
  );
  screen.getByText("2 connected");
  expect(screen.queryByText("Allow MCP cloud generation")).toBeNull();
  await press("button", "Copy Claude Desktop configuration");
  expect(writeClipboardText).toHaveBeenCalledWith("for Claude");

  await press("switch", "Enable MCP");
  expect(host.sentTo("PATCH /api/settings/mcp")).toEqual([{ enabled: false, allowCloud: true }]);
  host.answers["GET /api/settings/mcp"] = { ...MCP, connections: 0 };
  await passTime(5000);
  screen.getByText("Ready to connect");
  expect(alerts()).toEqual([expect.stringContaining("Could not save MCP settings. Try again.")]);
});
