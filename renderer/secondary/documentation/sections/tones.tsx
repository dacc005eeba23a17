import { type ToneGenerationType, toneTypeDefinition } from "../../../../shared/kinds/tone-types";
import { Lead } from "../blocks";

export function TonesSection() {
  return (
    <>
      <Lead>
        A Tone is a short musical alert. A ringtone runs {lengthsOf("ringtone")}; an alarm{" "}
        {lengthsOf("alarm")}.
      </Lead>

      <h2>Creating a Tone</h2>
      <p>
        Choose <em>Ringtone</em> or <em>Alarm</em>, and describe one simple, distinct idea, or pick
        a suggestion beside <em>Try</em>. The <em>Opening</em> is <em>Immediate</em> or a{" "}
        <em>Short intro</em>; the <em>Ending</em> is <em>Clean</em> or <em>Loopable</em>. A
        ringtone’s defaults are immediate and clean, an alarm’s a short intro and loopable. When you
        change the type, settings that still fit are kept.
      </p>
      <p>
        In the full editor, <em>Advanced</em> adds <em>Key</em>, <em>Tempo</em> and the same recipe
        fields as for a Sample. In <em>Simple</em>, say the key and tempo in your words. Tolmira
        prefers Stable Audio 3 Medium, then Small Music, then Stability’s cloud model. Lyria doesn’t
        make Tones.
      </p>

      <h2>Types and presets</h2>
      <p>
        The type belongs to each variation, so one Tone can hold a ringtone and an alarm on the same
        idea. A preset stores the type with the other settings.
      </p>

      <h2>Export</h2>
      <p>
        A Tone’s main export is M4R, the iPhone’s ringtone format. The other formats are under{" "}
        <em>Export options</em> in the card’s menu, and in the editor’s export menu.
      </p>
    </>
  );
}

function lengthsOf(type: ToneGenerationType) {
  const { minDurationSeconds, maxDurationSeconds, defaultDurationSeconds } =
    toneTypeDefinition(type);
  return `from ${minDurationSeconds} to ${maxDurationSeconds} seconds (${defaultDurationSeconds} by default)`;
}
