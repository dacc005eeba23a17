import { ChevronRight } from "lucide-react";
import { useId } from "react";
import type { PlaylistAudio } from "../../../shared/playlists";
import { KIND_PRODUCT_AREAS } from "../../theme/area-classes";
import { ProductAreaGradientIcon } from "../../theme/area-icons";
import { Badge } from "../../ui/badge";
import { cn } from "../../ui/class-names";
import { IconTile } from "../../ui/icon-tile";
import { KIND_PLURAL_LABELS } from "../collected-kinds";
import { counted } from "../counted";
import { formatTracksDuration, type ItemGroup } from "./playlist-tracks";

interface ItemGroupRowProps {
  group: ItemGroup;
  /** The ids of the jobs that are in the playlist already, and of those that are ticked. */
  existing: ReadonlySet<string>;
  selected: string[];
  disabled: boolean;
  unfolded: boolean;
  onTick(jobId: string): void;
  onFold(): void;
}

const LABEL_CLASSES = "flex min-w-0 flex-1 items-center gap-3 rounded-md py-2 pr-3 text-left";

/** One item among the results: its official take at a click, and all its takes when unfolded. */
export function ItemGroupRow(props: ItemGroupRowProps) {
  const { group, existing, selected, disabled, unfolded, onTick, onFold } = props;
  const { title, projectKind, variations } = group;
  const official = variations.find((audio) => audio.isOfficial);
  const selectedCount = variations.filter((one) => selected.includes(one.generationJobId)).length;
  const officialBoxId = useId();

  const checkbox = (audio: PlaylistAudio | undefined) => {
    const jobId = audio?.generationJobId ?? "";
    return {
      type: "checkbox",
      disabled: disabled || !audio || existing.has(jobId),
      checked: existing.has(jobId) || selected.includes(jobId),
      onChange: () => onTick(jobId),
      className: "size-4 shrink-0 accent-(color:--playlist-range-accent)",
    };
  };

  const label = (
    <>
      <IconTile>
        <ProductAreaGradientIcon area={KIND_PRODUCT_AREAS[projectKind]} />
      </IconTile>
      <span className="mr-auto min-w-0">
        <span className="block truncate font-medium">{title}</span>{" "}
        <span className="block text-muted-foreground text-xs">
          {KIND_PLURAL_LABELS[projectKind]} · {counted(variations.length, "variation")}
        </span>
      </span>
      {selectedCount > 0 && (
        <Badge className="bg-(color:--playlist-accent-background) text-(color:--playlist-accent)">
          {selectedCount} selected
        </Badge>
      )}
    </>
  );

  return (
    <li>
      <div className="flex items-center gap-3.5 pl-3.5 hover:bg-wash">
        <input
          {...checkbox(official)}
          id={officialBoxId}
          aria-label={`Select official variation of ${title}`}
          title={official ? "Select official variation" : "No completed official variation"}
        />
        {variations.length > 1 ? (
          <button
            type="button"
            aria-expanded={unfolded}
            onClick={onFold}
            className={cn(LABEL_CLASSES, "-outline-offset-2")}
          >
            {label}
            <ChevronRight
              className={cn(
                "size-4 shrink-0 text-muted-foreground transition-transform",
                unfolded && "rotate-90",
              )}
            />
          </button>
        ) : (
          <label htmlFor={officialBoxId} className={LABEL_CLASSES}>
            {label}
          </label>
        )}
      </div>
      {unfolded &&
        variations.map((audio) => (
          <label
            key={audio.generationJobId}
            className="flex h-9 items-center gap-5.5 pr-3.5 pl-13.5 text-[0.8125rem] last:mb-1.5 hover:bg-wash"
          >
            <input {...checkbox(audio)} aria-label={`${title}, variation ${audio.ordinal}`} />
            <span className="mr-auto">
              Variation {audio.ordinal}
              {audio.isOfficial && " · Official"}
              {existing.has(audio.generationJobId) && (
                <span className="text-muted-foreground"> · Added</span>
              )}
            </span>
            <span className="text-muted-foreground tabular-nums">
              {formatTracksDuration([audio])}
            </span>
          </label>
        ))}
    </li>
  );
}
