/*
 * Pins the text of the migrations by checksum, then tests upgrades of databases that already hold
 * data. An upgrade test stops at an earlier migration, inserts rows that fit the schema of that
 * time, migrates on and reads the outcome. The rows must go in before the last migrate call, or
 * the migration under test would have nothing to convert.
 */
import { expect, it, onTestFinished } from "vitest";
import * as rows from "../testing/rows";
import { columnOf, insertWithId } from "../testing/rows";
import { openTestEngine } from "../testing/test-database";
import { MIGRATIONS, migrationChecksum, runMigrations } from "./index";

// If this fails for an existing line, every installation would refuse to start: undo the edit.
it("never changes a migration's text", () => {
  // The lines pin the order as well as the text. An edit to a shared SQL fragment shows up here
  // too, in each migration that includes it.
  const lines = MIGRATIONS.map(({ id, sql }) => `${migrationChecksum(sql).slice(0, 16)} ${id}`);
  expect(lines).toMatchInlineSnapshot(`
    [
      "7f2caab30bb7d925 001_initial",
      "e325b8e86db15b09 002_song_audio_inputs",
      "fd5a4268c282210a 003_sample_project_title_source",
      "57305cf5c50ebdf9 004_sample_playback_intent",
      "8fc55fd91841cda3 005_sound_fx_projects",
      "77c6f0f3facbbed6 006_sound_fx_tag_assignment_index",
      "b66ed202763cd7e8 007_sound_fx_style_choices",
      "ea3b9852fa53fb53 008_song_preset_simple_subgenre",
      "b207d7b6a7354eee 009_tolmira_projects",
      "f642175f601079da 010_tolmira_project_cover_revision",
      "05014315157022f2 011_stability_cloud_generation",
      "6828c5e21d9a623c 012_tones",
      "aa55144b181e4c5f 013_alarm_tones",
      "1c485c3bb6bc845f 014_song_title_generation",
      "5c15d092955eefed 015_app_theme",
      "00d3c37a9b15512b 016_onboarding",
      "5b900e9ef0dc01a9 017_mcp_generation",
      "144602199c545efa 018_native_notifications",
      "0f28099402ee7754 019_notification_opt_in",
      "8223812404948cfe 020_playlists",
      "0e8caceb7761ea58 021_theme_registry",
      "bcb92dccc28aa9c3 022_lyria_generation",
      "7fcdb260025a5d47 023_lyria_vocal_arrangement",
      "186de5f660f8d467 024_lyria_simple_sample_shape",
      "6096dcae7031c6ab 025_lyria_target_duration",
      "553141b5d322b6ab 026_usage_analytics",
    ]
  `);
});

/**
 * Given to openTestEngine so that a test database starts from the first migration and not from the
 * full history.
 */
const FIRST_MIGRATION = MIGRATIONS.slice(0, 1);

/** A database as the migration with that number left it. */
async function databaseAfter(number: number) {
  const engine = await openTestEngine(FIRST_MIGRATION);
  onTestFinished(() => engine.close());
  // Without an argument, slice(0, undefined) takes the whole list, so migrate() runs to the newest
  // migration while migrate(4) stops after 004. Migrations already applied are passed again and
  // skipped.
  const migrate = (last?: number) =>
    runMigrations(engine, { migrations: MIGRATIONS.slice(0, last) });
  await migrate(number);
  return {
    engine,
    migrate,
    insert: (table: string, row: rows.Row) => insertWithId(engine, table, row),
    column: (query: string) => columnOf(engine, query),
  };
}

it("carries the first jobs and songs through to today", async () => {
  const { insert, migrate, column } = await databaseAfter(1);
  const song_project_id = await insert("song_projects", rows.SONG_PROJECT);
  await insert("song_presets", rows.SONG_PRESET);
  // The three variations differ in their jobs: the first gets audio jobs, the second only a Qwen
  // job and the third none.
  const variation = (ordinal: number) =>
    insert("song_variations", { ...rows.SONG_VARIATION, song_project_id, ordinal });
  const [generated, onlyPrepared] = [await variation(1), await variation(2)];
  await variation(3);
  // Two jobs share the latest day, so the id decides: digit 2 beats digit 1 and "newest" wins. The
  // oldest job has the highest digit, which proves that time is compared before id.
  for (const [digit, day, model_id] of [
    [3, 1, "older"],
    [2, 2, "newest"],
    [1, 2, "tied"],
  ]) {
    // PostgreSQL reads 32 hex digits without hyphens as a UUID, so the repeated digit gives ids
    // with a known order.
    await insert("inference_jobs", {
      ...rows.FIRST_AUDIO_JOB,
      id: String(digit).repeat(32),
      created_at: `2025-01-0${day}`,
      song_variation_id: generated,
      model_id,
    });
  }
  // Migration 022 looks only at 'stable-audio' jobs, so the name "qwen" must not reach the song
  // variation.
  await insert("inference_jobs", {
    ...rows.QWEN_JOB,
    model_id: "qwen",
    song_variation_id: onlyPrepared,
  });

  await migrate();

  // Sorted by kind, the Qwen job comes first with NULL, and the three audio jobs follow with 1.
  expect(await column("SELECT sigma_max FROM inference_jobs ORDER BY kind")).toEqual([
    null,
    1,
    1,
    1,
  ]);
  expect(await column("SELECT model_id FROM song_variations ORDER BY ordinal")).toEqual([
    "newest",
    "stable-audio-3-medium",
    "stable-audio-3-medium",
  ]);
});

it("gives old sample presets the playback of their type, and old variations none", async () => {
  const { insert, migrate, column } = await databaseAfter(3);
  const sample_project_id = await insert("sample_projects", rows.PROJECT);
  await insert("sample_variations", { ...rows.FIRST_SAMPLE_VARIATION, sample_project_id });
  await insert("sample_presets", rows.FIRST_SAMPLE_PRESET);
  await insert("sample_presets", {
    ...rows.FIRST_SAMPLE_PRESET,
    normalized_name: "thunder",
    generation_type: "sfx",
  });

  // Stops at 004 because 005 refuses to run while sample data exists.
  await migrate(4);

  // "thunder" sorts second, so 'one-shot' belongs to the sfx preset.
  expect(
    await column("SELECT playback_intent FROM sample_presets ORDER BY normalized_name"),
  ).toEqual(["loop", "one-shot"]);
  expect(await column("SELECT playback_intent FROM sample_variations")).toEqual([null]);
});

it("won't split Sound FX from Samples while there is sample data", async () => {
  const { engine, insert, migrate } = await databaseAfter(4);
  const data = {
    sample_projects: rows.PROJECT,
    sample_presets: rows.SAMPLE_PRESET,
    sample_tags: { name: "a", normalized_name: "a" },
  };
  // One table is filled at a time, to show that a row in any of the three is enough to block the
  // upgrade.
  for (const [table, row] of Object.entries(data)) {
    await insert(table, row);
    await expect(migrate()).rejects.toMatchObject({
      code: "55000",
      message: "Sample and Sound FX development data must be reset before migration 005",
    });
    // Without this, the leftover row would cause the next turn's error and hide whether the next
    // table is looked at.
    await engine.exec(`DELETE FROM ${table}`);
  }
});

it("turns free Sound FX styles into the fixed choices", async () => {
  const { insert, migrate, column } = await databaseAfter(6);
  const sound_fx_project_id = await insert("sound_fx_projects", rows.PROJECT);
  // The cases are a known style with blanks and a capital, one in capitals, an unknown word and no
  // style at all. The index gives variations and presets the same order, so one expected list
  // serves both.
  for (const [index, style] of [" Cinematic ", "NATURAL", "gritty", null].entries()) {
    await insert("sound_fx_variations", {
      ...rows.SOUND_FX_VARIATION,
      sound_fx_project_id,
      ordinal: index + 1,
      generation_mode: "advanced",
      style,
    });
    await insert("sound_fx_presets", {
      ...rows.SOUND_FX_PRESET,
      normalized_name: `preset ${index}`,
      advanced_style: style ?? "",
    });
  }

  await migrate();

  // Blanks and case are dropped from the first two; "gritty" isn't a fixed choice and null names
  // none, so both become "auto".
  const styles = ["cinematic", "natural", "auto", "auto"];
  expect(await column("SELECT style FROM sound_fx_variations ORDER BY ordinal")).toEqual(styles);
  expect(await column("SELECT style FROM sound_fx_presets ORDER BY normalized_name")).toEqual(
    styles,
  );
});

it("gives each old Project a cover revision of its own", async () => {
  const { insert, migrate, column } = await databaseAfter(9);
  await insert("tolmira_projects", rows.TOLMIRA_PROJECT);
  await insert("tolmira_projects", rows.TOLMIRA_PROJECT);
  await migrate(10);
  // Two rows are needed here: one value shared by both would leave a single distinct revision.
  expect(await column("SELECT DISTINCT cover_revision FROM tolmira_projects")).toHaveLength(2);
});

it("leaves notifications on for someone who had finished setup", async () => {
  const { engine, migrate, column } = await databaseAfter(18);
  // Must run before migrate(), since 019 turns notifications off where this time is still NULL.
  await engine.exec("UPDATE app_preferences SET onboarding_completed_at = now()");
  await migrate();
  expect(await column("SELECT notifications_enabled FROM app_preferences")).toEqual([true]);
});
