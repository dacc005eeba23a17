import { Download, FileAudio, Share, VideoIcon } from "lucide-react";
import {
  type ExportChoice,
  ExportFormatMenus,
  exportFormatsFrom,
} from "../page-kit/export-formats";
import {
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from "../ui/dropdown-menu";
import type { LibraryCardItem } from "./library-card-items";

export interface LibraryCardExportActions {
  exporting?: boolean;
  onExport?(item: LibraryCardItem, ...choice: ExportChoice): void;
  onCreateAudiogram?(item: LibraryCardItem): void;
}

/** The ways out of the library, in a card's menu. */
export function LibraryCardExportItems({
  item,
  exporting,
  onExport,
  onCreateAudiogram,
}: LibraryCardExportActions & { item: LibraryCardItem }) {
  const disabled = !item.playable || exporting;
  const formats = exportFormatsFrom(item.defaultExportFormat);
  const [usual] = formats;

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
          <ExportFormatMenus
            formats={formats}
            onExport={(...choice) => onExport?.(item, ...choice)}
          />
        </DropdownMenuSubContent>
      </DropdownMenuSub>
    </>
  );
}
