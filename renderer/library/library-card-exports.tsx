/*
 * Draws the export part of a library card's menu: a share submenu for audiograms, a direct export,
 * and a submenu of formats and their ranges. The handlers come from the list that owns the card;
 * the entries only report which item, format and range were chosen. The item's default format
 * decides which export is offered directly and which format leads the submenu.
 */
import { Download, FileAudio, Share, VideoIcon } from "lucide-react";
import {
  GENERATED_AUDIO_EXPORT_FORMATS,
  GENERATED_AUDIO_EXPORT_RANGES,
  type GeneratedAudioExportFormat,
  type GeneratedAudioExportRange,
} from "../../shared/exports";
import {
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from "../ui/dropdown-menu";
import type { LibraryCardItem } from "./library-card-items";

export interface LibraryCardExportActions {
  /**
   * While true, both submenus and the direct export are disabled, and the latter reads
   * "Exporting…".
   */
  exporting?: boolean;
  /**
   * Receives the format's id, not its label. The direct export passes "trimmed" as its range.
   */
  onExport?(
    item: LibraryCardItem,
    format: GeneratedAudioExportFormat,
    range: GeneratedAudioExportRange,
  ): void;
  onCreateAudiogram?(item: LibraryCardItem): void;
}

/**
 * Indexed by the entries of GENERATED_AUDIO_EXPORT_RANGES, so a new range needs a label here.
 */
const RANGE_LABELS = { trimmed: "Trimmed…", untrimmed: "Untrimmed…" };

/** The ways out of the library, in a card's menu. */
export function LibraryCardExportItems({
  item,
  exporting,
  onExport,
  onCreateAudiogram,
}: LibraryCardExportActions & { item: LibraryCardItem }) {
  // An item that isn't playable can't be shared or exported either. An absent flag counts as not
  // exporting.
  const disabled = !item.playable || exporting;
  const isDefault = ({ id }: { id: string }) => id === item.defaultExportFormat;
  // Falls back to the first format when the item's default isn't in the list.
  const usual = GENERATED_AUDIO_EXPORT_FORMATS.find(isDefault) ?? GENERATED_AUDIO_EXPORT_FORMATS[0];
  // Moves the usual format to the front and keeps the order of the others: with A, B, C and B as
  // the usual one it gives B, A, C. Comparing by identity works because the usual format is taken
  // from the same array.
  const formats = [usual, ...GENERATED_AUDIO_EXPORT_FORMATS.filter((format) => format !== usual)];

  return (
    <>
      <DropdownMenuSub>
        <DropdownMenuSubTrigger disabled={disabled}>
          <Share />
          Share
        </DropdownMenuSubTrigger>
        <DropdownMenuSubContent>
          <DropdownMenuItem onSelect={() => onCreateAudiogram?.(item)}>
            <VideoIcon />
            Audiogram…
          </DropdownMenuItem>
        </DropdownMenuSubContent>
      </DropdownMenuSub>
      <DropdownMenuSeparator />
      <DropdownMenuItem disabled={disabled} onSelect={() => onExport?.(item, usual.id, "trimmed")}>
        <Download />
        {exporting ? "Exporting…" : `Export ${usual.label}…`}
      </DropdownMenuItem>
      <DropdownMenuSub>
        <DropdownMenuSubTrigger disabled={disabled}>
          <FileAudio />
          Export options
        </DropdownMenuSubTrigger>
        <DropdownMenuSubContent>
          {formats.map(({ id, label }) => (
            <DropdownMenuSub key={id}>
              <DropdownMenuSubTrigger>{label}</DropdownMenuSubTrigger>
              <DropdownMenuSubContent>
                {GENERATED_AUDIO_EXPORT_RANGES.map((range) => (
                  <DropdownMenuItem
                    key={range}
                    aria-label={`Export ${range} ${label}`}
                    onSelect={() => onExport?.(item, id, range)}
                  >
                    {RANGE_LABELS[range]}
                  </DropdownMenuItem>
                ))}
              </DropdownMenuSubContent>
            </DropdownMenuSub>
          ))}
        </DropdownMenuSubContent>
      </DropdownMenuSub>
    </>
  );
}
