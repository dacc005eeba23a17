import { GENERATED_AUDIO_EXPORT_FORMATS } from "../../../../shared/exports";
import { Callout, Lead } from "../blocks";

export function EditingExportSection() {
  return (
    <>
      <Lead>
        Every Song, Sample, effect and Tone opens in the editor, where you compare its variations,
        trim them and export them.
      </Lead>

      <h2>Variations</h2>
      <p>
        Choose a variation in the list to see its waveform and bring its recipe into the composer.
        Its details say how it was made, with <em>Stop</em> while it is under way, and{" "}
        <em>Retry</em> if it failed or was stopped.
      </p>
      <p>A Lyria result is kept at its full length, and is trimmed and exported like any other.</p>

      <h2>The official variation</h2>
      <p>
        This is the one that the library card plays and exports. The first to finish gets the{" "}
        <em>Official</em> badge; <em>Make official</em> gives it to another.
      </p>

      <h2>Playback and the waveform</h2>
      <ul>
        <li>
          <kbd>Space</kbd> plays and pauses the trimmed part, unless a field or a button has the
          focus.
        </li>
        <li>Click the waveform to move the playhead.</li>
        <li>
          <em>Stop playback</em> returns to the start of the trim.
        </li>
        <li>
          <em>Loop playback</em> repeats the trimmed part of a Sample, an effect or a Tone. It
          changes nothing in the audio.
        </li>
        <li>
          <em>Zoom in</em> for detail; <em>Fit audio</em> shows all of it again.
        </li>
        <li>
          On the small waveform of a card or the player, the arrow keys seek, and <kbd>Home</kbd>{" "}
          and <kbd>End</kbd> jump to its ends.
        </li>
      </ul>

      <h2>Trimming</h2>
      <p>
        Drag the handle at either end of the waveform. The trim saves itself, for that variation
        alone.
      </p>
      <p>
        In a Sample, or anything else with a tempo, a handle snaps to the beat, a quarter of a bar
        in 4/4, counted from the start of the sound. Hold <kbd>Option</kbd> (<kbd>Alt</kbd> off a
        Mac) to place it freely. If that moves the whole window, as it does on some Linux desktops,
        start the drag first and press the key then.
      </p>
      <p>
        By keyboard, go to a handle and press <kbd>Enter</kbd> or <kbd>Space</kbd>. The arrow keys
        move it by 10 milliseconds, with <kbd>Shift</kbd> by 50, and never snap. <kbd>Enter</kbd> or{" "}
        <kbd>Space</kbd> commits, <kbd>Escape</kbd> cancels.
      </p>
      <p>
        <em>Reset trim</em> brings back the whole length. The buttons beside it reset one end.
      </p>

      <h2>Exporting audio</h2>
      <p>
        Export the selected variation from the editor’s toolbar, or the official one from its card’s
        menu.
      </p>
      <ul>
        <li>
          <em>Trimmed…</em> saves what you kept, <em>Untrimmed…</em> all that was generated.
        </li>
        <li>
          The formats are {GENERATED_AUDIO_EXPORT_FORMATS.map(({ label }) => label).join(", ")}.
        </li>
        <li>Tones offer M4R first, everything else WAV.</li>
        <li>
          <em>Export Project audio</em> on a Project’s page saves a folder with each member’s
          official variation as WAV, trimmed and untrimmed.
        </li>
        <li>There is no MP3 export.</li>
      </ul>
      <Callout>
        <strong>Trimming never destroys audio.</strong> It only marks a start and an end, and the
        whole recording stays.
      </Callout>

      <h2>Audiogram backgrounds</h2>
      <p>
        <em>Create audiogram…</em> in the export menu makes a video of the variation, with its
        waveform and a title. The background starts as rose for Songs, blue for Samples, green for
        Sound FX and amber for Tones. Choose another, or two colours of your own with{" "}
        <em>Custom gradient</em>.
      </p>
    </>
  );
}
