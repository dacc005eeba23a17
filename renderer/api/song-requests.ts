import type { SongOptionsView, SongRequest } from "../../shared/kinds/song-views";
import { isLyriaModelId, LYRIA_SONG_MODEL_ID } from "../../shared/lyria";
import { apiDelete, apiGet } from "./api-client";
import { generatedAudioApiPath } from "./generated-audio-owner";

export function apiGetSongOptions() {
  return apiGet<SongOptionsView>(generatedAudioApiPath("song", "options"));
}

export async function apiDeleteSongAudioInput(audioInputId: string) {
  await apiDelete(generatedAudioApiPath("song", "audio-inputs", audioInputId));
}

/** The host refuses a Lyria request that carries a length, a seed or fields to be filled in. */
export function normalizeLyriaSongRequest(request: SongRequest): SongRequest {
  if (!isLyriaModelId(request.modelId)) return request;
  const { length, durationSeconds, seed, qwenFill, ...accepted } = request;
  const takesDuration = request.modelId === LYRIA_SONG_MODEL_ID;
  return {
    ...accepted,
    targetDurationSeconds: takesDuration ? (request.targetDurationSeconds ?? null) : null,
    lyricsMode: request.lyricsMode ?? "instrumental",
    lyricsText: request.lyricsText ?? "",
  };
}

/** The tempo choices, each labelled with what it means for the genres that are still possible. */
export function songTempoOptions(
  options: Pick<SongOptionsView, "genres" | "styles" | "tempos">,
  genreLabel?: string,
  styleLabel?: string,
) {
  const genres = possibleGenres(options, genreLabel, styleLabel);
  return options.tempos.flatMap(({ id, label }) => {
    if (id === "surprise") return [];
    const tempos = genres.map(({ tempoBpm }) => tempoBpm[id]);
    const [low, high] = [Math.min(...tempos), Math.max(...tempos)];
    const range = low === high ? low : `${low}–${high}`;
    return { id, label: tempos.length > 0 ? `${label} · ${range} BPM` : label, value: label };
  });
}

function possibleGenres(
  { genres, styles }: Pick<SongOptionsView, "genres" | "styles">,
  genreLabel?: string,
  styleLabel?: string,
) {
  const chosen = genres.find(({ label }) => label === genreLabel);
  if (chosen) return [chosen];
  const style = styles.find(({ label }) => label === styleLabel);
  const withStyle = genres.filter(({ subgenres }) =>
    subgenres.some(({ styleIds }) => style && styleIds.includes(style.id)),
  );
  return withStyle.length > 0 ? withStyle : genres;
}
