import type { ReactNode } from "react";

/** In the order of the page. */
export const SETTINGS_SECTIONS = {
  general: "General",
  "api-keys": "API Keys",
  storage: "Storage",
  appearance: "Appearance",
  mcp: "MCP",
  experimental: "Experimental",
};

interface SettingsSectionProps {
  id: keyof typeof SETTINGS_SECTIONS;
  description: string;
  children: ReactNode;
}

export function SettingsSection({ id, description, children }: SettingsSectionProps) {
  return (
    <section
      id={id}
      aria-labelledby={`${id}-heading`}
      tabIndex={-1}
      className="flex flex-col gap-4 outline-none"
    >
      <header>
        <h2 id={`${id}-heading`} className="section-title">
          {SETTINGS_SECTIONS[id]}
        </h2>
        <p className="help-text">{description}</p>
      </header>
      {children}
    </section>
  );
}
