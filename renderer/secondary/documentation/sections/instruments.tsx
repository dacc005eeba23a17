import { MAX_LIVE_PROMPTS } from "../../../../shared/instruments/live-prompts";
import { Callout, Lead } from "../blocks";

export function InstrumentsSection() {
  return (
    <>
      <Lead>
        Jam and Collider are experimental instruments that make their sound as you play, each in a
        window of its own.
      </Lead>

      <h2>Requirements</h2>
      <p>
        Switch on <em>Instruments</em> under <em>Experimental</em> in Settings, and download{" "}
        <em>Magenta RealTime 2 Small</em> or <em>Magenta RealTime 2 Base</em> on <em>Models</em>.
        Then open one from <em>Instruments</em> in the sidebar. It can’t start while a generation is
        queued or running. In this build its sound comes from a stand-in synthesiser.
      </p>

      <h2>Jam</h2>
      <p>Pick a preset or write a prompt, press play, and steer the music with notes.</p>
      <ul>
        <li>
          <kbd>A W S E D F T G Y H U J K O L P ;</kbd> play ascending notes, laid out like a piano.
        </li>
        <li>
          <kbd>Z</kbd> and <kbd>X</kbd> shift them down and up by an octave.
        </li>
        <li>
          Under <em>Input</em> you can choose a MIDI keyboard in place of the{" "}
          <em>Computer keyboard</em>. The keys on screen play too.
        </li>
      </ul>

      <h2>Collider</h2>
      <p>
        Place up to {MAX_LIVE_PROMPTS} sources on the surface: text prompts, and at most one audio
        prompt. The nearer the listener is to a source, the more of it you hear. Drag them, or throw
        them and let them collide. Double-click empty space to add a prompt. <kbd>Space</kbd> plays
        and pauses.
      </p>

      <h2>Windows and sessions</h2>
      <ul>
        <li>One instrument is open at a time.</li>
        <li>Opening another asks first, and then closes the one that is open.</li>
        <li>While an instrument’s engine is loaded, even paused, no generation can start.</li>
        <li>Closing its window stops the sound and frees the model’s memory.</li>
        <li>Its settings and text prompts are there again the next time.</li>
      </ul>
      <Callout>
        <strong>A session is not recorded.</strong> What you play is in no library, and not under{" "}
        <em>Recent generations</em>.
      </Callout>
    </>
  );
}
