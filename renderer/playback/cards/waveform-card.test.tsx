/*
 * Renders whole cards against a fake host and checks what is heard, drawn and requested. Before
 * each test, the setup replaces the intersection observer with one that the test can scroll, and
 * Audio with a class that records each element made. Most tests wait for the slider to become
 * usable and then press the button or keys. Both ways of working are covered, a card that plays by
 * itself and one that controls the persistent player, as are failures and retries of the peaks.
 */
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import { StrictMode } from "react";
import { beforeEach, expect, it, vi } from "vitest";
import { encodeAudiowaveformHeader } from "../../../shared/peaks/audiowaveform";
import { fakeHost, refusal } from "../../api/testing/fake-host";
import { passTime, stopTime } from "../../api/testing/pass-time";
import { PersistentPreviewContext } from "../player/persistent-preview";
import { createPersistentPreviewStore } from "../player/preview-store";
import { fakeNowPlaying } from "../testing/fake-now-playing";
import { previewTrack } from "../testing/tracks";
import { GeneratedAudioWaveformCard } from "./waveform-card";

const [kick, snare] = [previewTrack("kick"), previewTrack("snare")];
/**
 * The same string is the key of a fake answer and the form in which the host lists its requests,
 * so both can be compared with it.
 */
const route = (title: string, asset: string) =>
  `GET /api/samples/project-${title}/variations/variation-${title}/${asset}`;

function peaksFile(sampleRate = 1000) {
  // At 1000 samples per second, one point of 10,000 samples covers 10 s, which is enough for the
  // trim from 2 to 6 s. Another rate makes the file disagree with the track.
  const dimensions = { sampleRate, samplesPerPixel: 10_000, length: 1, channels: 1 };
  return new Response(Uint8Array.of(...encodeAudiowaveformHeader(dimensions), 0, 9));
}

let host: ReturnType<typeof fakeHost>;
let scroll: (onScreen: boolean) => void;
let audios: HTMLAudioElement[];

beforeEach(() => {
  host = fakeHost();
  for (const title of ["kick", "snare"]) {
    // Each request gets a new Response, because a body can be read only once.
    host.answers[route(title, "peaks")] = () => peaksFile();
    host.answers[route(title, "audio")] = () => new Response("audio");
  }
  const watchers = new Set<(entries: object[]) => void>();
  // This tells every observer that is still connected, so it moves all mounted cards at once.
  scroll = (isIntersecting) => {
    for (const tell of watchers) tell([{ isIntersecting }]);
  };
  vi.stubGlobal(
    "IntersectionObserver",
    class {
      constructor(readonly tell: (entries: object[]) => void) {}
      observe() {
        watchers.add(this.tell);
        // Cards count as on screen as soon as they are observed, so a test needs to scroll only to
        // take them away.
        this.tell([{ isIntersecting: true }]);
      }
      disconnect() {
        watchers.delete(this.tell);
      }
    },
  );
  audios = [];
  vi.stubGlobal(
    "Audio",
    class extends Audio {
      constructor(url: string) {
        super(url);
        // Elements are listed in the order in which they were made, which is the order of the
        // cards' first plays.
        audios.push(this);
      }
    },
  );
});

async function readySlider(title: string) {
  const slider = screen.getByRole("slider", { name: `Seek ${title}` });
  // The slider is enabled only after the peaks have been loaded and drawn.
  await waitFor(() => expect(slider.getAttribute("aria-disabled")).toBe("false"));
  return slider;
}

async function play(title: string) {
  // The element is looked up once and kept, because its label changes to "Pause" when sound
  // starts.
  const button = screen.getByRole("button", { name: `Play ${title}` });
  const isFree = () => expect(button.getAttribute("aria-disabled")).toBeNull();
  // The button ignores clicks until the card's playback exists. The second wait, after the click,
  // lasts until loading is over.
  await waitFor(isFree);
  fireEvent.click(button);
  await waitFor(isFree);
}

it("plays by itself from an early seek, stops at the trim's end, and then starts over", async () => {
  // StrictMode runs effects an extra time in development, so the counts at the end also show that
  // no second request or canvas is left behind.
  render(<GeneratedAudioWaveformCard {...kick} />, { wrapper: StrictMode });
  const slider = await readySlider("kick");
  await waitFor(() => expect(screen.getByRole("button").getAttribute("aria-disabled")).toBeNull());
  fireEvent.keyDown(slider, { key: "End" });
  // End goes to 6 s. A twentieth of the 4 s trim is 0.2, raised to the smallest step of 0.25, so
  // this lands on 5.75 before there is any audio.
  fireEvent.keyDown(slider, { key: "ArrowLeft" });
  await play("kick");
  expect(audios).toMatchObject([{ currentTime: 5.75, paused: false }]);

  // Moving just past the end at 6 s lets the card's own follow loop find that the trim is over.
  Object.assign(audios[0] ?? {}, { currentTime: 6.01 });
  await screen.findByRole("button", { name: "Play kick" });
  expect(audios[0]?.paused).toBe(true);
  await play("kick");
  expect(audios).toMatchObject([{ currentTime: 2, paused: false }]);
  // The second play caused no request, so the loaded audio was used again.
  expect(host.requests.map((it) => it.route)).toEqual([
    route("kick", "peaks"),
    route("kick", "audio"),
  ]);
  expect(document.querySelectorAll("canvas")).toHaveLength(1);
});

it("falls silent for another card, for its parent, and off screen, but starts for none of them", async () => {
  const cards = (active?: boolean) => (
    <>
      <GeneratedAudioWaveformCard {...kick} active={active} />
      <GeneratedAudioWaveformCard {...snare} />
    </>
  );
  const sounding = () => audios.map(({ paused }) => !paused);
  const { rerender } = render(cards(true));
  await readySlider("kick");
  // The card was rendered with active set to true, and that alone makes no sound.
  expect(sounding()).toEqual([]);
  await play("kick");
  await play("snare");
  // The two cards are linked only through the shared now-playing session, which silences the first
  // when the second claims it.
  expect(sounding()).toEqual([false, true]);
  await play("kick");
  rerender(cards(false));
  expect(sounding()).toEqual([false, false]);

  await play("snare");
  // Off screen the drawing goes, and the card's playback is destroyed with it.
  scroll(false);
  await waitFor(() => expect(sounding()).toEqual([false, false]));
  expect(document.querySelector("canvas")).toBeNull();
});

it("works the persistent player, hands it an early seek, and follows its time", async () => {
  const store = createPersistentPreviewStore(fakeNowPlaying());
  render(
    <PersistentPreviewContext value={store}>
      <GeneratedAudioWaveformCard {...kick} />
      <GeneratedAudioWaveformCard {...snare} />
    </PersistentPreviewContext>,
  );
  const sliders = [await readySlider("kick"), await readySlider("snare")] as const;
  fireEvent.keyDown(sliders[0], { key: "ArrowRight" });
  await play("kick");
  // One step from the start at 2 s is 2.25. It was made before the player had the track, so the
  // card kept it and passed it on with the first press.
  expect(store.getSnapshot()).toMatchObject({ track: kick, active: true, seek: { time: 2.25 } });
  store.report(1, { currentTime: 4.5 });
  // Only the card whose track is in the player follows the report; the other stays at its trim's
  // start.
  expect(sliders.map((slider) => slider.getAttribute("aria-valuenow"))).toEqual(["4.5", "2"]);
  expect(audios).toEqual([]);
});

it("says what is wrong with one card's trim or peaks, and leaves the others alone", async () => {
  host.answers[route("hat", "peaks")] = () => peaksFile(44_100);
  render(
    <>
      <GeneratedAudioWaveformCard {...kick} trim={{ startFrame: 5, endFrame: 5 }} />
      <GeneratedAudioWaveformCard {...previewTrack("hat")} />
      <GeneratedAudioWaveformCard {...snare} />
    </>,
  );
  // Bounds are checked while rendering, so this message is there at once, whereas the sample rate
  // is known only after the peaks arrive.
  screen.getByText("The generated audio card has invalid source or trim metadata.");
  expect(screen.getByRole("button", { name: "Play kick" })).toHaveProperty("disabled", true);
  await screen.findByText("The precomputed waveform sample rate does not match the audio.");
  await readySlider("snare");
});

it.each([
  { trouble: "no answer", heals: true, answer: () => Promise.reject(new TypeError("No network")) },
  { trouble: "a host that is not ready", heals: true, answer: () => refusal(503, "Not now.") },
  { trouble: "a broken transfer", heals: true, answer: () => new Response(brokenStream()) },
  { trouble: "missing peaks", heals: false, answer: () => refusal(404, "Not found") },
  { trouble: "damaged peaks", heals: false, answer: () => peaksFile(44_100) },
])("asks for its peaks again after $trouble: $heals", async ({ trouble, answer, heals }) => {
  stopTime();
  host.answers[route("kick", "peaks")] = answer;
  render(<GeneratedAudioWaveformCard {...kick} />);
  await passTime();
  // This is long enough for several retries at 2 s intervals, so the next check also shows that
  // messages do not pile up.
  await passTime(5000);
  // With no answer at all, the card leaves the message to the page.
  expect(screen.queryAllByRole("alert")).toHaveLength(trouble === "no answer" ? 0 : 1);

  host.answers[route("kick", "peaks")] = () => peaksFile();
  // One full retry pause passes, so a card that is still retrying is sure to ask again.
  await passTime(2000);
  expect(screen.queryAllByRole("alert")).toHaveLength(heals ? 0 : 1);
  expect(document.querySelectorAll("canvas")).toHaveLength(heals ? 1 : 0);
  // Neither success nor a lasting failure may leave a retry scheduled.
  expect(vi.getTimerCount()).toBe(0);
});

function brokenStream() {
  // The response itself succeeds and the error comes only when its body is read.
  return new ReadableStream({ pull: (stream) => stream.error(new TypeError("Connection lost")) });
}
