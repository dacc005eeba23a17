import { expect, it, vi } from "vitest";
import {
  createFeedbackSubmitter,
  type FeedbackFormValues,
  validateFeedbackForm,
} from "./feedback-submitter";

const FORM: FeedbackFormValues = { email: "  ", type: "bug", comment: "\nIt clicks.\n" };
const BAD_EMAIL = "Enter a valid email address.";

it.each<[Partial<FeedbackFormValues>, string | undefined]>([
  [{}, undefined],
  [{ email: " a@b..c ", comment: ` ${"x".repeat(5000)} ` }, undefined],
  [{ email: "a@b", type: "" }, BAD_EMAIL],
  [{ email: "a b@c.d" }, BAD_EMAIL],
  [{ email: `a@${".".repeat(1_000_000)}@` }, BAD_EMAIL],
  [{ type: "", comment: "" }, "Choose a feedback type."],
  [{ comment: " \n" }, "Add a comment before sending."],
  [{ comment: "x".repeat(5001) }, "Keep your comment to 5,000 characters or fewer."],
])("checks form %#", (change, message) => {
  expect(validateFeedbackForm({ ...FORM, ...change })).toBe(message);
});

it("sends one submission at a time, trimmed, and without an empty address", async () => {
  const send = vi.fn().mockRejectedValueOnce("away");
  const submit = createFeedbackSubmitter(send);
  const first = submit(FORM);
  expect(submit(FORM)).toBeUndefined();
  expect(await first).toEqual({ status: "failed", error: "away" });
  expect(await submit({ ...FORM, email: " a@b.c " })).toEqual({ status: "submitted" });
  expect(send.mock.calls).toStrictEqual([
    [{ type: "bug", comment: "It clicks." }],
    [{ email: "a@b.c", type: "bug", comment: "It clicks." }],
  ]);
});
