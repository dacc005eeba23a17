import { Clapperboard } from "lucide-react";
import type { GeneratedAudioExportFormat } from "../../../shared/exports";
import {
  type ExportChoice,
  ExportFormatMenus,
  exportFormatsFrom,
} from "../../page-kit/export-formats";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "../../ui/dropdown-menu";
import { ExportButton } from "../editor-toolbar";

export interface ExportMenuProps {
  defaultExportFormat?: GeneratedAudioExportFormat;
  /** An export or a hand-off is under way. */
  exportDisabled?: boolean;
  onExport?(...choice: ExportChoice): void;
  onCreateAudiogram?(): void;
}

export function ExportMenu({
  defaultExportFormat = "wav",
  exportDisabled = false,
  onExport,
  onCreateAudiogram,
  ready,
}: ExportMenuProps & { ready: boolean }) {
  const [{ id, label }, ...others] = exportFormatsFrom(defaultExportFormat);
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild disabled={!ready || exportDisabled || !onExport}>
        <ExportButton
          label={`Export ${label}`}
          tooltip={exportDisabled ? `Exporting ${label}…` : undefined}
        />
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="w-52">
        <DropdownMenuItem disabled={!onCreateAudiogram} onSelect={onCreateAudiogram}>
          Create audiogram…
          <Clapperboard className="ml-auto text-muted-foreground" />
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <DropdownMenuItem onSelect={() => onExport?.(id, "trimmed")}>
          Trimmed {label}…
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={() => onExport?.(id, "untrimmed")}>
          Untrimmed {label}…
        </DropdownMenuItem>
        <ExportFormatMenus formats={others} onExport={onExport} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
