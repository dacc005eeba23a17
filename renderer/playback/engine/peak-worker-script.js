// @ts-nocheck
// Runs on the worker's thread. It is shipped as text, so it can import nothing.

/** Between two turns the worker reads its messages, and so sees a cancellation. */
const BINS_PER_TURN = 128;

/**
 * Keeps the jobs that still have bins to fill, by id. Deleting an entry is what stops a job,
 * because runTurn looks itself up here before it does any work.
 */
const jobs = new Map();

self.onmessage = ({ data: request }) => {
  if (request?.type === "cancel") {
    jobs.delete(request.id);
    return;
  }
  try {
    const job = createJob(request ?? {});
    // Registered only after every check in createJob has passed, so a refused request leaves no
    // entry behind.
    jobs.set(job.id, job);
    runTurn(job);
  } catch (error) {
    postFailure(request?.id ?? "", error);
  }
};

function createJob(request) {
  const { id, channels, sourceFrameCount, sampleRate, samplesPerPixel, bits, splitChannels } =
    request;
  const isAtLeast = (value, minimum) => Number.isSafeInteger(value) && value >= minimum;
  demand(!jobs.has(id), "A peak job with this id already exists");
  demand(typeof id === "string" && id !== "", "id is required");
  demand(Array.isArray(channels) && channels.length > 0, "channels are required");
  demand(isAtLeast(sourceFrameCount, 0), "sourceFrameCount is invalid");
  demand(isAtLeast(sampleRate, 1), "sampleRate is invalid");
  demand(isAtLeast(samplesPerPixel, 1), "samplesPerPixel is invalid");
  demand(bits === 8 || bits === 16, "bits is invalid");
  demand(typeof splitChannels === "boolean", "splitChannels is invalid");
  demand(
    channels.every((buffer) => buffer instanceof ArrayBuffer),
    "channel data is invalid",
  );
  const inputs = channels.map((buffer) => new Float32Array(buffer));
  demand(
    inputs.every((samples) => samples.length >= sourceFrameCount),
    "A channel is shorter than sourceFrameCount",
  );

  // Rounded up so that left-over frames get a bin: 5 frames at 2 per pixel make 3 bins, the last
  // with one frame.
  const binCount = Math.ceil(sourceFrameCount / samplesPerPixel);
  // Each mix lists the inputs averaged into one output: left and right give [[left], [right]] when
  // split and [[left, right]] when not.
  const mixes = splitChannels ? inputs.map((samples) => [samples]) : [inputs];
  const outputs = mixes.map((mix) => ({
    mix,
    pairs: new (bits === 8 ? Int8Array : Int16Array)(binCount * 2),
  }));
  return { id, sampleRate, sourceFrameCount, samplesPerPixel, bits, binCount, outputs, nextBin: 0 };
}

function runTurn(job) {
  // Compares the job itself and not just its id, so a timer left by a cancelled job cannot carry
  // on under a newer job with that id.
  if (jobs.get(job.id) !== job) return;
  const { id, sampleRate, sourceFrameCount, samplesPerPixel, bits, binCount, outputs } = job;
  try {
    const endBin = Math.min(binCount, job.nextBin + BINS_PER_TURN);
    for (; job.nextBin < endBin; job.nextBin++) {
      for (const output of outputs) fillBin(job, output);
    }
    // 300 bins take three turns of 128, 128 and 44.
    if (endBin < binCount) {
      setTimeout(() => runTurn(job), 0);
      return;
    }
    jobs.delete(id);
    const data = outputs.map(({ pairs }) => pairs.buffer);
    // The second argument hands the pair buffers over without copying; they are empty here
    // afterwards.
    self.postMessage({ id, sampleRate, sourceFrameCount, samplesPerPixel, bits, data }, data);
  } catch (error) {
    jobs.delete(id);
    postFailure(id, error);
  }
}

function fillBin({ nextBin: bin, samplesPerPixel, sourceFrameCount, bits }, { mix, pairs }) {
  const endFrame = Math.min(sourceFrameCount, (bin + 1) * samplesPerPixel);
  let least = Infinity;
  let greatest = -Infinity;
  // A bin below binCount has at least one frame, so the infinities are replaced before they reach
  // quantize.
  for (let frame = bin * samplesPerPixel; frame < endFrame; frame++) {
    let sum = 0;
    for (const samples of mix) sum += samples[frame];
    least = Math.min(least, sum / mix.length);
    greatest = Math.max(greatest, sum / mix.length);
  }
  pairs[bin * 2] = quantize(least, bits);
  pairs[bin * 2 + 1] = quantize(greatest, bits);
}

/**
 * The two signs scale differently because a signed integer reaches one step further down. With 8
 * bits, -1 gives -128, 1 gives 127 and 0.5 gives 63 (63.5 cut towards zero); a sample of 2 gives
 * 254 and is held at 127.
 */
function quantize(value, bits) {
  const limit = 2 ** (bits - 1);
  const scaled = Math.trunc(value * (value < 0 ? limit : limit - 1));
  return Math.max(-limit, Math.min(limit - 1, scaled));
}

function demand(condition, message) {
  if (!condition) throw new Error(message);
}

function postFailure(id, error) {
  self.postMessage({ id, error: error?.message || String(error) });
}
