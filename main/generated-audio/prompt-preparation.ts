import { and, eq, ne } from "drizzle-orm";
import type { NewNotification } from "../../shared/notifications";
import { NOW } from "../db/clock";
import { unlessRefused } from "../frame/refusals";
import { createNotification } from "../services/notifications";
import type { HeldJobChange, PromptedKind, PromptedTypes, Settlement } from "./kind";
import { askAgain, mayAskAgain, replyText } from "./preparation";
import { type PreparedReply, parsePreparedReply } from "./prepared-reply";

const PARTIALLY_APPLIED: NewNotification = {
  level: "warning",
  title: "Prompt enhancement partially applied",
  message: "Tolmira kept what was usable from Qwen's reply and continued with the original prompt.",
};

const FAILED: NewNotification = {
  level: "error",
  title: "Prompt enhancement failed",
  message: "Tolmira continued with the original prompt.",
};

type PromptSettlement = Settlement<PromptedTypes> & { kind: PromptedKind };

/** Takes the reply's prompt, title and tags, or asks again, or goes on with the user's own words. */
export async function decidePrompt(
  kind: PromptedKind,
  ended: Settlement<PromptedTypes>,
): Promise<HeldJobChange> {
  const settlement = { ...ended, kind };
  const { preparation, variation } = ended;
  const text = replyText(preparation);
  const reply = text === null ? null : parsePreparedReply(kind, text);
  const prompt = unlessRefused(() =>
    kind.compilePrompt(reply?.prompt ?? "", kind.recipeFromRow(variation)),
  );

  if (reply && prompt) {
    await applyPrompt(settlement, prompt);
    await nameProject(settlement, reply);
    return { prompt, title: reply.title ?? undefined };
  }
  if (mayAskAgain(preparation)) {
    return { blockedByJobId: await askAgain(kind.id, ended) };
  }
  const salvaged = reply !== null && (await nameProject(settlement, reply));
  await createNotification(salvaged ? PARTIALLY_APPLIED : FAILED, { db: settlement.tx });
  return {};
}

async function applyPrompt({ kind, tx, variation }: PromptSettlement, compiledPrompt: string) {
  await tx
    .update(kind.variations)
    .set({ compiledPrompt, updatedAt: NOW })
    .where(eq(kind.variations.id, variation.id));
}

/**
 * Only a project's first variation names and tags it, and a title that the user typed stays.
 * Answers whether the reply had anything to offer for that.
 */
async function nameProject(
  { kind, tx, variation }: PromptSettlement,
  { title, tags }: PreparedReply,
) {
  if (variation.ordinal !== 1) return false;
  const { projects } = kind;
  if (title !== null) {
    await tx
      .update(projects)
      .set({ title, titleSource: "qwen", updatedAt: NOW })
      .where(and(eq(projects.id, variation.projectId), ne(projects.titleSource, "manual")));
  }
  await kind.tags?.link(tx, variation.projectId, tags);
  return title !== null || tags.length > 0;
}
