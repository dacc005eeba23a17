/*
 * Draws a piano for a range of notes and reports the one note that is played, by pointer or by a
 * focused key. The pointer is handled on the surrounding fieldset, so that one press can glide
 * over many keys; Space and Enter are handled on each button. Both paths end in `onNote`, and
 * `pointerNote` lets the pointer take precedence over a key's release. Which keys look pressed is
 * up to `activeNotes`.
 */
import { type KeyboardEvent, type PointerEvent, useEffect, useEffectEvent, useRef } from "react";
import { cn } from "../../ui/class-names";
import { COMPUTER_KEYS, isBlackKey, jamNoteName } from "./notes";

interface PianoProps {
  /** Names the keyboard, marks its keys, and chooses its look in the stylesheet. */
  instrument: "Jam" | "Vorel";
  startNote: number;
  endNote: number;
  activeNotes: number[];
  /** The note of the letter A, while the computer keyboard plays. */
  computerBaseNote: number | null;
  disabled: boolean;
  /** The piano sounds one note at a time. Null ends it. */
  onNote(note: number | null): void;
}

export function Piano({
  instrument,
  startNote,
  endNote,
  activeNotes,
  computerBaseNote,
  disabled,
  onNote,
}: PianoProps) {
  const look = instrument.toLowerCase();
  const noteAttribute = `data-${look}-note`;
  const pointerNote = useRef<number | null>(null);

  function holdByPointer(note: number | null) {
    // Moves within one key report nothing. This also absorbs the lost capture that follows each
    // pointer release, when the note is already null.
    if (note === pointerNote.current) return;
    pointerNote.current = note;
    onNote(note);
  }

  // Looks keys up by position, because a captured pointer sends its events to the fieldset
  // whichever key it is over. The list runs from the topmost element down, so a black key is found
  // before the white one it covers.
  function noteUnder({ clientX, clientY }: PointerEvent) {
    const key = document
      .elementsFromPoint(clientX, clientY)
      .find((element) => element.hasAttribute(noteAttribute));
    return key ? Number(key.getAttribute(noteAttribute)) : null;
  }

  function press(event: PointerEvent<HTMLElement>) {
    const note = disabled || event.button !== 0 ? null : noteUnder(event);
    if (note === null) return;
    event.preventDefault();
    // Or the computer keys would go on typing into a prompt.
    event.currentTarget.focus();
    event.currentTarget.setPointerCapture(event.pointerId);
    holdByPointer(note);
  }

  function glide(event: PointerEvent) {
    // Off the keys, the last note goes on sounding until the pointer is released.
    if (pointerNote.current !== null) holdByPointer(noteUnder(event) ?? pointerNote.current);
  }

  const letGo = useEffectEvent(() => onNote(null));
  // The cleanup runs when the piano becomes disabled or unmounts, so that no note is left ringing.
  // The effect event calls the latest `onNote` without making it a dependency.
  useEffect(() => {
    if (disabled) return;
    return () => {
      pointerNote.current = null;
      letGo();
    };
  }, [disabled]);

  const playsKey = ({ key }: KeyboardEvent) => key === " " || key === "Enter";
  // A key that is released or loses the focus must not cut off a note held by the pointer.
  const endKeyNote = () => pointerNote.current === null && onNote(null);

  function drawKey(note: number, left?: string) {
    // With A on 60, note 64 shows D, the fifth letter. Notes outside the letters give undefined,
    // and then only each C shows its name.
    const letter = computerBaseNote === null ? undefined : COMPUTER_KEYS[note - computerBaseNote];
    return (
      <button
        key={note}
        type="button"
        {...{ [noteAttribute]: note }}
        aria-label={jamNoteName(note)}
        aria-pressed={activeNotes.includes(note)}
        aria-disabled={disabled || undefined}
        tabIndex={disabled ? -1 : 0}
        className={left ? "piano-black-key" : "piano-white-key"}
        style={{ left }}
        onKeyDown={(event) => {
          if (!playsKey(event)) return;
          event.preventDefault();
          if (!event.repeat && !disabled) onNote(note);
        }}
        onKeyUp={(event) => playsKey(event) && endKeyNote()}
        onBlur={endKeyNote}
      >
        {letter?.toUpperCase() ??
          (note % 12 === 0 && <small className="opacity-80">{jamNoteName(note)}</small>)}
      </button>
    );
  }

  const notes = Array.from({ length: endNote - startNote + 1 }, (_, index) => startNote + index);
  // White keys share the width, and each draws the black key after it, centred or offset by the
  // stylesheet from the white key's right edge. From 48 to 72 there are 15, so C♯ stands at 1/15,
  // or 6.7%. A black `startNote` would have no white key to draw it.
  const whiteNotes = notes.filter((note) => !isBlackKey(note));
  return (
    <fieldset
      aria-label={`${instrument} piano`}
      aria-disabled={disabled || undefined}
      tabIndex={-1}
      className={cn("piano aria-disabled:animate-dim", `piano-${look}`)}
      onPointerDown={press}
      onPointerMove={glide}
      onPointerUp={() => holdByPointer(null)}
      onLostPointerCapture={() => holdByPointer(null)}
    >
      {whiteNotes.flatMap((note, index) => [
        drawKey(note),
        isBlackKey(note + 1) &&
          note < endNote &&
          drawKey(note + 1, `${((index + 1) / whiteNotes.length) * 100}%`),
      ])}
    </fieldset>
  );
}
