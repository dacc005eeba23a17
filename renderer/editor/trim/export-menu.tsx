/*
 * Renders the export button and its menu, and reports each choice through callbacks without
 * exporting anything itself. The default format gets its two ranges at the top level; the other
 * formats each get a submenu with the same two.
 */
import { Clapperboard } from "lucide-react";
import {
  GENERATED_AUDIO_EXPORT_FORMATS,
  type GeneratedAudioExportFormat,
  type GeneratedAudioExportRange,
} from "../../../shared/exports";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from "../../ui/dropdown-menu";
import { ExportButton } from "../editor-toolbar";

export interface ExportMenuProps {
  defaultExportFormat?: GeneratedAudioExportFormat;
  /** An export or a hand-off is under way. */
  exportDisabled?: boolean;
  /**
   * Without it the trigger is disabled, and the menu can't be opened at all.
   */
  onExport?(format: GeneratedAudioExportFormat, range: GeneratedAudioExportRange): void;
  onCreateAudiogram?(): void;
}

export function ExportMenu({
  defaultExportFormat = "wav",
  exportDisabled = false,
  onExport,
  onCreateAudiogram,
  ready,
}: ExportMenuProps & { ready: boolean }) {
  // The lookup can find nothing. The empty object then lets the label fall back to WAV, where
  // destructuring undefined would throw.
  const { label = "WAV" } =
    GENERATED_AUDIO_EXPORT_FORMATS.find(({ id }) => id === defaultExportFormat) ?? {};

  // The suffix names the format where no submenu does: " WAV" gives "Trimmed WAV…" at the top
  // level, while inside a submenu the item reads just "Trimmed…".
  const ranges = (format: GeneratedAudioExportFormat, suffix = "") => (
    <>
      <DropdownMenuItem onSelect={() => onExport?.(format, "trimmed")}>
        Trimmed{suffix}…
      </DropdownMenuItem>
      <DropdownMenuItem onSelect={() => onExport?.(format, "untrimmed")}>
        Untrimmed{suffix}…
      </DropdownMenuItem>
    </>
  );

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
        {ranges(defaultExportFormat, ` ${label}`)}
        {GENERATED_AUDIO_EXPORT_FORMATS.filter(({ id }) => id !== defaultExportFormat).map(
          ({ id, label }) => (
            <DropdownMenuSub key={id}>
              <DropdownMenuSubTrigger>{label}</DropdownMenuSubTrigger>
              <DropdownMenuSubContent>{ranges(id)}</DropdownMenuSubContent>
            </DropdownMenuSub>
          ),
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
