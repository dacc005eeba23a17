/*
 * Checks how the timeline engine schedules clips, keeps its clock, loops and mixes, using a fake
 * audio context whose time moves only through advance. A test sets tracks, starts playback and
 * then reads what is sounding and the engine's position. Start entries read as context time,
 * offset into the buffer and, when not looping, length, all in seconds. The fake clock begins at
 * 100, which keeps context time apart from timeline time.
 */
import { expect, it } from "vitest";
import { fakeAudioContext } from "../testing/fake-audio-context";
import { timelineSamplesPerPixel } from "./editor-audio-context";
import {
  createTimelineAudioEngine,
  type TimelineClip,
  type TimelineTrack,
} from "./timeline-engine";

/** One clip of ten seconds at 1000 Hz. */
function track(id: string, clip: Partial<TimelineClip> = {}): TimelineTrack {
  const lengths = { sourceDurationSamples: 10_000, durationSamples: 10_000 };
  const place = { startSample: 0, offsetSamples: 0 };
  // The engine only asks whether a buffer is there and passes it on, so an empty object will do.
  const audio = { audioBuffer: {} as AudioBuffer, sampleRate: 1000, gain: 1 };
  const clips = [{ id, name: id, ...lengths, ...place, ...audio, ...clip }];
  return { id, name: id, muted: false, soloed: false, volume: 1, pan: 0, clips };
}

function engineWith(...tracks: TimelineTrack[]) {
  const audio = fakeAudioContext();
  const engine = createTimelineAudioEngine(audio.context);
  engine.setTracks(tracks);
  return { engine, ...audio };
}

it("schedules of each clip what lies between start and end, and holds the clock at the end", () => {
  const { engine, sounding, advance } = engineWith(
    track("running", { offsetSamples: 500 }),
    track("later", { startSample: 4000, offsetSamples: 250 }),
    track("too late", { startSample: 5000 }),
    track("not decoded", { audioBuffer: undefined }),
  );
  // The first clip is entered 2 s in, at 0.5 + 2 = 2.5 of its buffer, for 3 s. The second begins
  // at 4, so it starts at 102 and has 1 s left. The third begins exactly at the end and gets no
  // source.
  engine.play(2, 5);
  expect(sounding().map(({ started }) => started)).toEqual([
    [100, 2.5, 3],
    [102, 0.25, 1],
  ]);
  advance(1);
  // Seeking while playing leaves the running clock alone, so the position is still 2 + 1.
  engine.seek(9);
  expect(engine.getCurrentTime()).toBe(3);
  advance(60);
  engine.pause();
  expect([engine.getCurrentTime(), sounding()]).toEqual([5, []]);
});

it("wraps the clock into the loop, and runs to the loop's end once looping is off", () => {
  const { engine, sounding, advance } = engineWith(track("a", { offsetSamples: 500 }));
  // The bounds are given backwards on purpose: the loop runs from 1 to 3, and the clip's offset of
  // 0.5 moves that to 1.5 and 3.5 in the buffer.
  engine.setLoop(true, 3, 1);
  engine.play(0);
  expect(sounding()).toMatchObject([
    { started: [100, 0.5], loop: true, loopStart: 1.5, loopEnd: 3.5 },
  ]);
  const times = [0.5, 2, 1, 2.5].map((seconds) => {
    advance(seconds);
    return engine.getCurrentTime();
  });
  // After 3.5 s the clock reads 1 + (2.5 % 2) = 1.5, and after 6 s it reads 1 + (5 % 2) = 2.
  expect(times).toEqual([0.5, 2.5, 1.5, 2]);

  engine.setLoop(false, 1, 3);
  // Playback starts again from position 2 with one second to go, at offset 2 + 0.5.
  expect(sounding()).toMatchObject([{ started: [106, 2.5, 1], loop: false }]);
  advance(5);
  expect(engine.getCurrentTime()).toBe(3);
});

it("keeps its clock and its end when looping is switched off without a region", () => {
  const { engine, advance } = engineWith(track("a"));
  engine.play(2, 5);
  advance(1);
  // An empty region offers no new end, so the 5 given to play still holds.
  engine.setLoop(false, 0, 0);
  advance(1);
  expect(engine.getCurrentTime()).toBe(4);
  advance(9);
  expect(engine.getCurrentTime()).toBe(5);
});

it("mixes tracks by volume, solo and mute, and is stopped by other tracks", () => {
  const { engine, sounding } = engineWith();
  function levelsWith(change: Partial<TimelineTrack>) {
    engine.setTracks([{ ...track("a", { gain: 0.5 }), volume: 0.5, ...change }, track("b")]);
    engine.play(0);
    return sounding().map(({ level }) => level);
  }
  expect(levelsWith({})).toEqual([0.25, 1]);
  // Mute wins over solo on the same track, yet its solo still keeps the other track out.
  expect(levelsWith({ soloed: true, muted: true })).toEqual([]);
  expect(levelsWith({ soloed: true })).toEqual([0.25]);
  engine.setTracks([track("b")]);
  expect([engine.isPlaying(), sounding()]).toEqual([false, []]);
});

it("zooms a timeline to one peak per pixel", () => {
  // 256 * 48000 / 44100 is about 278.6, expected as a whole number.
  expect(timelineSamplesPerPixel({ scale: 256, sample_rate: 44_100 }, 48_000)).toBe(279);
});
