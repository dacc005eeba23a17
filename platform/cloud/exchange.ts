import type { IncomingHttpHeaders } from "node:http";

// What passes between the server and its two providers.

export type RequestKind =
  "account" | "balance" | "submission" | "result" | "image" | "models" | "interaction";

/** How the next request of a kind goes. Unless it is answered or redirected here, it is billed. */
export interface CloudFault {
  /** In place of the provider's own answer. A body that is no text or buffer is sent as JSON. */
  answer?: Answer;
  redirectTo?: string;
  /** Waits for `release`: before the answer, or halfway through its body. */
  hang?: "before" | "inside";
  /** Closes the connection there. */
  cut?: "before" | "inside";
  bytesPerSecond?: number;
  /** Of a submission: its result stays pending until `release`. */
  pending?: boolean;
  /** Of a submission: answers with the audio in place of an id. */
  audioAtOnce?: boolean;
  /** Of a submission or an interaction: the audio begins as it should, and is none. */
  undecodable?: boolean;
}

export interface Answer {
  status: number;
  type?: string;
  body?: unknown;
}

/** A line of the ledger. */
export interface BilledRequest {
  provider: "stability" | "gemini";
  key: string;
  path: string;
  fields: Record<string, unknown>;
  sourceAudio?: Buffer;
}

export interface Exchange {
  path: string;
  headers: IncomingHttpHeaders;
  body: Buffer;
  fault: CloudFault;
  /** Settles at the next `release`. */
  released: Promise<void>;
}

export interface Route {
  kind: RequestKind;
  method: "GET" | "POST";
  path: RegExp;
  answer(exchange: Exchange): Answer | Promise<Answer>;
}

/** Ends a route early with the provider's error. */
export class Refusal extends Error {
  constructor(readonly answer: Answer) {
    super(`Refused with ${answer.status}`);
  }
}
