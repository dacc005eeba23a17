/*
 * Turns raw channel samples into a PeakStore by way of a worker started from the script's text. A
 * request is checked, its buffers are handed to the worker, and its promise waits in a map under
 * the request's id until an answer, a cancellation or a failure takes it out. An error reported
 * for one job rejects that job alone, while a crash or an unreadable message ends the worker and
 * rejects all that wait. After that the client stays terminated and refuses new requests.
 */
import { isRecord } from "../../../shared/guards";
import { type PeakBits, requirePeakBits } from "../../../shared/peaks/peak-channels";
import { PeakStore, type PeakStoreInit } from "../../../shared/peaks/peak-store";
import {
  requireNonNegativeSafeInteger,
  requirePositiveSafeInteger,
} from "../../../shared/peaks/safe-integers";
import PEAK_WORKER_SOURCE from "./peak-worker-script.js?raw";

export interface PeakWorkerRequest {
  id: string;
  /** 32-bit float samples. They are given away: never pass an AudioBuffer's own memory. */
  channels: ArrayBuffer[];
  /**
   * Frames to read from each channel; a buffer may hold more, but not fewer.
   */
  sourceFrameCount: number;
  sampleRate: number;
  /**
   * Frames summarised by one pair of least and greatest values.
   */
  samplesPerPixel: number;
  bits: PeakBits;
  /** False gives one channel, made of the mean of all. */
  splitChannels: boolean;
}

/** Computes peaks on another thread, for decoded audio that came without a peaks file. */
interface PeakWorkerClient {
  generate(request: PeakWorkerRequest): Promise<PeakStore>;
  cancel(id: string): void;
  isTerminated(): boolean;
  terminate(): void;
}

/**
 * The part of Worker that the client touches, so a plain object with these members can take its
 * place.
 */
export type PeakWorker = Pick<
  Worker,
  "postMessage" | "terminate" | "onmessage" | "onmessageerror" | "onerror"
>;

/**
 * A failed start does not throw: the caller gets a client whose generate rejects, and so meets the
 * failure where it already handles others.
 */
export function createPeakWorkerClient({ startWorker = startFromText } = {}): PeakWorkerClient {
  try {
    return new ConnectedClient(startWorker(PEAK_WORKER_SOURCE));
  } catch (error) {
    console.warn("[peaks] The peak worker could not be created.", error);
    return {
      generate: () => Promise.reject(new Error("Peak worker creation failed")),
      cancel() {},
      isTerminated: () => false,
      terminate() {},
    };
  }
}

/** The content policy allows workers from blob addresses only. */
function startFromText(source: string): PeakWorker {
  const url = URL.createObjectURL(new Blob([source], { type: "text/javascript" }));
  try {
    return new Worker(url);
  } finally {
    // In a finally block so that the address is released even when the constructor throws.
    URL.revokeObjectURL(url);
  }
}

class ConnectedClient implements PeakWorkerClient {
  readonly #worker: PeakWorker;
  /**
   * The callbacks of each job that is still waiting. Whoever removes an entry has to settle its
   * promise.
   */
  readonly #pending = new Map<
    string,
    { resolve(peaks: PeakStore): void; reject(why: unknown): void }
  >();
  #terminated = false;

  constructor(worker: PeakWorker) {
    this.#worker = worker;
    worker.onmessage = ({ data }) => this.#receive(data);
    worker.onerror = ({ error, message }) =>
      this.#fail(error ?? new Error(message || "Peak worker crashed"));
    worker.onmessageerror = () => this.#fail(new Error("Peak worker message could not be decoded"));
  }

  generate(request: PeakWorkerRequest) {
    // Whatever is thrown inside this callback becomes a rejection, so callers never have to catch
    // a synchronous error.
    return new Promise<PeakStore>((resolve, reject) => {
      if (this.#terminated) throw new Error("Peak worker terminated");
      validatePeakWorkerRequest(request);
      // A second entry under the same id would overwrite the first one's callbacks and leave its
      // promise waiting for good.
      if (this.#pending.has(request.id)) {
        throw new Error(`Peak worker request ${request.id} already exists`);
      }
      // Transferring detaches the caller's buffers. It comes before the entry is stored, so a post
      // that throws, as for a buffer already detached, leaves nothing pending.
      this.#worker.postMessage(request, request.channels);
      this.#pending.set(request.id, { resolve, reject });
    });
  }

  cancel(id: string) {
    // An id that is unknown or already settled ends here, and the worker is not told.
    const job = this.#take(id);
    if (!job) return;
    job.reject(new Error("Peak generation cancelled"));
    this.#worker.postMessage({ type: "cancel", id });
  }

  isTerminated() {
    return this.#terminated;
  }

  terminate() {
    this.#fail(new Error("Peak worker terminated"));
  }

  #take(id: string) {
    const job = this.#pending.get(id);
    this.#pending.delete(id);
    return job;
  }

  #receive(answer: unknown) {
    if (!isRecord(answer) || typeof answer.id !== "string") {
      // Without an id the answer cannot be matched to a job, so no waiting promise could be
      // trusted to settle.
      return this.#fail(new Error("Peak worker returned an invalid result"));
    }
    // May be undefined, as when a job was cancelled while its answer was on the way. The answer is
    // then dropped without being parsed.
    const job = this.#take(answer.id);
    try {
      job?.resolve(parseAnswer(answer));
    } catch (error) {
      job?.reject(error);
    }
  }

  #fail(error: unknown) {
    if (this.#terminated) return;
    // Set before anything else so that a later failure or terminate call changes nothing: the
    // first error is the one that jobs are rejected with.
    this.#terminated = true;
    this.#worker.terminate();
    for (const { reject } of this.#pending.values()) reject(error);
    this.#pending.clear();
  }
}

function parseAnswer({ error, data, ...answer }: Record<string, unknown>) {
  if (error !== undefined) throw new Error(String(error));
  const { sampleRate, sourceFrameCount, samplesPerPixel, bits } = answer;
  const numbers = { sampleRate, sourceFrameCount, samplesPerPixel, bits };
  // Catches fields that are missing altogether, before any view is made on the data.
  if (!Array.isArray(data) || Object.values(numbers).includes(undefined)) {
    throw new Error("Peak worker returned an incomplete result");
  }
  // These are views on the transferred bytes, not copies, and bits has to match the width the
  // worker wrote them with.
  const channels = data.map((buffer) =>
    bits === 8 ? new Int8Array(buffer) : new Int16Array(buffer),
  );
  // The store checks each of the numbers.
  return new PeakStore({ ...(numbers as Omit<PeakStoreInit, "data">), data: channels });
}

/**
 * Runs before the transfer, so a refused request leaves the caller's buffers intact.
 */
function validatePeakWorkerRequest(request: PeakWorkerRequest) {
  const { id, channels, sourceFrameCount, splitChannels } = request;
  if (!id) throw new Error("Peak worker request id is required");
  if (channels.length === 0) throw new RangeError("At least one channel is required");
  requireNonNegativeSafeInteger(sourceFrameCount, "sourceFrameCount");
  requirePositiveSafeInteger(request.sampleRate, "sampleRate");
  requirePositiveSafeInteger(request.samplesPerPixel, "samplesPerPixel");
  requirePeakBits(request.bits);
  if (typeof splitChannels !== "boolean") throw new TypeError("splitChannels must be a boolean");
  // Five frames need 20 bytes. A count can be a safe integer while its bytes are not: 2 ** 52
  // frames would need 2 ** 54.
  const channelBytes = sourceFrameCount * Float32Array.BYTES_PER_ELEMENT;
  if (!Number.isSafeInteger(channelBytes)) {
    throw new RangeError("sourceFrameCount exceeds transferable channel limits");
  }
  if (
    !channels.every((bytes) => bytes instanceof ArrayBuffer && bytes.byteLength >= channelBytes)
  ) {
    throw new RangeError("Every channel must contain sourceFrameCount float samples");
  }
}
