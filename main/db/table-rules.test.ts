/*
 * Writes rows to a test database and checks which constraint, if any, turns each one down. A case
 * is a small change laid over a valid row; `insertions` and `updates` try it, and both leave the
 * judging to `expectVerdicts`, which reduces the outcome to a constraint name or `accepted`. The
 * cases lean on the shared rows from `beforeAll` and on the base rows in `testing/rows`, so a
 * change to either can alter what a case proves.
 */
import { randomUUID } from "node:crypto";
import type { Transaction } from "@electric-sql/pglite";
import { beforeAll, describe, expect, it } from "vitest";
import { MUSICAL_KEYS } from "../../shared/musical-keys";
import type { Engine } from "./engine";
import * as rows from "./testing/rows";
import { columnOf, insertRow, insertWithId, type Row } from "./testing/rows";
import { openTestEngine } from "./testing/test-database";

// One database serves all cases: each runs in a transaction that is rolled back.
let engine: Engine;

/**
 * The shared rows of all tables have this one id, so a case can set a foreign key to `ID`
 * whichever of those tables it points to.
 */
const ID = randomUUID();
/**
 * As long as a SHA-256 digest in hex, and in lower case, which matters: the same text in capitals
 * is refused as a key fingerprint.
 */
const HASH = "a".repeat(64);
const AUDIO_INPUT = {
  display_name: "a.wav",
  sample_rate_hz: 44100,
  channel_count: 2,
  frame_count: 44100,
  byte_length: 1,
};
const TAG = { name: "Rain", normalized_name: "rain" };

const VARIATIONS = {
  sample: { ...rows.SAMPLE_VARIATION, sample_project_id: ID },
  sound_fx: { ...rows.SOUND_FX_VARIATION, sound_fx_project_id: ID },
  tone: { ...rows.TONE_VARIATION, tone_project_id: ID },
  song: { ...rows.SONG_VARIATION, song_project_id: ID },
};

/** Every project and variation table, and a few more, hold one row whose id is `ID`. */
beforeAll(async () => {
  engine = await openTestEngine();
  const add = (table: string, row: Row) => insertRow(engine, table, { ...row, id: ID });
  for (const [kind, variation] of Object.entries(VARIATIONS)) {
    await add(`${kind}_projects`, kind === "song" ? rows.SONG_PROJECT : rows.PROJECT);
    // Takes ordinal 9 and the official mark of the project. The duplicate cases under "variations"
    // collide with this row, while the base rows must keep clear of it.
    await add(`${kind}_variations`, { ...variation, ordinal: 9, is_official: true });
  }
  await add("song_audio_inputs", AUDIO_INPUT);
  await add("inference_jobs", { ...rows.AUDIO_JOB, sample_variation_id: ID });
  await add("tolmira_projects", rows.TOLMIRA_PROJECT);
  await add("playlists", { name: "Mix" });
  // Vitest runs a function returned from `beforeAll` once the tests are over.
  return () => engine.close();
});

/**
 * `tx.rollback()` ends the transaction without an error, so this resolves when `work` was
 * accepted. If `work` throws, the engine rolls back and the error goes on to the caller.
 */
function tried(work: (tx: Transaction) => Promise<unknown>) {
  return engine.transaction(async (tx) => {
    await work(tx);
    await tx.rollback();
  });
}

/** A change to a valid row, and how the name of the rule that refuses it ends. None: accepted. */
type Case = [change: Row, refusedBy?: string];

async function expectVerdicts(
  cases: Case[],
  write: (tx: Transaction, change: Row) => Promise<unknown>,
) {
  // Each case needs a transaction of its own, because a failed statement makes Postgres refuse the
  // rest of its transaction. A row that breaks several checks is reported under the first of them
  // in order of name, so a case is clearest when it breaks one.
  for (const [change, refusedBy] of cases) {
    // An error that names no constraint, such as one for an unknown column, becomes its message,
    // so a mistake in a case shows up in the report instead of passing for a refusal.
    const verdict = await tried((tx) => write(tx, change)).then(
      () => "accepted",
      (error) => error.constraint ?? error.message,
    );
    // `soft` lets the remaining cases run after a failure. Just the end of the name is compared:
    // `lyrics_check` fits `sample_variations_lyrics_check`, but a bare `duration_check` would also
    // fit `model_duration_check`, so expected names should be as long as needed to tell rules
    // apart.
    expect
      .soft(verdict, JSON.stringify(change).slice(0, 200))
      .toMatch(new RegExp(refusedBy ? `_${refusedBy}$` : "^accepted$"));
  }
}

/**
 * The empty change comes first and must be accepted. Otherwise a refusal further down could stem
 * from the base row and not from the change.
 */
function insertions(table: string, valid: Row, cases: Case[]) {
  return expectVerdicts([[{}], ...cases], (tx, change) =>
    insertWithId(tx, table, { ...valid, ...change }),
  );
}

/**
 * There is no WHERE, so the change hits all rows of the table. The table must hold at least one,
 * or each change would be accepted unchecked.
 */
function updates(table: string, cases: Case[]) {
  return expectVerdicts(cases, (tx, change) => {
    // `{ a: 1, b: 2 }` becomes `a = $1,b = $2`: the array is joined with commas inside the
    // template, and `Object.values` supplies the values in the same order as the keys.
    const assignments = Object.keys(change).map((column, index) => `${column} = $${index + 1}`);
    return tx.query(`UPDATE ${table} SET ${assignments}`, Object.values(change));
  });
}

/**
 * The two shapes of a Lyria variation: the clip model states its 30 seconds, the other model
 * leaves the duration null, and both leave the seed null.
 */
const CLIP = { model_id: "lyria-3-clip-preview", seed: null, duration_seconds: 30 };
const LYRIA = { model_id: "lyria-3.5", seed: null, duration_seconds: null };
const A_CAPPELLA = { vocal_arrangement: "a-cappella", lyrics_mode: "generated" };

/**
 * The limit on lyrics counts characters, not bytes: 8000 of `♭`, three bytes each in UTF-8, pass,
 * and 8001 of `a` do not. Custom lyrics of two spaces are refused as blank, but a line break is
 * accepted. A cappella passes with generated lyrics and fails when the lyrics mode is left as it
 * was. A target of 380 seconds is the longest, and the clip model refuses a target.
 */
const lyricsCases = (lyria: Row, clip: Row): Case[] => [
  [{ ...lyria, lyrics_mode: "custom", lyrics_text: "  " }, "lyrics_check"],
  [{ ...lyria, lyrics_mode: "custom", lyrics_text: "\n" }],
  [{ ...lyria, lyrics_text: "♭".repeat(8000) }],
  [{ ...lyria, lyrics_text: "a".repeat(8001) }, "lyrics_check"],
  [{ ...lyria, ...A_CAPPELLA }],
  [{ ...lyria, vocal_arrangement: "a-cappella" }, "vocal_arrangement_check"],
  [{ ...lyria, target_duration_seconds: 380 }],
  [{ ...lyria, target_duration_seconds: 381 }, "target_duration_check"],
  [{ ...clip, target_duration_seconds: 200 }, "target_duration_check"],
];

/**
 * The last three cases leave the base row's model alone. There a seed is required and lyrics are
 * refused, the reverse of the Lyria rows above.
 */
const LYRIA_VARIATION_CASES: Case[] = [
  ...lyricsCases(LYRIA, CLIP),
  [CLIP],
  [{ ...CLIP, duration_seconds: null }, "lyria_shape_check"],
  [{ ...CLIP, seed: 7 }, "lyria_shape_check"],
  [{ ...LYRIA, duration_seconds: 120 }, "lyria_shape_check"],
  [{ seed: null }, "lyria_shape_check"],
  [{ lyrics_mode: "generated" }, "lyria_shape_check"],
  [{ lyrics_text: "la" }, "lyria_shape_check"],
];

/**
 * The range of the duration depends on the type: the base row may last 1 second, while an alarm
 * needs at least 5. A clean ending is refused with the base row's playback intent and accepted
 * with `one-shot`.
 */
const TONE_CASES: Case[] = [
  [{ duration_seconds: 1 }],
  [{ duration_seconds: 31 }, "duration_seconds_check"],
  [{ generation_type: "alarm", duration_seconds: 5 }],
  [{ generation_type: "alarm", duration_seconds: 4 }, "duration_seconds_check"],
  [{ ending_style: "clean" }, "playback_intent_check"],
  [{ ending_style: "clean", playback_intent: "one-shot" }],
  [{ model_id: "lyria-3.5" }, "model_id_check"],
];

/**
 * Two ceilings with separate names: 121 seconds is too long for the small model alone, while 381
 * is beyond the table's own limit.
 */
const durationCases = (smallModel: string): Case[] => [
  [{ model_id: smallModel, duration_seconds: 120 }],
  [{ model_id: smallModel, duration_seconds: 121 }, "model_duration_check"],
  [{ model_id: "stability-stable-audio-3", duration_seconds: 380 }],
  [{ duration_seconds: 381 }, "duration_seconds_check"],
];

describe("variations", () => {
  // The end is exclusive, so 0 to 100 keeps all 100 frames. An end of 101 lies outside the audio,
  // a start of 100 would keep nothing, and a null end leaves the group half filled.
  const audio = {
    source_sample_rate_hz: 44100,
    source_channel_count: 2,
    source_frame_count: 100,
    trim_start_frame: 0,
    trim_end_frame: 100,
  };

  it.each(Object.entries(VARIATIONS))(
    "of kind %s are numbered, and trimmed within their audio",
    (kind, valid) =>
      insertions(`${kind}_variations`, valid, [
        [{ ordinal: 0 }, "ordinal_check"],
        [{ ordinal: 9 }, "project_id_ordinal_key"],
        [{ is_official: true }, "official_idx"],
        [{ user_prompt: "a".repeat(4001) }, "user_prompt_check"],
        [{ user_prompt: "" }, kind === "song" ? undefined : "user_prompt_check"],
        [audio],
        [{ ...audio, trim_end_frame: null }, "audio_shape_check"],
        [{ ...audio, trim_end_frame: 101 }, "audio_shape_check"],
        [{ ...audio, trim_start_frame: 100 }, "audio_shape_check"],
      ]),
  );

  // Feeding in the whole shared list means that a key added there, but not to the database's
  // check, fails here. The other cases show that simple mode ties the format to the type or model:
  // `Solo` passes for an instrument and fails on the base row, while advanced mode takes `Trio`
  // with effects.
  it("of samples keep to their mode and model", () =>
    insertions("sample_variations", VARIATIONS.sample, [
      ...MUSICAL_KEYS.map((musical_key): Case => [{ musical_key }]),
      [{ musical_key: "Db major" }, "musical_key_check"],
      [{ generation_type: "instrument", format: "Solo" }],
      [{ format: "Solo" }, "simple_shape_check"],
      [{ effects: ["reverb"] }, "simple_shape_check"],
      [{ generation_mode: "advanced", format: "Trio", effects: ["reverb"] }],
      [{ ...LYRIA, ...A_CAPPELLA, format: "A cappella" }],
      [{ format: "A cappella" }, "simple_shape_check"],
      ...LYRIA_VARIATION_CASES,
    ]));

  it("of sound effects keep to their mode and model", () =>
    insertions("sound_fx_variations", VARIATIONS.sound_fx, [
      ...durationCases("stable-audio-3-small-sfx"),
      [{ style: "cinematic" }],
      [{ mood: "dark" }, "simple_shape_check"],
    ]));

  it("of tones keep to their type and ending", () =>
    insertions("tone_variations", VARIATIONS.tone, [
      ...TONE_CASES,
      [{ genre: "pop" }, "simple_shape_check"],
    ]));

  // 30 seconds is refused here on the base row's model, yet accepted for the clip model among the
  // shared cases. An audio input and its strength must come together, with a strength from 0.05 to
  // 0.95.
  it("of songs keep to their model and audio input", () =>
    insertions("song_variations", VARIATIONS.song, [
      [{ duration_seconds: 119 }, "duration_seconds_check"],
      [{ duration_seconds: 30 }, "duration_seconds_check"],
      [{ mood_source: "chance" }, "mood_source_check"],
      [{ audio_input_id: ID, audio_input_strength: 0.05 }],
      [{ audio_input_id: ID, audio_input_strength: 0.95 }],
      [{ audio_input_id: ID, audio_input_strength: 0.96 }, "audio_input_check"],
      [{ audio_input_id: ID }, "audio_input_check"],
      [{ audio_input_strength: 0.5 }, "audio_input_check"],
      ...LYRIA_VARIATION_CASES,
    ]));
});

describe("jobs", () => {
  // A seed of -1 is accepted as the lowest value. A job may belong to one variation at most, and
  // on this backend an audio input is paired with `sigma_max`, not with the strength that a song
  // variation stores.
  it("on a local audio model", () =>
    insertions("inference_jobs", rows.AUDIO_JOB, [
      [{ seed: -1, progress: 1, tone_variation_id: ID, submission_source: "mcp" }],
      [{ seed: -2 }, "seed_check"],
      [{ tone_variation_id: ID, song_variation_id: ID }, "single_owner_check"],
      [{ submission_source: "mcp", blocked_by_job_id: ID }, "mcp_kind_check"],
      [{ provider_key_fingerprint: HASH }, "config_shape_check"],
      [{ execution_backend: "gemini" }, "config_shape_check"],
      [{ lyrics_text: "" }, "lyria_shape_check"],
      [{ vocal_arrangement: "a-cappella" }, "vocal_arrangement_check"],
      [{ audio_input_id: ID, sigma_max: 0.5 }],
      [{ audio_input_id: ID }, "audio_input_check"],
      [{ sigma_max: 0.5 }, "audio_input_check"],
      [{ audio_input_strength: 0.5 }, "audio_input_check"],
    ]));

  // The request id and the time of submission are set together or not at all, so a job cannot
  // claim to be submitted without an id to ask after.
  it("at Stability", () =>
    insertions(
      "inference_jobs",
      {
        ...rows.AUDIO_JOB,
        execution_backend: "stability",
        weights_path: null,
        provider_model_id: "stable-audio-3",
        provider_key_fingerprint: HASH,
      },
      [
        [{ provider_request_id: HASH, provider_submitted_at: new Date() }],
        [{ provider_request_id: HASH }, "provider_request_check"],
        [{ provider_submitted_at: new Date() }, "provider_request_check"],
        [{ provider_model_id: null }, "config_shape_check"],
        [{ provider_key_fingerprint: null }, "config_shape_check"],
        [{ provider_key_fingerprint: HASH.toUpperCase() }, "config_shape_check"],
      ],
    ));

  // The operation decides whether `current_tags` may be set: an empty list passes for
  // `sound-fx-preparation` and is refused for `song-title`. Null and an empty list are therefore
  // not interchangeable.
  it("of the language model", () =>
    insertions("inference_jobs", rows.QWEN_JOB, [
      [{ operation: "sound-fx-preparation", current_tags: [] }],
      [{ operation: "tone-preparation" }],
      [{ operation: "sample-preparation" }, "config_shape_check"],
      [{ operation: "song-title", current_tags: [] }, "config_shape_check"],
      [{ current_tags: [] }, "config_shape_check"],
      [{ submission_source: "mcp" }, "mcp_kind_check"],
      [{ examples: {} }, "examples_check"],
    ]));

  // Such a job needs an owner, and a tone will not do. The lyrics columns that a local audio job
  // must leave null are required here.
  it("on Lyria", () =>
    insertions(
      "inference_jobs",
      {
        ...rows.JOB,
        kind: "lyria",
        execution_backend: "gemini",
        model_id: "lyria-3.5",
        provider_model_id: "lyria-3.5",
        provider_key_fingerprint: HASH,
        lyrics_mode: "instrumental",
        lyrics_text: "",
        song_variation_id: ID,
      },
      [
        [{ ...A_CAPPELLA, target_duration_seconds: 90, submission_source: "mcp" }],
        [{ song_variation_id: null }, "lyria_shape_check"],
        [{ song_variation_id: null, tone_variation_id: ID }, "lyria_shape_check"],
        [{ provider_model_id: null }, "lyria_shape_check"],
        [{ lyrics_mode: null }, "lyria_shape_check"],
        [{ seed: 7 }, "lyria_shape_check"],
        [{ execution_backend: "local" }, "config_shape_check"],
      ],
    ));
});

it("holds presets to the rules of their kind", async () => {
  const seed: Case = [{ advanced_seed: "1".repeat(33) }, "advanced_text_check"];
  // Presets get rows with nothing but the model changed, since they don't share the seed and
  // duration columns' Lyria rules tested on variations. The added case puts a cappella on the base
  // row, where it is refused although its lyrics are generated.
  const lyrics: Case[] = [
    ...lyricsCases({ model_id: "lyria-3.5" }, { model_id: "lyria-3-clip-preview" }),
    [A_CAPPELLA, "vocal_arrangement_check"],
  ];
  await insertions("sample_presets", rows.SAMPLE_PRESET, [
    seed,
    ...lyrics,
    ...durationCases("stable-audio-3-small-music"),
  ]);
  await insertions("sound_fx_presets", rows.SOUND_FX_PRESET, [
    seed,
    ...durationCases("stable-audio-3-small-sfx"),
    [{ style: "Natural" }, "style_check"],
  ]);
  await insertions("tone_presets", rows.TONE_PRESET, [seed, ...TONE_CASES]);
  await insertions("song_presets", rows.SONG_PRESET, [
    seed,
    ...lyrics,
    [{ advanced_musical_key: "surprise" }, "advanced_musical_key_check"],
  ]);
});

it("bounds tags, audio inputs, covers and playlist names", async () => {
  // The same 33 characters are too long for a sample tag and fine for a sound effect tag, so the
  // two tables must not be given one shared limit.
  await insertions("sample_tags", TAG, [[{ name: "a".repeat(33) }, "name_check"]]);
  await insertions("sound_fx_tags", TAG, [[{ name: "a".repeat(33) }]]);
  // At 44,100 Hz, 44,099 frames fall one short of a second, and 16,758,000 are exactly 380
  // seconds.
  await insertions("song_audio_inputs", AUDIO_INPUT, [
    [{ frame_count: 16_758_000 }],
    [{ frame_count: 44_099 }, "frame_count_check"],
    [{ sample_rate_hz: 48_000 }, "sample_rate_hz_check"],
  ]);
  // The three columns stand or fall together. The length is 10 × 1024 × 1024 bytes, the largest
  // accepted; one byte more is refused.
  const cover = {
    cover_image_filename: "cover.jpg",
    cover_image_media_type: "image/jpeg",
    cover_image_byte_length: 10_485_760,
  };
  await updates("tolmira_projects", [
    [cover],
    [{ ...cover, cover_image_byte_length: 10_485_761 }, "cover_image_check"],
    [{ ...cover, cover_image_media_type: "image/png" }, "cover_image_check"],
    [{ cover_image_filename: "cover.jpg" }, "cover_image_check"],
  ]);
  // The accepted name is 162 characters long, of which 160 are left without the outer spaces. A
  // name of spaces alone counts as empty.
  await updates("playlists", [[{ name: ` ${"a".repeat(160)} ` }], [{ name: "  " }, "name_check"]]);
});

it("bounds the preferences and the instruments' settings", async () => {
  // The accepted theme has 64 characters and starts with a lower-case letter. The refused ones
  // have a capital, a leading digit, no text, a trailing line break, or 65 characters.
  await updates("app_preferences", [
    [{ theme: `a${"-".repeat(63)}` }],
    ...["Candy", "1up", "", "candy\n", "a".repeat(65)].map(
      (theme): Case => [{ theme }, "theme_check"],
    ),
    [{ id: 2 }, "singleton_check"],
    [{ default_cloud_generation_provider: "other" }, "cloud_provider_check"],
  ]);
  const midi = (selected_midi_source_uid: string) => ({
    midi_input_mode: "midi",
    selected_midi_source_uid,
  });
  // A source uid is the text of a signed 32-bit integer other than zero, without leading zeros:
  // -2147483648 passes and 2147483648 is one too high. It also needs the input mode `midi`.
  // `settings_check` and `settings_check1` are two different rules, kept apart by the `$` in the
  // pattern.
  await updates("jam_settings", [
    [{ preset_index: 38 }],
    [{ mode: "solo", preset_index: 28 }, "settings_check"],
    [{ buffer_frames: 3000 }, "buffer_frames_check"],
    [midi("-2147483648")],
    ...["2147483648", "0", "007", "keys"].map((uid): Case => [midi(uid), "uid_check"]),
    [{ selected_midi_source_uid: "7" }, "settings_check1"],
  ]);
  await updates("collider_settings", [[{ midi_input_mode: "computer" }, "mode_check"]]);
  // Position 5 must be free for the base row. Position 1 belongs to a node that the database
  // starts with, and 6 is out of range.
  await insertions(
    "vorel_prompt_nodes",
    { sort_order: 5, prompt_text: "Koto", weight: 1, x: 1, y: 0, color_index: 7 },
    [
      [{ sort_order: 6 }, "sort_order_check"],
      [{ sort_order: 1 }, "sort_order_key"],
    ],
  );
});

it("deletes what a project owns with it, and only unlinks the rest", () =>
  tried(async (tx) => {
    const tag_id = await insertWithId(tx, "sample_tags", TAG);
    await insertRow(tx, "sample_tag_assignments", { sample_project_id: ID, tag_id });
    await insertRow(tx, "tolmira_project_sample_memberships", {
      tolmira_project_id: ID,
      sample_project_id: ID,
    });
    await insertRow(tx, "playlist_tracks", { playlist_id: ID, generation_job_id: ID, position: 0 });
    await insertRow(tx, "mcp_requests", { request_id: ID, request_digest: HASH, job_id: ID });
    // This second job has no sample variation, so it outlives the deletion and can show what
    // becomes of its two links to the shared job.
    await insertWithId(tx, "inference_jobs", {
      ...rows.AUDIO_JOB,
      retry_of: ID,
      blocked_by_job_id: ID,
    });

    // The deletion travels in steps: from the project to its variation, on to the shared job, and
    // from there to the playlist track. The request and the second job merely lose their reference
    // to that job.
    await tx.exec("DELETE FROM sample_projects");

    for (const table of [
      "sample_variations",
      "sample_tag_assignments",
      "tolmira_project_sample_memberships",
      "playlist_tracks",
    ]) {
      expect(await columnOf(tx, `SELECT 1 FROM ${table}`), table).toEqual([]);
    }
    expect(await columnOf(tx, "SELECT id FROM sample_tags")).toEqual([tag_id]);
    expect(await columnOf(tx, "SELECT job_id FROM mcp_requests")).toEqual([null]);
    // `COALESCE` gives null just when both links are null. The single entry also proves that the
    // shared job is gone and the second one is still there.
    expect(
      await columnOf(tx, "SELECT COALESCE(retry_of, blocked_by_job_id) FROM inference_jobs"),
    ).toEqual([null]);
  }));

it("keeps an audio input for as long as a job names it", async () => {
  const deletion = tried(async (tx) => {
    await insertWithId(tx, "inference_jobs", {
      ...rows.AUDIO_JOB,
      audio_input_id: ID,
      sigma_max: 0.5,
    });
    await tx.exec("DELETE FROM song_audio_inputs");
  });
  // The refusal passes through `tried` to this line. Had the deletion gone through, `tried` would
  // have resolved and `rejects` would fail the test.
  await expect(deletion).rejects.toMatchObject({
    constraint: "inference_jobs_audio_input_id_fkey",
  });
});
