/*
 * Turns the machine and account parts of the catalog response into a row of tiles. An array of
 * labels, icons, values and hints is built on each render and then mapped to one tile per entry.
 * Nothing is stored here, so a tile changes when the parent renders with new data.
 */
import { Cpu, HardDrive, KeyRound, MemoryStick } from "lucide-react";
import type { ModelCatalogResponse } from "../../shared/models";
import { formatBytes } from "../ui/format-bytes";

export function EnvironmentStats({ system, huggingFace }: ModelCatalogResponse) {
  // Array order is tile order, and each label doubles as the React key, so labels must differ.
  // Without a `chipFamily` the first tile falls back to platform and architecture, such as
  // "linux/x64".
  const stats = [
    {
      label: "Machine",
      icon: Cpu,
      value: system.chipFamily ?? `${system.platform}/${system.arch}`,
      hint: system.isAppleSilicon ? "Apple Silicon" : "Non-Apple Silicon",
    },
    {
      label: "System memory",
      icon: MemoryStick,
      value: formatBytes(system.totalMemoryBytes),
      hint: "Total RAM",
    },
    {
      label: "Free disk",
      icon: HardDrive,
      value: formatBytes(system.freeDiskBytes),
      hint: system.modelRoot,
    },
    {
      label: "Hugging Face",
      icon: KeyRound,
      value: huggingFace.configured ? (huggingFace.identity?.name ?? "Connected") : "Not connected",
      hint: huggingFace.encryptionAvailable
        ? "Protected by the system keychain"
        : "Secure storage unavailable",
    },
  ];
  return (
    <dl className="grid @3xl:grid-cols-4 grid-cols-2 gap-3">
      {stats.map(({ label, icon: Icon, value, hint }) => (
        <div key={label} className="surface min-w-0 p-4">
          <dt className="flex items-center gap-2 text-[0.8125rem] text-muted-foreground">
            <Icon className="size-4" />
            {label}
          </dt>
          <dd title={value} className="mt-2.5 truncate font-semibold text-lg tabular-nums">
            {value}
          </dd>
          <dd className="wrap-anywhere text-pretty text-muted-foreground text-xs">{hint}</dd>
        </div>
      ))}
    </dl>
  );
}
