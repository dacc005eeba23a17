import { LYRIA_MODELS } from "../../../../shared/lyria";
import { OutsideLink } from "../../../ui/outside-link";

export function LyriaMusicVocalsBlock() {
  const [clip, song] = LYRIA_MODELS;
  return (
    <>
      <h2>Lyria music and vocals</h2>
      <p>
        With cloud generation on and a Google key saved, choose <em>{clip.name}</em> or{" "}
        <em>{song.name}</em> as the <em>Model</em> in the full editor. <em>Vocals</em> then has
        three choices.
      </p>
      <ul>
        <li>
          <strong>Instrumental</strong> has no singing. It is the default.
        </li>
        <li>
          <strong>Music with vocals</strong> sets a voice over the arrangement.
        </li>
        <li>
          <strong>A cappella</strong> is voices alone. The fields for instruments go away.
        </li>
      </ul>
      <p>
        With <em>Generated lyrics</em> Lyria writes the words. With <em>Custom lyrics</em> you do,
        and headings such as <code>[Verse]</code> and <code>[Chorus]</code> give them their
        structure.
      </p>
      <h3>Length and the finished result</h3>
      <p>
        Lyria 3 Clip always makes 30 seconds. Lyria 3.5 takes a <em>Target duration</em>, or with{" "}
        <em>From prompt</em> goes by your description. The result may be shorter or longer, and
        Tolmira keeps all of it.
      </p>
      <p>
        A finished variation’s details show its real length, your vocal choice, and any lyrics and
        notes that Google returned.
      </p>
      <p>
        Lyria has no seed, no exact duration and no audio input. Each request is billed to your
        Google account, and can be stopped only while it is still queued. <em>Retry</em> may send a
        new one.
      </p>
      <p>
        Google has a{" "}
        <OutsideLink href="https://ai.google.dev/gemini-api/docs/music-generation">
          guide to music generation with Lyria
        </OutsideLink>
        .
      </p>
    </>
  );
}
