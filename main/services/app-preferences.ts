import { eq } from "drizzle-orm";
import { getDb } from "../db/database";
import { appPreferences } from "../db/schema";

type AppPreferences = Omit<typeof appPreferences.$inferSelect, "id">;

const THE_ROW = eq(appPreferences.id, 1);

/** The one preferences row. Each service has its own sentence for the day it is missing. */
export async function readAppPreferences(): Promise<AppPreferences | undefined> {
  const [row] = await getDb().select().from(appPreferences).where(THE_ROW);
  return row;
}

/** False when the row is missing. */
export async function saveAppPreferences(values: Partial<AppPreferences>): Promise<boolean> {
  const saved = await getDb()
    .update(appPreferences)
    .set(values)
    .where(THE_ROW)
    .returning({ id: appPreferences.id });
  return saved.length === 1;
}
