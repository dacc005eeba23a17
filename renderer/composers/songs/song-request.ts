import { SONG_RECIPE_FIELDS } from "../../../shared/kinds/song-recipes";
import type { SongOptionsView, SongRequest } from "../../../shared/kinds/song-views";
import { isLyriaModelId } from "../../../shared/lyria";
import { lyriaSettingsOf } from "../lyria-settings";
import { choiceIds } from "./song-choices";
import type { SongComposerDraft } from "./song-draft";
import { clampSongAdvancedNumber, SONG_ADVANCED_NUMBER_BOUNDS } from "./song-form";

export const INCOMPLETE_CHOICES = "Choose a value from each song option list.";

/** Null when the simple choices are not the catalogue's. */
export function buildSongRequest(
  options: SongOptionsView,
  draft: SongComposerDraft,
  forNewSong: boolean,
): SongRequest | null {
  const { mode, modelId, audioInput } = draft;
  const recipe = mode === "simple" ? choiceIds(options, draft) : advancedFields(draft, forNewSong);
  const title = forNewSong && draft.title.trim();
  return (
    recipe && {
      mode,
      modelId,
      prompt: draft.prompt.trim(),
      // With any title at all, the language model would not name the song.
      ...(title && { title }),
      ...recipe,
      ...(audioInput && {
        audioInputId: audioInput.audioInputId,
        audioInputStrength: audioInput.strength,
      }),
      ...(isLyriaModelId(modelId) && lyriaSettingsOf(draft)),
    }
  );
}

/** Lyria follows no sound, and can't sing lyrics that aren't there. */
export function suitsItsModel({
  modelId,
  audioInput,
  lyricsMode,
  lyricsText = "",
}: SongComposerDraft) {
  return (
    !isLyriaModelId(modelId) ||
    (!audioInput && (lyricsMode !== "custom" || lyricsText.trim() !== ""))
  );
}

function advancedFields({ advanced, fills }: SongComposerDraft, forNewSong: boolean) {
  const texts = SONG_RECIPE_FIELDS.filter((field) => !(field in SONG_ADVANCED_NUMBER_BOUNDS))
    .map((field) => [field, advanced[field]?.trim()] as const)
    .filter(([, text]) => text);
  const { title: _title, ...recipeFills } = fills;
  return {
    ...Object.fromEntries(texts),
    tempoBpm: clampSongAdvancedNumber("tempo", advanced.tempo),
    seed: clampSongAdvancedNumber("seed", advanced.seed),
    durationSeconds: clampSongAdvancedNumber("duration", advanced.duration),
    qwenFill: forNewSong ? fills : recipeFills,
  };
}
