import { useContext } from "react";
import {
  LYRIA_SONG_MODEL_ID,
  type LyriaGenerationSettings,
  MAX_LYRICS_LENGTH,
} from "../../../shared/lyria";
import { cn } from "../../ui/class-names";
import { COMPOSER_CONTROL_CLASSES } from "./field-looks";
import { FieldContext, FieldRow, SelectRow } from "./field-rows";

interface LyriaFieldsProps {
  modelId: string;
  settings: LyriaGenerationSettings;
  onChange(change: Partial<LyriaGenerationSettings>): void;
}

/** No choice here leads to a cappella without lyrics, which the host would refuse. */
export function LyriaFields({ modelId, settings, onChange }: LyriaFieldsProps) {
  const { variant, disabled } = useContext(FieldContext);
  const { targetDurationSeconds, vocalArrangement, lyricsMode, lyricsText } = settings;
  const sungLyrics = lyricsMode === "custom" ? "custom" : "generated";
  return (
    <>
      {modelId === LYRIA_SONG_MODEL_ID && (
        <SelectRow
          label="Target duration"
          value={String(targetDurationSeconds ?? FROM_PROMPT.id)}
          options={targetDurationOptions(targetDurationSeconds)}
          onChange={(id) =>
            onChange({ targetDurationSeconds: id === FROM_PROMPT.id ? null : Number(id) })
          }
        />
      )}
      <SelectRow
        label="Vocals"
        value={lyricsMode === "instrumental" ? lyricsMode : vocalArrangement}
        options={VOCAL_OPTIONS}
        onChange={(id) =>
          onChange(
            id === "instrumental"
              ? { vocalArrangement: "accompanied", lyricsMode: id }
              : { vocalArrangement: id, lyricsMode: sungLyrics },
          )
        }
      />
      {lyricsMode !== "instrumental" && (
        <SelectRow
          label="Lyrics mode"
          value={lyricsMode}
          options={LYRICS_MODE_OPTIONS}
          onChange={(id) => onChange({ lyricsMode: id })}
        />
      )}
      {lyricsMode === "custom" && (
        <FieldRow label="Lyrics">
          <textarea
            aria-label="Lyrics"
            rows={6}
            maxLength={MAX_LYRICS_LENGTH}
            placeholder={"[Verse 1]\nYour lyrics…\n\n[Chorus]\nYour chorus…"}
            value={lyricsText}
            disabled={disabled}
            onChange={({ target }) => onChange({ lyricsText: target.value })}
            className={cn(COMPOSER_CONTROL_CLASSES[variant], "h-auto resize-y py-2 font-normal")}
          />
        </FieldRow>
      )}
    </>
  );
}

const FROM_PROMPT = { id: "from-prompt", label: "From prompt" };
const TARGET_DURATIONS = [30, 60, 90, 120, 180, 240, 300, 360];

const VOCAL_OPTIONS = [
  { id: "instrumental", label: "Instrumental" },
  { id: "accompanied", label: "Music with vocals" },
  { id: "a-cappella", label: "A cappella" },
] as const;

const LYRICS_MODE_OPTIONS = [
  { id: "generated", label: "Generated lyrics" },
  { id: "custom", label: "Custom lyrics" },
] as const;

/** A stored length that is not among the usual ones becomes a choice too. */
function targetDurationOptions(current: number | null) {
  const durations = new Set(current === null ? TARGET_DURATIONS : [...TARGET_DURATIONS, current]);
  const sorted = [...durations].sort((first, second) => first - second);
  return [FROM_PROMPT, ...sorted.map((seconds) => ({ id: `${seconds}`, label: `${seconds}s` }))];
}
