import { getPglite, initDatabase } from "../../../main/db/database";
import { Engine } from "../../../main/db/engine";

/** Opens a filled database in memory. */
export async function openSoundFxLibrary(projectCount: number) {
  await initDatabase({ openEngine: async () => new Engine() });
  await fillSoundFxLibrary(projectCount);
}

/**
 * Adds projects that have five takes, ten jobs and three tags each. No ANALYZE: nothing runs one
 * in a user's library either.
 */
export async function fillSoundFxLibrary(projectCount: number) {
  await getPglite().exec(`
  insert into sound_fx_projects (id, title, initial_user_prompt, updated_at)
  select gen_random_uuid(), 'Door slam ' || n, 'a heavy door slams in a stairwell', now() - n * interval '1 minute'
  from generate_series(1, ${projectCount}) n;

  insert into sound_fx_variations (
    id, sound_fx_project_id, ordinal, is_official, user_prompt, generation_mode, model_id,
    duration_seconds, seed, fallback_prompt, compiled_prompt, playback_intent,
    source_sample_rate_hz, source_channel_count, source_frame_count, trim_start_frame, trim_end_frame)
  select gen_random_uuid(), id, n, n = 2, initial_user_prompt, 'simple', 'stable-audio-3-medium',
    4, n, repeat('door ', 20), repeat('heavy door ', 30), 'one-shot', 44100, 2, 176400, 0, 176400
  from sound_fx_projects, generate_series(1, 5) n;

  insert into inference_jobs (
    id, sound_fx_variation_id, kind, model_id, prompt, status, operation, system_prompt,
    current_tags, model_size, model_path, max_tokens, temperature, result)
  select gen_random_uuid(), id, 'qwen', 'qwen3-1.7b', user_prompt, 'completed', 'sound-fx-preparation',
    repeat('a rule. ', 130), '{}', '1.7B', '/qwen', 1536, 0.3, jsonb_build_object('text', compiled_prompt)
  from sound_fx_variations;

  insert into inference_jobs (
    id, sound_fx_variation_id, kind, model_id, prompt, status, seconds, steps, seed, cfg, sigma_max,
    weights_path, output_path)
  select gen_random_uuid(), id, 'stable-audio', model_id, compiled_prompt, 'completed', 4, 8, seed, 1, 1,
    '/weights', '/library/' || id || '.wav'
  from sound_fx_variations;

  insert into sound_fx_tags (name, normalized_name) select 'Tag ' || n, 'tag ' || n from generate_series(1, 50) n;

  insert into sound_fx_tag_assignments (sound_fx_project_id, tag_id)
  select project.id, tag.id from sound_fx_projects project,
    lateral (select id from sound_fx_tags order by md5(project.id::text || id::text) limit 3) tag`);
}
