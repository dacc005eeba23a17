import {
  GENERATED_AUDIO_EXPORT_FORMATS,
  GENERATED_AUDIO_EXPORT_RANGES,
  type GeneratedAudioExportFormat,
  type GeneratedAudioExportRange,
} from "../../shared/exports";
import {
  DropdownMenuItem,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from "../ui/dropdown-menu";

export type ExportChoice = [GeneratedAudioExportFormat, GeneratedAudioExportRange];

const RANGE_LABELS = { trimmed: "Trimmed…", untrimmed: "Untrimmed…" };

/** All formats, with the usual one first. */
export function exportFormatsFrom(usual: GeneratedAudioExportFormat) {
  const [wav] = GENERATED_AUDIO_EXPORT_FORMATS;
  const first = GENERATED_AUDIO_EXPORT_FORMATS.find(({ id }) => id === usual) ?? wav;
  return [first, ...GENERATED_AUDIO_EXPORT_FORMATS.filter((format) => format !== first)] as const;
}

/** In a menu, a submenu for each format. */
export function ExportFormatMenus({
  formats,
  onExport,
}: {
  formats: readonly (typeof GENERATED_AUDIO_EXPORT_FORMATS)[number][];
  onExport?(...choice: ExportChoice): void;
}) {
  return formats.map(({ id, label }) => (
    <DropdownMenuSub key={id}>
      <DropdownMenuSubTrigger>{label}</DropdownMenuSubTrigger>
      <DropdownMenuSubContent>
        {GENERATED_AUDIO_EXPORT_RANGES.map((range) => (
          <DropdownMenuItem
            key={range}
            aria-label={`Export ${range} ${label}`}
            onSelect={() => onExport?.(id, range)}
          >
            {RANGE_LABELS[range]}
          </DropdownMenuItem>
        ))}
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  ));
}
