import { getTableColumns } from "drizzle-orm";
import { getPglite } from "../../../main/db/database";
import { songVariations } from "../../../main/db/schema";

/** Adds songs of five finished takes each to the open database. */
export async function addSongs(count: number) {
  const sources = Object.values(getTableColumns(songVariations))
    .map(({ name }) => name)
    .filter((name) => name.endsWith("_source"));
  await getPglite().exec(`
  insert into song_projects (id, title, title_source)
  select gen_random_uuid(), 'Tin Roof ' || n, 'qwen' from generate_series(1, ${count}) n;

  insert into song_variations (
    id, song_project_id, ordinal, is_official, user_prompt, generation_mode, catalog_version,
    musical_key, duration_seconds, seed, fallback_prompt, compiled_prompt, ${sources.join()},
    source_sample_rate_hz, source_channel_count, source_frame_count, trim_start_frame, trim_end_frame)
  select gen_random_uuid(), id, n, n = 2, repeat('rain ', 25), 'advanced', 'bench',
    'C major', 120, n, repeat('rain ', 90), repeat('rain ', 120), ${sources.map(() => "'manual'").join()},
    44100, 2, 5292000, 0, 5292000
  from song_projects, generate_series(1, 5) n;

  insert into inference_jobs (
    id, song_variation_id, kind, model_id, prompt, status, seconds, steps, seed, cfg, sigma_max,
    weights_path, output_path)
  select gen_random_uuid(), id, 'stable-audio', model_id, compiled_prompt, 'completed', 120, 8, seed, 1, 1,
    '/weights', '/library/' || id || '.wav'
  from song_variations`);
}
