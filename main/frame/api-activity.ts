import type { NextFunction, Request, RequestHandler, Response } from "express";
import { sendShuttingDown } from "./http-errors";
import { signalOrTimeout } from "./waiting";

let accepting = true;
let activeOperations = 0;
const drainWaiters = new Set<() => void>();
let quiescing = new AbortController();

/** Counts a route's work until its promise settles, so that quitting waits for it. */
export function trackedAsyncHandler<Params = Request["params"]>(
  handler: (request: Request<Params>, response: Response, next: NextFunction) => unknown,
): RequestHandler<Params> {
  return (request, response, next) => {
    trackApiOperation(() => handler(request, response, next)).catch((error: unknown) => {
      if (error instanceof ApiQuiescingError) sendShuttingDown(response);
      else next(error);
    });
  };
}

export async function trackApiOperation<T>(operation: () => T | Promise<T>): Promise<T> {
  if (!accepting) throw new ApiQuiescingError();
  activeOperations += 1;
  try {
    return await operation();
  } finally {
    activeOperations -= 1;
    if (activeOperations === 0) {
      for (const drained of drainWaiters) drained();
      drainWaiters.clear();
    }
  }
}

/** For an operation that waits for somebody else's server: quitting must not wait with it. */
export function untilQuitOrTimeout(timeoutMs: number) {
  return signalOrTimeout(quiescing.signal, timeoutMs);
}

/** Refuses new work from now on, and completes when the running work has ended. */
export async function quiesceApiActivity(): Promise<void> {
  accepting = false;
  quiescing.abort();
  if (activeOperations > 0) await new Promise<void>((drained) => drainWaiters.add(drained));
}

export function resetApiActivity() {
  if (activeOperations > 0) throw new Error("Cannot reset API activity while requests are active");
  accepting = true;
  quiescing = new AbortController();
}

class ApiQuiescingError extends Error {
  override name = "ApiQuiescingError";

  constructor() {
    super("Tolmira is shutting down");
  }
}
