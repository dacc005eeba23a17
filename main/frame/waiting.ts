import { setAwakeTimeout } from "../../shared/awake-timeout";

/** A promise with the function that resolves it. */
export function deferred<Value = void>() {
  let resolve!: (value: Value) => void;
  const promise = new Promise<Value>((settle) => {
    resolve = settle;
  });
  return { promise, resolve };
}

/** Fails with `message` when the work hasn't ended in time. The work itself goes on. */
export async function withTimeLimit<Value>(work: Promise<Value>, limitMs: number, message: string) {
  let timer: NodeJS.Timeout | undefined;
  const limit = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error(message)), limitMs).unref();
  });
  return Promise.race([work, limit]).finally(() => clearTimeout(timer));
}

/** Aborts when `signal` does, and at the latest after that time. */
export function signalOrTimeout(signal: AbortSignal, limitMs: number) {
  // Not `AbortSignal.timeout`: inside `any`, Node may collect it before it fires.
  const patience = new AbortController();
  setAwakeTimeout(() => patience.abort(), limitMs);
  return AbortSignal.any([signal, patience.signal]);
}
