import { sql } from "drizzle-orm";

/** The database's clock. The queue is ordered by it, and it counts finer than a `Date`. */
export const NOW = sql`now()`;
