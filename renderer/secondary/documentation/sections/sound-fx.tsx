import {
  DEFAULT_SOUND_FX_SECONDS,
  soundFxModelSpec,
} from "../../../../shared/kinds/sound-fx-models";
import { Callout, Lead } from "../blocks";

const SMALL = soundFxModelSpec("stable-audio-3-small-sfx").label;
const MEDIUM = soundFxModelSpec("stable-audio-3-medium").label;

export function SoundFxSection() {
  return (
    <>
      <Lead>
        Sound FX are hits, foley, ambiences and transitions. Each effect has its own editor and its
        own variations.
      </Lead>

      <h2>The quick composer</h2>
      <p>
        Describe the source, what it does and where it happens. Materials and distance make a sound
        specific.
      </p>
      <p>
        The recipe reads <em>Model</em>, <em>Style</em>, <em>Playback</em>, <em>Duration</em>. The
        local models are <em>{SMALL}</em> and <em>{MEDIUM}</em>; a Stability key adds the cloud
        model. The duration starts at {DEFAULT_SOUND_FX_SECONDS} seconds.
      </p>
      <p>
        <em>Natural</em> asks for a true-to-life recording, <em>Cinematic</em> for size and drama,{" "}
        <em>Designed</em> for a stylized sound. <em>Random Style</em> leaves it to the model.
      </p>
      <p>
        Choose <em>One-shot</em> for a single event with its tail, and <em>Loop</em> for an ambience
        that repeats.
      </p>

      <h2>Always a sound effect</h2>
      <p>
        There is no type to choose here, and no key, tempo or genre, whichever model you use. For
        anything musical, make a Sample.
      </p>

      <h2>Simple and Advanced</h2>
      <p>
        In the full editor, <em>Simple</em> has the same fields as the quick composer.{" "}
        <em>Advanced</em> adds <em>Mood</em>, <em>Production</em>, the recording <em>Medium</em>,{" "}
        <em>Effects</em> and <em>Seed</em>.
      </p>

      <h2>Library, presets and tags</h2>
      <p>
        Sound FX have their own library, presets and tags, apart from those of Samples. The tags
        come from Qwen or an AI client. They are stored, but the library doesn’t show them.
      </p>
      <Callout>
        <strong>A variation, or a new effect?</strong> Generating in an effect’s editor adds a
        variation to it. Generating in the quick composer starts a new effect.
      </Callout>
    </>
  );
}
