import { STABILITY_MODEL_LABEL } from "../../../../shared/cloud-generation";
import { LOOP_BAR_CHOICES } from "../../../../shared/kinds/loop-lengths";
import { DEFAULT_TEMPO_BPM } from "../../../../shared/kinds/model-parameters";
import {
  DEFAULT_SAMPLE_SECONDS,
  sampleModelParameters,
} from "../../../../shared/kinds/sample-models";
import { Callout, Lead, Table } from "../blocks";
import { LyriaMusicVocalsBlock } from "./lyria-music-vocals";

const SMALL = sampleModelParameters("stable-audio-3-small-music").label;
const MEDIUM = sampleModelParameters("stable-audio-3-medium").label;

export function SamplesSection() {
  return (
    <>
      <Lead>
        A Sample is a musical fragment: a loop, a phrase, or a note to build an instrument from.
        Each has its own editor and its own variations.
      </Lead>

      <h2>Choosing a model</h2>
      <p>
        On your machine, Samples are made by <em>{SMALL}</em> or <em>{MEDIUM}</em>; in the cloud, by{" "}
        <em>{STABILITY_MODEL_LABEL}</em> or Lyria. With Google, Tolmira picks Lyria 3 Clip.
      </p>

      <LyriaMusicVocalsBlock />

      <h2>The quick composer</h2>
      <p>
        At the top of <em>Samples</em>, describe what you want to hear. The description is required.
        Choose <em>Band</em> for several players or <em>Solo</em> for one.
      </p>
      <p>
        For both, Tolmira uses <em>{MEDIUM}</em> if it is installed, else <em>{SMALL}</em>, else a
        cloud model.
      </p>
      <p>
        Set <em>Key</em> and <em>Tempo</em>, or leave them as they are and name them in your words.
        Under <em>Playback</em>, <em>Loop</em> asks for audio that repeats, and <em>One-shot</em>{" "}
        for a natural start and tail. A loop from here is four bars long: {DEFAULT_SAMPLE_SECONDS}{" "}
        seconds at the default {DEFAULT_TEMPO_BPM} BPM.
      </p>
      <p>
        Without a usable model the type and <em>Generate</em> are greyed, and a note leads to{" "}
        <em>Models</em>.
      </p>
      <p>
        <em>Open full editor</em> takes your words and choices along. <em>Reuse prompt</em> in a
        card’s menu brings that Sample’s first prompt back into the composer.
      </p>

      <h2>Generation type</h2>
      <Table
        columns={["Type", "Use"]}
        rows={[
          ["Music", "Several instruments together: a groove, a bed, a break"],
          ["Instrument", "One part on its own: a riff, a chord, a hit"],
        ]}
      />
      <p>
        These are the full editor’s names for the same choice: <em>Band</em> is <em>Music</em>, and{" "}
        <em>Solo</em> is <em>Instrument</em>.
      </p>
      <p>The type doesn’t limit the model. Every model makes both.</p>

      <h2>Simple mode</h2>
      <p>
        The full editor adds <em>Model</em> and <em>Duration</em> to what the quick composer has.
      </p>
      <p>
        On <em>Loop</em>, <em>Duration</em> offers {LOOP_BAR_CHOICES.slice(0, -1).join(", ")} or{" "}
        {LOOP_BAR_CHOICES.at(-1)} bars, and keeps the bars when you change the tempo. A new recipe
        starts at four.
      </p>
      <p>
        On <em>One-shot</em> it takes seconds. Leave room for the tail.
      </p>

      <h2>Advanced mode</h2>
      <p>
        This adds <em>Format</em>, <em>Genre</em>, <em>Subgenre</em>, <em>Style</em>, <em>Mood</em>,{" "}
        <em>Instruments</em>, <em>Production</em>, <em>Medium</em>, <em>Effects</em> and{" "}
        <em>Seed</em>. All may stay empty, and they count only while <em>Advanced</em> is chosen.
      </p>

      <h2>Working from the library</h2>
      <p>
        A card plays the Sample’s official variation, and its title opens the editor. Its menu has{" "}
        <em>Add to project</em>, the exports, <em>Copy prompt</em> and <em>Delete</em>.
      </p>
      <Callout>
        <strong>A variation, or a new Sample?</strong> Generating in a Sample’s editor adds a
        variation to it. Generating in the quick composer starts a new Sample.
      </Callout>
    </>
  );
}
