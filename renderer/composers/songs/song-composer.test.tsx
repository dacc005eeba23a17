/*
 * Drives the song composer against a fake host, in its full and its quick presentation, and checks
 * both what the user sees and what is sent. `open` shows the composer over a small catalogue and
 * waits until that has loaded; the tests then act through the helpers it returns. Between the two
 * groups, a few tests call the form functions directly, without rendering. The fixtures are
 * shared, so a test that needs a variant spreads them into a new object.
 */
import { screen, waitFor } from "@testing-library/react";
import { describe, expect, it, vi } from "vitest";
import { MUSICAL_KEY_OPTIONS } from "../../../shared/kinds/model-parameters";
import type { SongPresetDraft } from "../../../shared/kinds/song-recipes";
import type { SongOptionsView } from "../../../shared/kinds/song-views";
import type { VariationView } from "../../api/generated-audio-views";
import { refusal } from "../../api/testing/fake-host";
import { passTime, stopTime } from "../../api/testing/pass-time";
import {
  field,
  generateButton,
  installed,
  openComposer,
  showComposer,
} from "../testing/open-composer";
import type { ComposerProps } from "../use-composer";
import {
  DEFAULT_SIMPLE_SONG_FORM,
  parseSongComposerDraft,
  type SongComposerDraft,
} from "./song-draft";
import {
  EMPTY_SONG_FORM,
  formFromVariation,
  presetDraftFromForm,
  withAdvancedText,
  withLengthOf,
  withoutSoundLength,
} from "./song-form";

/**
 * The id is the label in lower case, so an expectation shows at once whether a label or an id was
 * sent: "Dark" against "dark".
 */
const choices = (...labels: string[]) =>
  labels.map((label) => ({ id: label.toLowerCase(), label }));
/**
 * The genre and its one subgenre share a single style. Only the fast tempo differs between genres,
 * so the BPM in a tempo's label tells which genre it was worked out for.
 */
const genre = (label: string, subgenre: string, styleId: string, fast: number) => ({
  ...{ id: label.toLowerCase(), label, styleIds: [styleId] },
  subgenres: choices(subgenre).map((choice) => ({ ...choice, styleIds: [styleId] })),
  tempoBpm: { slow: 70, medium: 100, fast, "very-fast": 160 },
});
/**
 * Rock goes with Grunge and Live, Funk with Boogie and Club. Nothing overlaps, so changing the
 * genre makes both the subgenre and the style invalid.
 */
const OPTIONS: SongOptionsView = {
  catalogVersion: "v1",
  genres: [genre("Rock", "Grunge", "live", 130), genre("Funk", "Boogie", "club", 120)],
  styles: choices("Live", "Club"),
  moods: choices("Raw", "Dark"),
  tempos: [
    { id: "surprise", label: "Surprise Me" },
    { id: "fast", label: "Fast" },
  ],
  musicalKeys: MUSICAL_KEY_OPTIONS,
  lengths: [
    { id: "short", label: "Short", seconds: 180 },
    { id: "medium", label: "Medium", seconds: 240 },
  ],
};
/**
 * The 65.4 seconds appear on the button as 1:05.
 */
const INPUT = { audioInputId: "hum", displayName: "hum.wav", durationSeconds: 65.4, strength: 0.7 };
const DRAFT: SongComposerDraft = {
  ...{ mode: "simple", modelId: "stable-audio-3-medium", prompt: "", title: "" },
  ...{ ...DEFAULT_SIMPLE_SONG_FORM, advanced: {}, fills: {}, audioInput: INPUT },
};
/**
 * Made from the empty form, so a composer that opens with this session starts without unsaved
 * changes.
 */
const BASELINE = presetDraftFromForm(OPTIONS, EMPTY_SONG_FORM, "") as SongPresetDraft;
const SESSION = {
  projectKind: "song" as const,
  ...{ presetId: "p", presetName: "Any", baseline: BASELINE },
};
/**
 * Its recipe is still being prepared. The cast lets the fixture hold just the fields that these
 * tests need.
 */
const TAKE = {
  ...{ id: "take", generationJobId: "job", status: "queued", preparationStatus: "running" },
  ...{ originalPrompt: "Fuller words", audioInput: { ...INPUT, id: "hum" } },
  songRecipe: {
    mode: "simple",
    genre: "Rock",
    subgenre: "Grunge",
    musicalKey: "A minor",
    durationSeconds: 180,
  },
} as unknown as VariationView<"song">;
const GEMINI = { "GET /api/settings/cloud-generation": { geminiConfigured: true } };

/**
 * The answers are spread last, so a test can replace the catalogue's answer too. Without the wait,
 * a test could look for fields that aren't there yet.
 */
async function open(props: Partial<ComposerProps<"song">> = {}, answers = {}) {
  const opened = await openComposer("song", props, {
    "GET /api/songs/options": OPTIONS,
    ...answers,
  });
  await waitFor(() => expect(screen.queryByText("Loading song options…")).toBeNull());
  return opened;
}

/**
 * Reads only the first child of the button, which holds the value. A second one repeats the
 * field's name and would otherwise end up in the text.
 */
const shown = (name: string) => screen.getByRole("combobox", { name }).firstChild?.textContent;

describe("the full composer", () => {
  it("keeps only choices that go together, and sends no title that wasn't typed", async () => {
    const { choose, user, generate } = await open();
    await choose("Genre", "Rock");
    await choose("Subgenre", "Grunge");
    await choose("Style", "Live");
    await user.click(screen.getByRole("combobox", { name: "Genre" }));
    // Of the genre entries, only Funk contains "un".
    await user.keyboard("un{ArrowDown}{Enter}");
    await choose("Tempo", "Fast · 120 BPM");
    // Grunge and Live don't go with Funk, so both have become surprises, while the mood was never
    // chosen. The exact comparison would also catch a title that was sent.
    expect(await generate()).toEqual({
      ...{
        mode: "simple",
        modelId: "stable-audio-3-medium",
        prompt: "",
        genreId: "funk",
        tempo: "fast",
      },
      ...{ subgenreId: "surprise", styleId: "surprise", moodId: "surprise" },
      ...{ musicalKey: "surprise", length: "medium" },
    });
  });

  it("carries simple choices into the advanced fields, but not over what was typed", async () => {
    const { choose, press, fill, generate } = await open();
    await press("advanced");
    // Typed before the simple form chooses a mood, so that Dark has something to overwrite if the
    // carrying over goes wrong.
    await fill("Mood", "wistful");
    await press("simple");
    await choose("Genre", "Rock");
    await choose("Mood", "Dark");
    await choose("Tempo", "Fast · 130 BPM");
    await press("advanced");
    await press("Let Qwen fill Effects");
    await press("Let Qwen fill Seed");
    // Typing switches off the fill that was just allowed, hence `seed: false` below, and the
    // negative number is raised to 0.
    await fill("Seed", "-5");
    await choose("Key", "F♯ minor");
    expect(field("Seed").value).toBe("0");
    // The tempo is Rock's fast one, 130, and the 240 seconds come from the Medium length. The mood
    // is still the typed one.
    expect(await generate()).toEqual({
      ...{
        mode: "advanced",
        modelId: "stable-audio-3-medium",
        prompt: "",
        genre: "Rock",
        mood: "wistful",
      },
      ...{ musicalKey: "F♯ minor", tempoBpm: 130, seed: 0, durationSeconds: 240 },
      qwenFill: { effects: true, seed: false },
    });
  });

  it("takes on a prepared recipe once, and doesn't count that as a change of the preset", async () => {
    const { setProps, fill } = await open({
      projectId: "song",
      resolvedVariation: TAKE,
      initialPresetSession: SESSION,
    });
    // The take has a prompt, but nothing is taken over while its preparation is running.
    expect(field("Direction").value).toBe("");

    setProps({ resolvedVariation: { ...TAKE, preparationStatus: "completed" } });
    expect(["Subgenre", "Key", "Length"].map(shown)).toEqual(["Grunge", "A minor", "Short · 180s"]);
    expect(screen.getByRole("button", { name: "Replace audio input" }).textContent).toBe(
      "hum.wav1:05",
    );
    // The form now differs from the preset's baseline, yet the difference came from the take and
    // not from the user.
    expect(screen.queryByTitle("Unsaved changes")).toBeNull();

    await fill("Direction", "Mine");
    // A new object for the same take, as a refresh would deliver it. Applying it again would
    // overwrite "Mine".
    setProps({ resolvedVariation: { ...TAKE, preparationStatus: "completed" } });
    expect(field("Direction").value).toBe("Mine");
    // `getByTitle` throws when it finds nothing, so the bare call is the assertion. The same goes
    // for the other bare `getBy` calls here.
    screen.getByTitle("Unsaved changes");
  });

  it("keeps a liked song in a preset as it is shown, but for its drawn seed", async () => {
    const { setProps, press, user, host, generate } = await open(
      {},
      { "POST /api/songs/presets": { preset: { id: "p", name: "Liked", draft: BASELINE } } },
    );
    const songRecipe = { ...TAKE.songRecipe, genre: "Rock", tempoBpm: 128, seed: 4711 };
    setProps({ resolvedVariation: { ...TAKE, status: "completed", songRecipe } });
    await press("Save preset");
    await user.keyboard("Liked{Enter}");
    await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
    // The preset keeps the tempo of 128, but its seed is blank: with 4711 in it, each song from
    // the preset would start from the same draw.
    const advanced = { genre: "Rock", tempo: "128", seed: "" };
    expect(host.sentTo("POST /api/songs/presets")).toMatchObject([
      { draft: { genreId: "rock", subgenreId: "grunge", musicalKey: "A minor", advanced } },
    ]);

    await press("advanced");
    // The field shows the seed that was drawn, but the next request sends null, so a new song gets
    // a new one.
    expect(["Tempo (BPM)", "Seed"].map((name) => field(name).value)).toEqual(["128", "4711"]);
    expect(await generate()).toMatchObject({ genre: "Rock", tempoBpm: 128, seed: null });
    await press("simple");
    expect(["Genre", "Subgenre", "Key"].map(shown)).toEqual(["Rock", "Grunge", "A minor"]);
    // Saving made the shown form the new baseline, and switching between the modes changes nothing
    // in it.
    expect(screen.queryByTitle("Unsaved changes")).toBeNull();
  });

  it("applies a preset, unless it is of another catalogue", async () => {
    const draft = presetDraftFromForm(OPTIONS, { ...EMPTY_SONG_FORM, genre: "Funk" }, "slap");
    // Both presets hold the same choices and differ only in the catalogue's version, so that alone
    // decides which one is refused.
    const presets = [
      { id: "1", name: "New", draft },
      { id: "2", name: "Old", draft: { ...draft, catalogVersion: "v0" } },
    ];
    const { choose } = await open({}, { "GET /api/songs/presets": { presets } });
    await choose("Saved preset", "Old");
    await screen.findByText("This preset uses song options that are no longer available.");
    await choose("Saved preset", "New");
    expect([shown("Genre"), field("Direction").value]).toEqual(["Funk", "slap"]);
  });

  it("is as it was left when Back leads to it, also if a preset was selected", async () => {
    const { fill, leaveAndGoBack } = await open({
      initialDraft: DRAFT,
      initialPresetSession: SESSION,
    });
    await fill("Title", "Tin roof");
    await leaveAndGoBack();
    // The typed title and the audio input come back, but the preset box shows its prompt again.
    expect([field("Title").value, shown("Saved preset")]).toEqual(["Tin roof", "Select preset"]);
    screen.getByRole("button", { name: "Replace audio input" });
  });

  it("gives Lyria no audio input, and no length", async () => {
    const { choose, press, host, generate } = await open(
      { initialDraft: DRAFT, cloudGenerationEnabled: true },
      { ...GEMINI, "DELETE /api/songs/audio-inputs/hum": {} },
    );
    expect(await generate()).toMatchObject({ audioInputId: "hum", audioInputStrength: 0.7 });
    // Refused while an audio input is present: the message appears, and the same choice has to be
    // made again after clearing.
    await choose("Model", "Lyria 3.5 (Cloud)");
    screen.getByText("Remove the audio input before choosing Lyria.");
    await press("Clear audio input");
    await choose("Model", "Lyria 3.5 (Cloud)");
    // Looks at the names of the keys, so a length or an audio input that was sent as null would
    // fail too.
    expect(Object.keys((await generate()) ?? {}).join()).not.toMatch(/length|audioInput/);
    // Clearing the input also asks the host to delete it, exactly once.
    expect(host.sentTo("DELETE /api/songs/audio-inputs/hum")).toHaveLength(1);
  });

  // A message marked as the composer's own kind of error reaches the user without its prefix. Any
  // other is replaced by a general sentence, which keeps a file path off the screen.
  it.each([
    ["Error: SongAudioInputError: It is too big", "It is too big. Keeping hum.wav."],
    ["ENOENT: /home/me/secret", "That audio file could not be used. Keeping hum.wav."],
  ])("keeps its input when choosing another fails with %j", async (failure, text) => {
    const { press } = await open({ initialDraft: DRAFT });
    vi.stubGlobal("electronAPI", {
      ...window.electronAPI,
      // The rejection happens while the file is being selected, before an import begins, so the
      // earlier input stays ready and only gains an error text.
      selectSongAudioInput: () => Promise.reject(new Error(failure)),
    });
    await press("Choose an audio file");
    await screen.findByText(text);
  });
});

it("is as long as the sound that it follows, but not once that is cleared", () => {
  const former = { ...EMPTY_SONG_FORM, fills: { duration: true } };
  // Six seconds of sound give a length of Short and a duration of 120 seconds, not 6.
  const followed = withLengthOf(former, 6, OPTIONS);
  expect([followed.length, followed.advanced.duration]).toEqual(["Short", "120"]);
  // Nobody edited the length in between, so clearing restores the former form whole, including its
  // permission to fill the duration.
  expect(withoutSoundLength(followed)).toEqual(former);
  const edited = withAdvancedText(followed, "duration", "300");
  const { soundLength: _length, ...cleared } = edited;
  // The duration of 300 was typed after the sound had set it, so it survives. The simple length
  // wasn't touched and goes back to Medium, and the note about the sound's length is gone.
  expect(withoutSoundLength(edited)).toEqual({ ...cleared, length: "Medium" });
});

it("has no length from a Lyria clip, which is too short for a preset", () => {
  const songRecipe = { ...TAKE.songRecipe, durationSeconds: 30 };
  const clip = { ...TAKE, modelId: "lyria-3-clip-preview", songRecipe };
  // The clip's 30 seconds are left out, and the field stays blank.
  expect(formFromVariation(OPTIONS, clip, undefined).advanced.duration).toBe("");
});

it("keeps the lyrics for Lyria through a take of another model", () => {
  const lyrics = { lyricsMode: "custom", lyricsText: "la la" } as const;
  // The first take names no Lyria model, so it says nothing about lyrics and the draft's own stay.
  // The second is Lyria's and has none, which empties the field.
  expect(formFromVariation(OPTIONS, TAKE, { ...DRAFT, ...lyrics })).toMatchObject(lyrics);
  const instrumental = { ...TAKE, modelId: "lyria-3.5" };
  expect(formFromVariation(OPTIONS, instrumental, { ...DRAFT, ...lyrics }).lyricsText).toBe("");
});

describe("the quick composer", () => {
  it("needs words, and hands on what it sent", async () => {
    const { choose, fill, generate, onAccepted } = await open({ presentation: "hero" });
    // All choices are still surprises, and without words that isn't enough to generate.
    expect(generateButton().disabled).toBe(true);
    await fill("Describe the song direction", " rain ");
    await choose("Mood", "Dark");
    // The prompt goes out trimmed, and the mood as its id. The draft that is handed on holds the
    // label instead, because that is what a form stores.
    expect(await generate()).toMatchObject({ prompt: "rain", moodId: "dark", genreId: "surprise" });
    expect(parseSongComposerDraft(onAccepted.mock.lastCall?.[0].draft)).toMatchObject({
      mood: "Dark",
    });
  });

  it("leaves the host's silence to the library to tell, and comes back by itself", async () => {
    const silence = () => Promise.reject(new TypeError("Failed to fetch"));
    // Stopped before the composer appears, so that its timers are under the test's control.
    stopTime();
    // Shown without `open`, whose wait is for a catalogue that loads.
    const { host } = showComposer(
      "song",
      { presentation: "hero" },
      { "GET /api/songs/options": silence },
    );
    await passTime();
    screen.getByText(/Song options failed to load/);
    expect(screen.queryByText(/isn’t responding/)).toBeNull();
    // The host answers from now on. Nothing is pressed: after two seconds the composer has asked
    // again by itself.
    host.answers["GET /api/songs/options"] = OPTIONS;
    await passTime(2000);
    await passTime();
    screen.getByText("Ready");
  });

  // An empty list of models and a refused one have to lead to the same choice.
  it.each([
    ["no other model is installed", installed()],
    ["the drive of the others is away", () => refusal(503, "No drive")],
  ])("turns to Lyria when %s, and says that it is billed", async (_case, models) => {
    const { generate } = await open(
      { presentation: "hero", prompt: "rain", cloudGenerationEnabled: true },
      { ...GEMINI, "GET /api/models": models },
    );
    screen.getByText("Ready");
    screen.getByText("Uses Lyria 3.5 (Cloud), billed to your Google account.");
    screen.getByRole("combobox", { name: "Vocals" });
    // Lyria takes no length, so the quick form offers vocals and leaves that field out.
    expect(screen.queryByRole("combobox", { name: "Length" })).toBeNull();
    expect(await generate()).toMatchObject({ modelId: "lyria-3.5" });
  });
});
