import { AsyncLocalStorage } from "node:async_hooks";
import { PGlite, type PGliteOptions, type Transaction } from "@electric-sql/pglite";
import { vector } from "@electric-sql/pglite-pgvector";

interface EngineOptions extends PGliteOptions {
  /**
   * The running engine has given up, as it does when a commit meets a full disk. It doesn't recover
   * in this process, and the next query would spin forever.
   */
  onCrash?: (error: Error) => void;
  pageCache?: string;
}

// The engine clears all of its shared memory as it starts, and the default of 128 MB for pages made
// that half of the time it takes to open. The system's own file cache stands behind this one.
const PAGE_CACHE = "8MB";

/** By default there is room for the locks of 128 processes. Ours is alone, and may hold 3,500. */
const FEW_PROCESSES = [
  "max_connections=4",
  "max_wal_senders=0",
  "autovacuum_worker_slots=1",
  "max_locks_per_transaction=512",
];

// Anchored, because the log also quotes the user's text: later in a line, or in an indented one.
const FATAL_LOG_LINE = /^[\d-]+ [\d:.]+ \S+ \[\d+\] (?:FATAL|PANIC): +(.+)/;

const enclosingTransaction = new AsyncLocalStorage<{ engine: Engine; open: boolean }>();

/**
 * The embedded PostgreSQL. It has one connection, so a query on the outer handle from inside a
 * transaction would wait for the transaction, which waits for the query, and every later caller
 * would queue up behind the two. This engine refuses that query; all others wait their turn.
 */
export class Engine extends PGlite {
  /** Why the engine gave up, in its own words. What it throws then says no more than "Aborted()". */
  fatalReason?: string;

  constructor({
    onCrash,
    pageCache = PAGE_CACHE,
    startParams = PGlite.defaultStartParams,
    ...options
  }: EngineOptions = {}) {
    const settings = [`shared_buffers=${pageCache}`, ...FEW_PROCESSES];
    super({
      ...options,
      startParams: [...startParams, ...settings.flatMap((setting) => ["-c", setting])],
      extensions: { vector },
      onStderr: (line) => {
        const reason = FATAL_LOG_LINE.exec(line)?.[1];
        if (reason) this.fatalReason = reason;
        if (reason && this.ready) onCrash?.(new Error(`PGlite stopped: ${reason}`));
        return false;
      },
    });
  }

  override transaction<T>(work: (tx: Transaction) => Promise<T>): Promise<T> {
    return super.transaction(async (tx) => {
      const mark = { engine: this, open: true };
      try {
        return await enclosingTransaction.run(mark, work, tx);
      } finally {
        // A timer that the work has set inherits the mark, and is free to query when it fires.
        mark.open = false;
      }
    });
  }

  /** Every query, script and transaction of the outer handle takes its turn here. */
  override async _runExclusiveTransaction<T>(work: () => Promise<T>): Promise<T> {
    const mark = enclosingTransaction.getStore();
    if (mark?.open && mark.engine === this) {
      throw new Error("The outer database handle was used inside a transaction. Pass on its `tx`.");
    }
    return super._runExclusiveTransaction(work);
  }
}

/** Closes an engine that `failure` has made useless, and returns the error to raise for it. */
export async function closeAfterFailure(engine: Engine, failure: unknown, bothFailed: string) {
  try {
    if (!engine.closed) await engine.close();
    return failure;
  } catch (closeFailure) {
    return new AggregateError([failure, closeFailure], bothFailed);
  }
}
