import { STABILITY_MODEL_LABEL } from "../../../../shared/cloud-generation";
import { SONG_AUDIO_INPUT_MIN_SOURCE_SECONDS } from "../../../../shared/kinds/song-audio-inputs";
import { FIXED_SONG_MODEL } from "../../../../shared/kinds/song-models";
import { MAX_SONG_SECONDS, MIN_SONG_SECONDS } from "../../../../shared/kinds/song-recipes";
import { Callout, Lead } from "../blocks";
import { LyriaMusicVocalsBlock } from "./lyria-music-vocals";

export function SongsSection() {
  return (
    <>
      <Lead>
        A Song is a whole track. Stable Audio makes instrumentals; Google Lyria makes music with or
        without vocals.
      </Lead>

      <h2>Before you generate</h2>
      <p>
        Songs need <em>{FIXED_SONG_MODEL.name}</em> on your machine, or a key for{" "}
        <em>{STABILITY_MODEL_LABEL}</em> or Lyria. Tolmira picks the local model first, then a cloud
        provider. With Google, it picks Lyria 3.5.
      </p>

      <LyriaMusicVocalsBlock />

      <h2>The quick composer</h2>
      <p>
        At the top of <em>Songs</em>, write a direction: who plays, how it moves, where it ends up.
        It is required. Set <em>Genre</em>, <em>Mood</em> and <em>Tempo</em>, or leave them on{" "}
        <em>Surprise Me</em>: your words decide then, and chance where they name nothing. Choose a{" "}
        <em>Length</em>.
      </p>
      <p>The model, the title, the key and the other fields are left to the full editor.</p>
      <p>
        So is <em>Audio input</em>, which lets a Stable Audio Song follow a sound of your own: a
        file or a completed Sample, at least {SONG_AUDIO_INPUT_MIN_SOURCE_SECONDS} seconds long.{" "}
        <em>Strength</em> says how closely.
      </p>
      <p>
        The title is drawn from the direction as you typed it, so a concrete image there makes for a
        better name.
      </p>
      <p>
        <em>Open full editor</em> takes your words and choices along.
      </p>

      <h2>Simple mode</h2>
      <p>
        Choose from lists. <em>Subgenre</em> and <em>Style</em> narrow to what suits your other
        choices; <em>Mood</em> always offers all 25.
      </p>
      <p>
        Each name under <em>Tempo</em> stands for an exact BPM value that depends on the genre: fast
        house is not fast soul.
      </p>
      <p>
        A <em>Direction</em> of twelve words or more is used as you typed it. A shorter one is
        expanded by Qwen, if that is installed. Lyria always gets your own words.
      </p>

      <h2>Advanced mode</h2>
      <p>
        Type the recipe yourself, from <em>Format</em> and <em>Instruments</em> to{" "}
        <em>Production</em>, <em>Medium</em>, <em>Effects</em> and <em>Seed</em>. <em>Duration</em>{" "}
        runs from {MIN_SONG_SECONDS} to {MAX_SONG_SECONDS} seconds. The sparkle beside an empty
        field lets Qwen fill it.
      </p>
      <p>
        The warning <em>Song preparation partially applied</em> means that only Qwen’s direction was
        usable. The Song is still made, with that direction and a recipe that Tolmira completed
        itself.
      </p>

      <h2>How a Song gets its name</h2>
      <p>
        A <em>Title</em> that you type always wins. Otherwise Qwen proposes three names, and Tolmira
        refuses those that repeat a recent title or contain any form of the word “echo”. Qwen has at
        most three attempts. If they fail, or without Qwen, or with Lyria, the Song is called
        “Untitled” with the date and time.
      </p>

      <h2>After generation</h2>
      <ul>
        <li>Play it, and trim its start and end.</li>
        <li>Generate another variation, and make the best one official.</li>
        <li>Rename it with the button beside its title.</li>
        <li>Add it to a Project or a playlist.</li>
        <li>Export it as audio, or as an audiogram video.</li>
      </ul>
      <Callout>
        <strong>A title belongs to the Song.</strong> All its variations share it, and a preset
        never stores it.
      </Callout>
    </>
  );
}
