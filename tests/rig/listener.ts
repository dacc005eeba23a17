import type { Page } from "playwright-core";

/** Hears what a page plays, without a sound card. Attach it before the page is loaded. */
export async function listenTo(page: Page) {
  await page.addInitScript(EAR);
  return {
    /** The loudest pitch right now to the nearest 100 Hz, or null in silence. */
    pitch: () => page.evaluate<number | null>("ear.pitch()"),
    /** The highest swing right now, from 0 to 1. */
    level: () => page.evaluate<number>("ear.level()"),
    /** The highest swing since the page was loaded: for a sound that may be over already. */
    highestLevel: () => page.evaluate<number>("ear.highestLevel"),
    /** Every pitch that has held steady since the last call. */
    takePitches: () => page.evaluate<number[]>("ear.takePitches()"),
    /** The longest silence within the last two thirds of a second, in frames. */
    longestGap: () => page.evaluate<number>("ear.longestGap()"),
    pressMediaKey: (action: MediaSessionAction, details = {}) =>
      page.evaluate(`ear.mediaKeys.${action}(${JSON.stringify({ action, ...details })})`),
  };
}

// As text, because the test runner would rewrite a function with helpers that the page lacks.
const EAR = `(() => {
  const SILENCE = 0.002;
  const WINDOW = 2048;
  const taps = new Map();
  const connect = AudioNode.prototype.connect;
  AudioNode.prototype.connect = function (target, ...rest) {
    if (target instanceof AudioDestinationNode) {
      const { context } = this;
      const tap = (fftSize) => new AnalyserNode(context, { fftSize, smoothingTimeConstant: 0 });
      if (!taps.has(context)) taps.set(context, { now: tap(WINDOW), recent: tap(32768) });
      for (const analyser of Object.values(taps.get(context))) connect.call(this, analyser);
    }
    return connect.call(this, target, ...rest);
  };

  // Media elements are led through a context, so that they are heard too.
  let elements;
  const routed = new WeakSet();
  const play = HTMLMediaElement.prototype.play;
  HTMLMediaElement.prototype.play = function () {
    elements ??= new AudioContext();
    if (!routed.has(this)) elements.createMediaElementSource(this).connect(elements.destination);
    routed.add(this);
    return play.call(this);
  };

  const mediaKeys = {};
  const setActionHandler = MediaSession.prototype.setActionHandler;
  MediaSession.prototype.setActionHandler = function (action, handler) {
    mediaKeys[action] = handler;
    setActionHandler.call(this, action, handler);
  };

  function samplesOf(analyser) {
    const samples = new Float32Array(analyser.fftSize);
    analyser.getFloatTimeDomainData(samples);
    return samples;
  }
  const levelOf = ({ now }) => Math.max(...samplesOf(now).map(Math.abs));
  const loudest = () => [...taps.values()].sort((a, b) => levelOf(b) - levelOf(a))[0];
  const level = () => Math.max(0, ...[...taps.values()].map(levelOf));

  function pitch() {
    if (level() < SILENCE) return null;
    const { now } = loudest();
    const bins = new Float32Array(now.frequencyBinCount);
    now.getFloatFrequencyData(bins);
    const hertz = (bins.indexOf(Math.max(...bins)) * now.context.sampleRate) / WINDOW;
    return Math.round(hertz / 100) * 100;
  }

  // The edge of a sound has no pitch of its own, so only one that is heard thrice in a row counts.
  const pitches = new Set();
  let last = [];
  let lastTime;
  setInterval(() => {
    // While the audio thread waits for a core, the same edge would be heard again and again.
    const time = loudest()?.now.context.currentTime;
    if (time === lastTime) return;
    lastTime = time;
    ear.highestLevel = Math.max(ear.highestLevel, level());
    last = [pitch(), ...last].slice(0, 3);
    if (last.filter((heard) => heard !== null && heard === last[0]).length === 3) pitches.add(last[0]);
  }, 25);

  window.ear = {
    mediaKeys,
    level,
    highestLevel: 0,
    pitch,
    takePitches() {
      const heard = [...pitches];
      pitches.clear();
      return heard;
    },
    longestGap() {
      let [longest, gap] = [0, 0];
      for (const sample of samplesOf(loudest().recent)) {
        gap = Math.abs(sample) < SILENCE ? gap + 1 : 0;
        longest = Math.max(longest, gap);
      }
      return longest;
    },
  };
})()`;
