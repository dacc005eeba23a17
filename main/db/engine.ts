import { AsyncLocalStorage } from "node:async_hooks";
import { PGlite, type PGliteOptions, type Transaction } from "@electric-sql/pglite";
import { vector } from "@electric-sql/pglite-pgvector";

const enclosingTransaction = new AsyncLocalStorage<{ engine: Engine; open: boolean }>();

/**
 * The embedded PostgreSQL. It has one connection, so a query on the outer handle from inside a
 * transaction would wait for the transaction, which waits for the query, and every later caller
 * would queue up behind the two. This engine refuses that query; all others wait their turn.
 */
export class Engine extends PGlite {
  constructor(options: PGliteOptions = {}) {
    super({ ...options, extensions: { vector } });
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
