/*
 * Runs timeline, trim layer and transport together on a fake audio context, and checks what a user
 * would see and hear. `openEditor` renders them and hands back the fake's controls, the committed
 * ranges and the offsets of the sounding sources. A test acts through keys, pointer or buttons,
 * moves the audio clock with `advance`, then compares sound, commits, clock and announcements.
 */
import { act, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { StrictMode, useState } from "react";
import { expect, it, onTestFinished, vi } from "vitest";
import { PeakStore } from "../../../shared/peaks/peak-store";
import { heldAnswer } from "../../api/testing/fake-host";
import {
  createTimelineAudioEngine,
  TimelineAudioEngine,
} from "../../playback/engine/timeline-engine";
import { fakeAudioContext } from "../../playback/testing/fake-audio-context";
import { TooltipProvider } from "../../ui/tooltip";
import { clipSeconds } from "../timeline/timeline";
import { TimelineProvider } from "../timeline/timeline-provider";
import { TimelineView } from "../timeline/timeline-view";
import { generatedAudioWaveformTheme } from "../timeline/waveform-theme";
import { buildClip } from "./clip";
import { GeneratedAudioEditorPlaybackProvider } from "./playback-provider";
import { GeneratedAudioEditorTransport } from "./transport";
import { GeneratedAudioTrimLayer } from "./trim-layer";

const RATE = 48_000;
const THEME = generatedAudioWaveformTheme(false, "sample");

/** Ten seconds at 100 pixels each, kept from 1.1 s to 3 s, at 120 BPM. */
function openEditor() {
  const audio = fakeAudioContext();
  const commits: number[][] = [];
  // 52,800 / 48,000 is 1.1 s and 91,200 / 48,000 is 1.9 s, so the clip ends at 3 s. Start and
  // offset are equal, which makes a time on the timeline the same time in the source.
  const whole = buildClip(
    {
      id: "clip",
      name: "Take",
      audioBuffer: { sampleRate: RATE, length: 10 * RATE } as AudioBuffer,
      waveformData: new PeakStore({
        sampleRate: RATE,
        sourceFrameCount: 10 * RATE,
        samplesPerPixel: RATE,
        bits: 8,
        data: [new Int8Array(20)],
      }),
    },
    { startSample: 52_800, offsetSamples: 52_800, durationSamples: 91_200 },
  );
  function Editor() {
    const [clip, setClip] = useState(whole);
    return (
      <TimelineProvider
        clip={clip}
        onClipChange={setClip}
        samplesPerPixel={480}
        createEngine={() => createTimelineAudioEngine(audio.context)}
      >
        <GeneratedAudioEditorPlaybackProvider>
          <GeneratedAudioTrimLayer
            trimLabel="Take"
            tempoBpm={120}
            onClipCommit={(changed) => {
              setClip(changed);
              // The values come in the order of `clipSeconds`, so each commit is recorded as
              // [start, end] in seconds.
              commits.push(Object.values(clipSeconds(changed)));
            }}
          >
            <TimelineView waveHeight={40} theme={THEME} />
          </GeneratedAudioTrimLayer>
          <GeneratedAudioEditorTransport projectKind="sample" />
        </GeneratedAudioEditorPlaybackProvider>
      </TimelineProvider>
    );
  }
  // In development, StrictMode runs effects, their cleanup and the effects again on mounting, so
  // these tests also cover a playback that is closed and reopened.
  const { unmount } = render(
    <StrictMode>
      <TooltipProvider>
        <Editor />
      </TooltipProvider>
    </StrictMode>,
  );
  /** Where in the source each sounding source began. */
  const offsets = () => audio.sounding().map(({ started }) => started?.[1]);
  return { ...audio, commits, offsets, unmount };
}

const button = (name: string) => screen.getByRole("button", { name });
const press = (name: string) => userEvent.click(button(name));
const clock = () => screen.getByLabelText("Playback position").textContent;
const announced = () => document.querySelector("[aria-live=polite]")?.textContent;

// An arrow moves the edge by 0.01 s, and with Shift by 0.05 s: 1.1 + 0.01 + 0.05 gives 1.16. Enter
// or Space picks the edge up and commits it, Tab commits too, and Escape cancels. Thirty Shift
// steps would be 1.5 s but stop at 0, so the one step back gives 0.01.
it.each([
  ["start", "{Enter}{ArrowRight}{Shift>}{ArrowRight}{/Shift} ", [1.16, 3], "Start trim committed."],
  ["end", " {ArrowLeft}{Tab}", [1.1, 2.99], "End trim committed."],
  ["start", "{Enter}{ArrowRight}{Escape}", [1.1, 3], "Start trim cancelled."],
  // Pushing against the start builds up nothing that would have to be undone.
  ["start", " {Shift>}{ArrowLeft>30/}{/Shift}{ArrowRight} ", [0.01, 3], "Start trim committed."],
])("trims the %s with the keys %s", async (edge, keys, range, announcement) => {
  const { commits } = openEditor();
  act(() => button(`Trim ${edge} for Take`).focus());
  await userEvent.keyboard(keys);
  // A cancel also reports a commit, with the range from before the trim.
  expect([commits, announced()]).toEqual([[range], announcement]);
});

it.each([
  ["a press elsewhere", () => press("Stop playback")],
  ["the window's loss of the focus", () => fireEvent.blur(window)],
])("stops the sound for a keyboard trim, previews it, and cancels it on %s", async (_, leave) => {
  const { commits, offsets } = openEditor();
  await press("Play selection");
  act(() => button("Trim end for Take").focus());
  await userEvent.keyboard(" {ArrowLeft}");
  // The preview is announced and the sound has stopped, but nothing is committed yet.
  expect([offsets(), commits, announced()]).toEqual([[], [], "Trim end 2.99 seconds."]);
  // Minutes, seconds and hundredths: the playhead is at the clip's start, and the end already
  // follows the preview.
  expect(clock()).toBe("0:01:10 / 0:02:99");
  await leave();
  expect(commits).toEqual([[1.1, 3]]);
});

// At 100 pixels a second, 30 pixels lead from 1.1 s to 1.4 s. A beat at 120 BPM lasts 0.5 s, so
// the edge snaps to 1.5 s unless Option is held. The longest drag stops at 2.9 s, 0.1 s before the
// end, and a move of one pixel commits nothing.
it.each([
  { moved: 30, altKey: false, commits: [[1.5, 3]] },
  { moved: 30, altKey: true, commits: [[1.4, 3]] },
  { moved: 900, altKey: false, commits: [[2.9, 3]] },
  { moved: 1, altKey: false, commits: [] },
])("commits $commits for a drag of $moved px, Option: $altKey", ({ moved, altKey, commits }) => {
  const editor = openEditor();
  const handle = button("Trim start for Take");
  fireEvent.pointerDown(handle, { clientX: 120 });
  fireEvent.pointerMove(handle, { clientX: 120 + moved, altKey });
  fireEvent.pointerUp(handle);
  expect(editor.commits).toEqual(commits);
});

it("plays the kept part with Space, goes on from a click, and starts over after its end", async () => {
  const { offsets, advance } = openEditor();
  await userEvent.keyboard(" ");
  advance(0.4);
  await userEvent.keyboard(" ");
  expect([offsets(), clock()]).toEqual([[], "0:01:50 / 0:03:00"]);
  await userEvent.keyboard(" ");
  // Resumes where the pause left it, 1.1 + 0.4 s. The sum is a floating-point one, hence
  // `closeTo`.
  expect(offsets()).toEqual([expect.closeTo(1.5)]);

  const waveform = document.querySelector("[data-clip-container]") as Element;
  await userEvent.pointer({ keys: "[MouseLeft]", target: waveform, coords: { clientX: 230 } });
  // 230 pixels are 2.3 s. The sound was running, so the seek stops it and starts it again from
  // there.
  expect(offsets()).toEqual([2.3]);
  // Only 0.7 s of the clip are left, so this runs well past its end.
  advance(5);
  await screen.findByRole("button", { name: "Play selection", pressed: false });
  expect([offsets(), clock()]).toEqual([[], "0:03:00 / 0:03:00"]);
  await press("Play selection");
  // The playhead stands at the end, which counts as outside the clip, so playback begins at its
  // start.
  expect(offsets()).toEqual([1.1]);
});

it("draws the playhead where the sound is, though it should have ended before", async () => {
  openEditor();
  await press("Play selection");
  // The spy goes on the prototype because the engine is created inside the provider. Five seconds
  // lie beyond the clip's end at 3 s, so the timeline pauses itself.
  const engineClock = vi.spyOn(TimelineAudioEngine.prototype, "getCurrentTime").mockReturnValue(5);
  onTestFinished(() => engineClock.mockRestore());
  await screen.findByRole("button", { name: "Play selection", pressed: false });
  const playhead = document.querySelector<HTMLElement>("[data-playhead]");
  // 5 s at 100 pixels each: the playhead isn't pulled back to the clip's end.
  expect(playhead?.style.translate).toBe("500px");
});

it("loops the trim as it is now, and runs out when the loop is switched off", async () => {
  const { sounding, advance } = openEditor();
  await press("Loop playback");
  act(() => button("Trim end for Take").focus());
  // Ten Shift steps of 0.05 s bring the end from 3 s to 2.5 s, and the loop's end has to follow.
  await userEvent.keyboard(" {Shift>}{ArrowLeft>10/}{/Shift} ");
  await press("Play selection");
  expect(sounding()).toMatchObject([{ loop: true, loopStart: 1.1, loopEnd: 2.5 }]);
  // The loop lasts 1.4 s, so 3 s take it round more than twice without ending it.
  advance(3);
  await press("Loop playback");
  expect(sounding()).toMatchObject([{ loop: false }]);
  // Without the loop less than 1.4 s can remain, so the clip runs out here.
  advance(3);
  await screen.findByRole("button", { name: "Play selection", pressed: false });
});

it.each(["stop", "leave"])("stays silent when a start is overtaken by a %s", async (how) => {
  const { context, offsets, unmount } = openEditor();
  const resumed = heldAnswer<undefined>();
  // Holds the start at the context's `resume` until the test answers, which leaves time to
  // overtake it.
  context.resume = resumed.wait;
  await press("Play selection");
  if (how === "stop") await press("Stop playback");
  else unmount();
  // Only now can the held start go on, and it has to notice that a stop or the unmounting came
  // first.
  await act(async () => resumed.give(undefined));
  expect(offsets()).toEqual([]);
});

it("says why a start failed, until the next one", async () => {
  const { context, offsets } = openEditor();
  // Just the first call fails; the next one reaches the fake's own `resume` again.
  vi.spyOn(context, "resume").mockRejectedValueOnce(new Error("No output."));
  await press("Play selection");
  expect(screen.getByRole("alert").textContent).toBe("No output.");
  await press("Play selection");
  // A new start clears the earlier error before it tries, so the alert is gone once the sound
  // runs.
  expect([offsets(), screen.queryByRole("alert")]).toEqual([[1.1], null]);
});
