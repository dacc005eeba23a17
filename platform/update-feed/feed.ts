import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { once } from "node:events";
import { createReadStream, statSync } from "node:fs";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { stringify } from "yaml";

const FOLDER = "/macos/arm64/";

/** Answers a request in the feed's place: slowly, wrongly, in part or never. */
export type Misbehaviour = (response: ServerResponse) => void;

/** The maker's update feed and feedback service on loopback, with a key made for this run. */
export class UpdateFeedServer {
  readonly feedback: unknown[] = [];
  /** Each is used up by the next request of its kind. */
  readonly next: { metadata?: Misbehaviour; archive?: Misbehaviour; feedback?: Misbehaviour } = {};
  /** What `latest-mac.yml` says. */
  metadata: Record<string, unknown> | undefined;
  onFeedback = (_submission: unknown) => {};

  readonly #keys = generateKeyPairSync("ed25519");
  readonly #server = createServer((request, response) => {
    this.#answer(request, response).catch(() => response.destroy());
  });
  #archive: { name: string; path: string } | undefined;

  static async start() {
    const feed = new UpdateFeedServer();
    await once(feed.#server.listen(0, "127.0.0.1"), "listening");
    return feed;
  }

  /** The environment in which the application uses this server. */
  get settings() {
    const origin = `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
    return {
      TOLMIRA_UPDATE_FEED_URL: origin,
      TOLMIRA_UPDATE_PUBLIC_KEY: this.#keys.publicKey
        .export({ format: "der", type: "spki" })
        .toString("base64"),
      TOLMIRA_FEEDBACK_URL: origin,
    };
  }

  async publish(version: string, archivePath: string, releaseNotes = "") {
    const hash = createHash("sha512");
    await pipeline(createReadStream(archivePath), hash);
    const sha512 = hash.read().toString("base64");
    const name = `Tolmira-${version}-arm64.zip`;
    this.#archive = { name, path: archivePath };
    this.metadata = {
      version,
      files: [{ url: name, sha512, size: statSync(archivePath).size }],
      releaseNotes,
      signature: sign(null, Buffer.from(`${version}\n${sha512}`), this.#keys.privateKey).toString(
        "base64",
      ),
    };
  }

  close() {
    this.#server.close().closeAllConnections();
  }

  async #answer(request: IncomingMessage, response: ServerResponse) {
    const route = `${request.method} ${request.url}`;
    if (route === `GET ${FOLDER}latest-mac.yml` && this.metadata) {
      if (!this.#misbehaves("metadata", response)) response.end(stringify(this.metadata));
    } else if (this.#archive && route === `GET ${FOLDER}${this.#archive.name}`) {
      if (!this.#misbehaves("archive", response))
        await pipeline(createReadStream(this.#archive.path), response);
    } else if (route === "POST /items/tolmira_feedback") {
      if (this.#misbehaves("feedback", response)) return;
      this.feedback.push(await json(request));
      this.onFeedback(this.feedback.at(-1));
      response.writeHead(204).end();
    } else response.writeHead(404).end();
  }

  #misbehaves(kind: keyof UpdateFeedServer["next"], response: ServerResponse) {
    const misbehave = this.next[kind];
    delete this.next[kind];
    misbehave?.(response);
    return misbehave !== undefined;
  }
}
