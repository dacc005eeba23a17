import { clamp } from "../../../shared/clamp";

const WINDOW_MS = 10_000;

/** Measures how fast bytes arrive, over the last ten seconds. */
export class DownloadTransfer {
  readonly #now: () => number;
  #buckets: { second: number; bytes: number }[] = [];
  #startedAt: number;

  constructor({ now = () => performance.now() }: { now?: () => number } = {}) {
    this.#now = now;
    this.#startedAt = now();
  }

  reset() {
    this.#buckets = [];
    this.#startedAt = this.#now();
  }

  received(bytes: number) {
    const now = this.#now();
    this.#prune(now);
    const second = Math.floor(now / 1000);
    const last = this.#buckets.at(-1);
    if (last?.second === second) last.bytes += bytes;
    else this.#buckets.push({ second, bytes });
  }

  bytesPerSecond() {
    const now = this.#now();
    this.#prune(now);
    const bytes = this.#buckets.reduce((sum, bucket) => sum + bucket.bytes, 0);
    // At least a second, or the first chunk after a reset would promise a fantastic speed.
    const seconds = clamp(now - this.#startedAt, 1000, WINDOW_MS) / 1000;
    return Math.round(bytes / seconds);
  }

  #prune(now: number) {
    const lastSecondOutside = Math.floor((now - WINDOW_MS) / 1000);
    this.#buckets = this.#buckets.filter((bucket) => bucket.second > lastSecondOutside);
  }
}

/** A request function that reports the body bytes of successful answers as they are read. */
export function trackDownloadTransfer(
  baseFetch: typeof fetch,
  onBytes: (count: number) => void,
): typeof fetch {
  return async (input, init) => {
    const response = await baseFetch(input, init);
    if (!response.ok || !response.body) return response;
    const counter = new TransformStream<Uint8Array, Uint8Array>({
      transform(chunk, controller) {
        onBytes(chunk.byteLength);
        controller.enqueue(chunk);
      },
    });
    // A built response has no address, and the Hub client takes the file's from there.
    return Object.defineProperties(new Response(response.body.pipeThrough(counter), response), {
      url: { value: response.url },
      redirected: { value: response.redirected },
      type: { value: response.type },
    });
  };
}
