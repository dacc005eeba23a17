import { Cable, Cloud, Copy, Plug } from "lucide-react";
import type { McpSettingsView } from "../../../shared/mcp-settings";
import { useAppSettings } from "../../page-kit/app-settings";
import { notify } from "../../page-kit/notify";
import { Button } from "../../ui/button";
import { Notice } from "../../ui/notice";
import { Tabs, TabsContent, TabsList, TabsTrigger } from "../../ui/tabs";
import {
  CLOUD_SWITCH_CLASSES,
  ROW_TINTS,
  SettingsList,
  SettingsRow,
  SettingsSwitchCard,
} from "../cards/settings-row";
import { StatusBadge } from "../cards/status-badge";
import { SettingsSection } from "./settings-section";
import { type McpSettings, useMcpSettings } from "./use-mcp-settings";

const MCP_CLIENT_CONFIGS = [
  { key: "claude", label: "Claude Desktop", hint: "Claude Desktop MCP configuration" },
  {
    key: "codex",
    label: "Codex / ChatGPT",
    hint: "Codex config.toml; compatible ChatGPT clients can use Generic stdio.",
  },
  {
    key: "generic",
    label: "Generic stdio",
    hint: "Command configuration for any local stdio client",
  },
] as const;

export function McpSection() {
  const mcp = useMcpSettings();
  return (
    <SettingsSection
      id="mcp"
      description="Connect Claude, Codex, and compatible desktop AI clients to generate Songs, Samples, Sound FX, and Tones."
    >
      <McpSettingsCard {...mcp} />
    </SettingsSection>
  );
}

function McpSettingsCard({ view, saving, error, toggle, retry }: McpSettings) {
  const { cloudGenerationEnabled } = useAppSettings().settings;
  const disabled = !view || saving;
  const retryButton = (
    <Button variant="outline" size="sm" disabled={saving} onClick={retry}>
      Retry
    </Button>
  );
  return (
    <SettingsList className={view || error ? undefined : "animate-late"}>
      <SettingsSwitchCard
        icon={Plug}
        title="Enable MCP"
        description="Let desktop AI clients create audio and use your Tolmira library. Tolmira opens when a client uses a tool."
        ariaLabel="Enable MCP"
        enabled={view?.enabled ?? false}
        disabled={disabled}
        onToggle={() => toggle("enabled")}
      />
      {cloudGenerationEnabled && (
        <SettingsSwitchCard
          icon={Cloud}
          iconClassName={ROW_TINTS.cloud}
          enabledClassName={CLOUD_SWITCH_CLASSES}
          title="Allow MCP cloud generation"
          description="Let connected AI clients make billed requests using your configured Stability or Google API key."
          ariaLabel="Allow MCP cloud generation"
          enabled={view?.allowCloud ?? false}
          disabled={disabled}
          onToggle={() => toggle("allowCloud")}
        />
      )}
      <SettingsRow
        icon={Cable}
        title="Connect a desktop AI"
        badge={
          <StatusBadge role="status" on={view?.status === "ready"}>
            {statusLabel(view)}
          </StatusBadge>
        }
        description="Add the configuration to your client, then restart its connection. Your AI supplies the creative choices; play and export the results in Tolmira. Local MCP support is required. Browser and mobile clients aren't supported."
      >
        {error && <Notice action={retryButton}>{error}</Notice>}
        {view && <ClientConfigurations configurations={view.configurations} />}
      </SettingsRow>
    </SettingsList>
  );
}

function statusLabel(view: McpSettingsView | null) {
  if (!view) return "Checking…";
  if (view.status === "disabled") return "Disabled";
  if (view.status === "stopping") return "Stopping…";
  return view.connections > 0 ? `${view.connections} connected` : "Ready to connect";
}

function ClientConfigurations({ configurations }: Pick<McpSettingsView, "configurations">) {
  return (
    <Tabs defaultValue="claude">
      <TabsList aria-label="Client">
        {MCP_CLIENT_CONFIGS.map(({ key, label }) => (
          <TabsTrigger key={key} value={key}>
            {label}
          </TabsTrigger>
        ))}
      </TabsList>
      {MCP_CLIENT_CONFIGS.map(({ key, label, hint }) => (
        <TabsContent key={key} value={key} tabIndex={-1}>
          <div className="mb-2 flex items-center justify-between gap-4">
            <p className="help-text">{hint}</p>
            <Button
              variant="outline"
              size="sm"
              aria-label={`Copy ${label} configuration`}
              onClick={() => copy(configurations[key])}
            >
              <Copy />
              Copy
            </Button>
          </div>
          <pre
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus
            tabIndex={0}
            className="h-48 overflow-auto rounded-lg bg-wash p-3 font-mono text-xs/5"
          >
            {configurations[key]}
          </pre>
        </TabsContent>
      ))}
    </Tabs>
  );
}

async function copy(text: string) {
  try {
    const write = window.electronAPI?.writeClipboardText;
    if (!write) throw new Error("Clipboard unavailable");
    await write(text);
    notify.success("MCP configuration copied");
  } catch {
    notify.error("Could not copy the configuration.");
  }
}
