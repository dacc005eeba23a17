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
