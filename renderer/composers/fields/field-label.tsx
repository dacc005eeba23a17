import {
  AudioLines,
  Blend,
  Bookmark,
  Box,
  Brush,
  CassetteTape,
  Dices,
  Disc3,
  FileAudio,
  Gauge,
  GitBranch,
  Guitar,
  Languages,
  LogIn,
  LogOut,
  type LucideIcon,
  MessageSquareText,
  MicVocal,
  Music2,
  Repeat,
  ScrollText,
  Settings2,
  Shapes,
  Smile,
  Timer,
  Type,
  Users,
  WandSparkles,
} from "lucide-react";
import { memo } from "react";
import type { GeneratedAudioProjectKind } from "../../../shared/generated-audio";
import { KIND_PRODUCT_AREAS } from "../../theme/area-classes";
import { ProductAreaGradientIcon } from "../../theme/area-icons";
import { Tooltip, TooltipContent, TooltipTrigger } from "../../ui/tooltip";
import { fieldHelpText } from "./field-help";

const FIELD_ICONS = {
  Preset: Bookmark,
  Mode: Settings2,
  Model: Box,
  Prompt: MessageSquareText,
  "Target duration": Timer,
  Vocals: MicVocal,
  "Lyrics mode": Languages,
  Lyrics: ScrollText,
  Type: Shapes,
  Playback: Repeat,
  Opening: LogIn,
  Ending: LogOut,
  Key: Music2,
  Duration: Timer,
  Tempo: Gauge,
  Format: Users,
  Genre: Disc3,
  Subgenre: GitBranch,
  Style: Brush,
  Mood: Smile,
  Instruments: Guitar,
  Production: AudioLines,
  Medium: CassetteTape,
  Effects: WandSparkles,
  Seed: Dices,
  "Audio input": FileAudio,
  Strength: Blend,
  Title: Type,
  Direction: MessageSquareText,
  Length: Timer,
  "Tempo (BPM)": Gauge,
} satisfies Record<string, LucideIcon>;

export type FieldLabel = keyof typeof FIELD_ICONS;

/** The icon that names a row of the editor presentation, and explains it when asked. */
export const ComposerFieldLabel = memo(function ComposerFieldLabel({
  label,
  projectKind,
}: {
  label: FieldLabel;
  projectKind: GeneratedAudioProjectKind;
}) {
  return (
    <Tooltip disableHoverableContent>
      <TooltipTrigger asChild>
        <span
          role="img"
          aria-label={label}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard's way to the help text
          tabIndex={0}
          className="mt-0.5 grid size-8 cursor-help place-items-center rounded-pill bg-(color:--owner-accent)/10 transition-colors hover:bg-(color:--owner-accent)/18 focus-visible:outline-offset-0"
        >
          <ProductAreaGradientIcon
            area={KIND_PRODUCT_AREAS[projectKind]}
            icon={FIELD_ICONS[label]}
            className="size-4"
          />
        </span>
      </TooltipTrigger>
      <TooltipContent side="left" sideOffset={4} className="max-w-68 px-3 py-2.5">
        <p className="font-bold">{label}</p>
        <p className="mt-0.5 font-normal leading-4.5 opacity-85">
          {fieldHelpText(projectKind, label)}
        </p>
      </TooltipContent>
    </Tooltip>
  );
});
