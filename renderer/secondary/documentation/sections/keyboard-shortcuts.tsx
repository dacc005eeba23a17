import { Fragment } from "react";
import { Lead, Table } from "../blocks";

export function KeyboardShortcutsSection() {
  return (
    <>
      <Lead>
        Tolmira has the standard shortcuts and a few of its own. Off a Mac, press <kbd>Ctrl</kbd>{" "}
        for <kbd>Cmd</kbd>. Under Chromium, <kbd>F10</kbd> opens the menu, on a Mac{" "}
        <kbd>Fn+F10</kbd>.
      </Lead>

      <h2>Windows and navigation</h2>
      <Shortcuts
        actions={{
          "Cmd+W": "Close the focused window",
          "Cmd+Q": "Quit Tolmira safely",
        }}
      />

      <h2>Playback of Songs, Samples, Sound FX and Tones</h2>
      <Shortcuts
        actions={{
          Space: "Play or pause the player at the bottom, or the editor",
          "Left / Right Arrow": "Seek on the focused waveform of a card or the player",
          "Home / End": "Jump to the start or the end of that waveform",
        }}
      />

      <h2>Keyboard trimming</h2>
      <Shortcuts
        actions={{
          "Left / Right Arrow": "Move the trim handle that you have picked up",
          "Shift+Left / Right Arrow": "Move it by a larger step",
          "Enter or Space": "Pick up the focused handle, or commit the trim",
          Escape: "Cancel the trim",
        }}
      />

      <h2>Jam</h2>
      <Shortcuts
        actions={{
          "A W S E D F T G Y H U J K O L P ;": "Play ascending notes",
          "Z / X": "Shift the octave down or up",
          "Enter or Escape": "Leave the prompt, so that the keys play notes again",
        }}
      />

      <h2>Collider</h2>
      <Shortcuts
        actions={{
          Space: "Play or pause, unless a text field or an ordinary button has the focus",
          "Arrow keys": "Move the focused prompt or the listener",
          "Delete / Backspace": "Remove the focused prompt, unless it is the last text prompt",
          Enter: "Edit the focused text prompt",
          Escape: "Leave prompt editing",
        }}
      />
      <p>
        The usual shortcuts for copying, pasting and undoing work in text fields. The audio
        shortcuts never fire while you type.
      </p>
    </>
  );
}

function Shortcuts({ actions }: { actions: Record<string, string> }) {
  const rows = Object.entries(actions).map(([keys, action]) => [
    keys.split(" or ").map((key, index) => (
      <Fragment key={key}>
        {index > 0 && " or "}
        <kbd>{key}</kbd>
      </Fragment>
    )),
    action,
  ]);
  return <Table columns={["Shortcut", "Action"]} rows={rows} />;
}
