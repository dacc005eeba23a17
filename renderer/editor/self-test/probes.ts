/*
 * Replaces the global `Worker`, `createBufferSource` and the two object URL functions with
 * versions that keep records and then do the real work. Records are changed in place, and each
 * change recomputes a whole snapshot and hands it to `onChange`. Workers are tied to scripts by
 * their URL, because the text of a blob is known only after an asynchronous read.
 */
import type { EditorSpikeProbeSnapshot } from "../../../shared/editor-spike";

/** A script that has all of these is the one that computes peaks. */
const PEAK_WORKER_WORDS = ["sourceFrameCount", "samplesPerPixel", "splitChannels"];

/** Counts the workers, audio sources and object addresses that the page makes from now on. */
export function installEditorSpikeProbes(onChange: (snapshot: EditorSpikeProbeSnapshot) => void) {
  // Entries stay after their URL is revoked, since a worker may outlive its URL and is still
  // looked up here.
  const urls = new Map<string, { active: boolean; isPeakWorker: boolean }>();
  const workers: { url: string; messages: number; errors: number; terminated: boolean }[] = [];
  const sources: { active: boolean; stopped: boolean; offset: number; delay: number }[] = [];
  let maxConcurrentAudioSources = 0;

  // Filters afresh each time, so a worker made before its script was read is counted, with its
  // earlier messages, as soon as the script is recognised.
  function report() {
    const peakWorkers = workers.filter(({ url }) => urls.get(url)?.isPeakWorker);
    const activeAudioSources = sources.filter(({ active }) => active).length;
    // A peak that later reports can't lower, even when all sources have ended.
    maxConcurrentAudioSources = Math.max(maxConcurrentAudioSources, activeAudioSources);
    onChange({
      workersCreated: peakWorkers.length,
      workersTerminated: peakWorkers.filter(({ terminated }) => terminated).length,
      workerMessages: peakWorkers.reduce((sum, { messages }) => sum + messages, 0),
      workerErrors: peakWorkers.reduce((sum, { errors }) => sum + errors, 0),
      activePeakObjectUrls: [...urls.values()].filter((it) => it.active && it.isPeakWorker).length,
      audioSourceStarts: sources.length,
      audioSourceStops: sources.filter(({ stopped }) => stopped).length,
      activeAudioSources,
      maxConcurrentAudioSources,
      lastAudioSourceOffsetSeconds: sources.at(-1)?.offset ?? -1,
      lastAudioSourceScheduleDelaySeconds: sources.at(-1)?.delay ?? -1,
    });
  }

  function change<Entry extends object>(entry: Entry, patch: Partial<Entry>) {
    Object.assign(entry, patch);
    report();
  }

  // The originals are kept for the wrappers to call and for `restore` to put back.
  const { Worker: RealWorker } = globalThis;
  const { createBufferSource } = BaseAudioContext.prototype;
  const { createObjectURL, revokeObjectURL } = URL;

  globalThis.Worker = class extends RealWorker {
    constructor(url: string | URL, options?: WorkerOptions) {
      super(url, options);
      const entry = { url: String(url), messages: 0, errors: 0, terminated: false };
      this.addEventListener("message", () => change(entry, { messages: entry.messages + 1 }));
      this.addEventListener("error", () => change(entry, { errors: entry.errors + 1 }));
      // Set on the instance, where it hides the inherited method. A flag is recorded, so
      // terminating twice still counts as one.
      this.terminate = () => {
        change(entry, { terminated: true });
        super.terminate();
      };
      workers.push(entry);
      report();
    }
  };

  BaseAudioContext.prototype.createBufferSource = function () {
    const source = createBufferSource.call(this);
    const { start, stop } = source;
    // The record is made on start, so a source that is created but never started isn't counted.
    source.start = (...args) => {
      const [when = 0, offset = 0] = args;
      // How far ahead of the context's clock the start lies: at time 2, a start at 2.5 gives 0.5.
      // A start without a time, or with one already past, gives 0.
      const delay = Math.max(0, when - this.currentTime);
      const entry = { active: true, stopped: false, offset, delay };
      source.addEventListener("ended", () => change(entry, { active: false }));
      source.stop = (...stopArgs) => {
        // Counts as inactive at once, without waiting for "ended". When that event follows, it
        // clears `active` again and leaves `stopped` as it is.
        change(entry, { active: false, stopped: true });
        stop.apply(source, stopArgs);
      };
      sources.push(entry);
      report();
      start.apply(source, args);
    };
    return source;
  };

  URL.createObjectURL = (object) => {
    const url = createObjectURL.call(URL, object);
    const entry = { active: true, isPeakWorker: false };
    urls.set(url, entry);
    // `createObjectURL` also takes objects that aren't blobs; those have no text to read and stay
    // unmarked.
    if (object instanceof Blob) {
      object.text().then(
        (text) =>
          change(entry, { isPeakWorker: PEAK_WORKER_WORDS.every((it) => text.includes(it)) }),
        // What can't be read can't be run as a worker either.
        () => {},
      );
    }
    return url;
  };

  URL.revokeObjectURL = (url) => {
    revokeObjectURL.call(URL, url);
    // A URL made before the probes were installed has no entry and is passed over.
    const entry = urls.get(url);
    if (entry) change(entry, { active: false });
  };

  // Gives the listener a first snapshot, with counts of 0 and -1 for the offset and delay of a
  // source that doesn't exist yet.
  report();
  return function restore() {
    globalThis.Worker = RealWorker;
    BaseAudioContext.prototype.createBufferSource = createBufferSource;
    Object.assign(URL, { createObjectURL, revokeObjectURL });
  };
}
