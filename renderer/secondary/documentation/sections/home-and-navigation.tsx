import { Lead, Table } from "../blocks";

export function HomeNavigationSection() {
  return (
    <>
      <Lead>
        Home leads back to your newest work, the sidebar to every page, and the title bar to what is
        going on in the background.
      </Lead>

      <h2>Home</h2>
      <ul>
        <li>
          <strong>Last 7 days</strong> counts the variations you made, by kind and by day, and its
          minutes of audio.
        </li>
        <li>
          <strong>Latest</strong> is the large card with your newest piece.
        </li>
        <li>
          <strong>Fresh Work</strong> has three more of your recent pieces.
        </li>
        <li>
          <strong>New</strong> buttons beside it open the full editor for a Song, a Sample, Sound FX
          or a Tone.
        </li>
      </ul>

      <h2>The sidebar</h2>
      <p>
        The sidebar is a column of icons. Point at one to see its name. Under Chromium, the
        application menu is behind the button above it, or <kbd>F10</kbd> (on a Mac{" "}
        <kbd>Fn+F10</kbd>).
      </p>
      <Table
        columns={["Destination", "Purpose"]}
        rows={[
          ["Home", "Your week and your newest work"],
          ["Songs", "Whole tracks"],
          ["Samples", "Musical loops and one-shots"],
          ["Sound FX", "Effects, foley and ambiences"],
          ["Tones", "Ringtones and alarms"],
          ["Instruments", "Instruments to play live, once they are switched on in Settings"],
          ["Projects", "Pieces of any kind that belong together, under one cover"],
          ["Playlists", "Finished variations in an order of your own"],
          ["Models", "Download and delete local models"],
          ["Settings", "Keys, storage, appearance and connections"],
          ["Documentation", "This manual"],
        ]}
      />

      <h2>Recent generations and notifications</h2>
      <p>
        The history button in the title bar opens <em>Recent generations</em>, where you can follow
        a generation, <em>Stop</em> it, or go to its editor. The bell opens <em>Notifications</em>,
        which keeps news of finished work, warnings and errors until you choose <em>Clear all</em>.
      </p>

      <h2>Available credits</h2>
      <p>
        With cloud generation on and a Stability key saved, the title bar shows your Stability
        credits. The balance is refreshed every minute, and whenever you come back to the window. A
        click opens Stability’s billing page.
      </p>

      <h2>Search and filters</h2>
      <p>
        A library’s search field looks through titles and a few facts of each piece, such as a
        Song’s mood or a Sample’s type. It doesn’t search prompts. Samples and Sound FX can be
        narrowed to <em>Loop</em> or <em>One-shot</em>, and Tones to <em>Ringtones</em> or{" "}
        <em>Alarms</em>. Nothing you type there leaves your machine.
      </p>
    </>
  );
}
