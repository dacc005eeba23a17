/*
 * Fetches the feed's metadata and archive, and hands the archive on for installing once its size
 * and digest match the offer. A successful `check` stores that offer in the closure, and
 * `download` and `install` both need it. Bytes flow from the answer through `meter`, or through
 * `verifier`, which builds on it, so a wrong or endless answer fails the pipeline it runs in.
 */
import { createHash } from "node:crypto";
import { createReadStream, createWriteStream } from "node:fs";
import { mkdir, rm } from "node:fs/promises";
import { get as getPlain, type IncomingMessage } from "node:http";
import { get as getSecure } from "node:https";
import { dirname } from "node:path";
import { Transform } from "node:stream";
import { text } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { parse } from "yaml";
import { MIB } from "../../../shared/byte-units";
import type { UpdateFeed } from "../maker-services";
import type { UpdateDriver } from "./update-controller";
import { parseUpdateOffer, type UpdateOffer } from "./update-metadata";

export interface FeedDriverOptions {
  feed: UpdateFeed;
  version: string;
  /** Its folder is the driver's alone. */
  archivePath: string;
  /** Gets an archive that has just been verified. */
  installArchive(archivePath: string): Promise<void>;
  /**
   * For the whole check, body included.
   */
  checkLimitMs?: number;
  /**
   * For a pause between bytes, not for the whole transfer: a slow download may go on.
   */
  silenceLimitMs?: number;
}

const MAX_METADATA_BYTES = MIB;

export function createFeedDriver({
  feed,
  version,
  archivePath,
  installArchive,
  checkLimitMs = 15_000,
  silenceLimitMs = 60_000,
}: FeedDriverOptions): UpdateDriver {
  let offer: UpdateOffer | null = null;

  function requireOffer() {
    if (!offer) throw new Error("No update is on offer");
    return offer;
  }

  return {
    async check() {
      // Cleared first, so that a failed check leaves no earlier offer to download.
      offer = null;
      const answer = await fetchFile(
        new URL("latest-mac.yml", feed.baseUrl),
        AbortSignal.timeout(checkLimitMs),
        silenceLimitMs,
      );
      const metadata = await pipeline(answer, meter(MAX_METADATA_BYTES), text);
      offer = parseUpdateOffer(parse(metadata, { logLevel: "error" }), version, feed);
      return offer?.release ?? null;
    },

    async download(signal, progress) {
      const wanted = requireOffer();
      try {
        await mkdir(dirname(archivePath), { recursive: true, mode: 0o700 });
        const answer = await fetchFile(wanted.archiveUrl, signal, silenceLimitMs);
        const file = createWriteStream(archivePath, { mode: 0o600, highWaterMark: MIB });
        // Completes only after the verifier's final test, so a wrong archive ends in the `catch`
        // below.
        await pipeline(answer, verifier(wanted, progress), file, { signal });
        // An abort may come just after the last byte, when the pipeline has already succeeded. The
        // archive must go then too.
        signal.throwIfAborted();
      } catch (error) {
        await rm(dirname(archivePath), { recursive: true, force: true });
        throw error;
      }
    },

    // Nobody reads the verifier's output here, so `resume` discards it. Otherwise the stream would
    // stall once its buffer was full.
    async install() {
      // The archive may have lain on the disk for days.
      await pipeline(createReadStream(archivePath), verifier(requireOffer()).resume());
      await installArchive(archivePath);
    },
  };
}

/** Follows no redirect. */
function fetchFile(url: URL, signal: AbortSignal, silenceLimitMs: number) {
  return new Promise<IncomingMessage>((resolve, reject) => {
    const get = url.protocol === "https:" ? getSecure : getPlain;
    const request = get(url, { signal, timeout: silenceLimitMs, agent: false }, (answer) => {
      // Resolves when the headers are in. The caller must still read the body, and later failures
      // reach it through that stream.
      if (answer.statusCode === 200) resolve(answer);
      else request.destroy(new Error(`The update feed answered ${answer.statusCode}`));
    });
    // Node only announces a timeout. Destroying the request is what ends it.
    request
      .on("error", reject)
      .on("timeout", () => request.destroy(new Error("The update feed fell silent")));
  });
}

/** Passes an archive on, and fails unless it is the offered one. */
function verifier(
  { release, sha512 }: UpdateOffer,
  progress: (percent: number) => void = () => {},
) {
  const hash = createHash("sha512");
  let received = 0;
  return meter(release.bytes, {
    see(chunk) {
      hash.update(chunk);
      received += chunk.length;
      // Stays within 100, since `meter` refuses surplus bytes before it calls `see`. With 50 of
      // 200 bytes it reports 25.
      progress((100 * received) / release.bytes);
    },
    // Runs once, at the end: a hash gives its digest a single time, so each pass needs a new
    // verifier.
    isRight: () => received === release.bytes && hash.digest("base64") === sha512,
  });
}

/** Stops at the first byte too many. */
function meter(
  maxBytes: number,
  { see = (_chunk: Buffer) => {}, isRight = (): boolean => true } = {},
) {
  let bytes = 0;
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      bytes += chunk.length;
      // Tested before the chunk is passed on. With a limit of 10 and chunks of 6 and 5 bytes, the
      // second is neither seen nor written.
      if (bytes > maxBytes)
        return done(new Error(`The update feed sent more than ${maxBytes} bytes`));
      see(chunk);
      done(null, chunk);
    },
    // Comes after the last chunk, and so catches an archive that is too short.
    flush: (done) =>
      done(isRight() ? null : new Error("The update archive is not the one that was offered")),
  });
}
