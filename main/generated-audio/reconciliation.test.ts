import { writeFileSync } from "node:fs";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { useTestDatabase } from "../db/testing/test-database";
import { requireInferenceJob } from "../inference/jobs/job-store";
import { waveBytes } from "../inference/testing/wave-bytes";
import { clearNotifications, listNotifications } from "../services/notifications";
import { privateDataHome } from "../storage/testing/private-data-home";
import { renameProject } from "./project-edits";
import { reconcileAllWorkflows, reconcileJob } from "./reconciliation";
import { SOUND_FX_KIND } from "./sound-fx/sound-fx-projects";
import { soundFxTags } from "./tags";
import {
  finishedTake,
  type JobColumns,
  KINDS,
  projectOf,
  storedTake,
} from "./testing/stored-takes";
import { TONE_KIND } from "./tones/tone-projects";

useTestDatabase();
beforeEach(() => privateDataHome());

const USABLE = { title: "Night Keys", prompt: "soft keys", tags: ["Warm", "keys"] };
const answered = (reply: object, attempt = 0): JobColumns => ({
  status: "completed",
  result: { text: JSON.stringify(reply) },
  attempt,
});

const RELEASED_AS_IT_WAS = {
  status: "queued",
  heldBy: "nobody",
  rewritten: false,
  title: "Draft",
  tagged: false,
  notices: [] as string[],
};
const FAILED = ["error: Prompt enhancement failed"];
const PARTIAL = ["warning: Prompt enhancement partially applied"];

interface End {
  when: string;
  preparation: JobColumns;
  job?: JobColumns;
  second?: boolean;
  renamed?: boolean;
  outcome: Partial<typeof RELEASED_AS_IT_WAS>;
}

const ENDS: End[] = [
  { when: "it still runs", preparation: { status: "running" }, outcome: { heldBy: "the same" } },
  {
    when: "the reply is usable",
    preparation: answered(USABLE),
    outcome: { rewritten: true, title: "Night Keys", tagged: true },
  },
  {
    when: "the user has typed a title",
    preparation: answered(USABLE),
    renamed: true,
    outcome: { rewritten: true, title: "Mine", tagged: true },
  },
  {
    when: "it prepared a second variation",
    preparation: answered(USABLE),
    second: true,
    outcome: { rewritten: true },
  },
  {
    when: "the second reply has no prompt",
    preparation: answered({ ...USABLE, prompt: "" }, 1),
    outcome: { heldBy: "a retry" },
  },
  {
    when: "the prompt is too long to compile",
    preparation: answered({ prompt: "🎹".repeat(4000) }),
    outcome: { heldBy: "a retry" },
  },
  {
    when: "the third reply has no prompt",
    preparation: answered({ ...USABLE, prompt: "" }, 2),
    outcome: { title: "Night Keys", tagged: true, notices: PARTIAL },
  },
  {
    when: "that happens to a second variation",
    preparation: answered({ ...USABLE, prompt: "" }, 2),
    second: true,
    outcome: { notices: FAILED },
  },
  { when: "the third reply is empty", preparation: answered({}, 2), outcome: { notices: FAILED } },
  { when: "it failed", preparation: { status: "failed" }, outcome: { notices: FAILED } },
  {
    when: "it was interrupted",
    preparation: { ...answered(USABLE), status: "interrupted" },
    outcome: { notices: FAILED },
  },
  {
    when: "it was cancelled",
    preparation: { status: "cancelled" },
    outcome: { status: "cancelled" },
  },
  ...[answered(USABLE), answered({}), { status: "failed" as const }].map((preparation) => ({
    when: `the waiting job was cancelled before ${JSON.stringify(preparation)}`,
    preparation,
    job: { status: "cancelled" as const },
    outcome: { status: "cancelled" },
  })),
];

describe("the end of a preparation", () => {
  it.each(ENDS)("when $when", async ({ preparation, job, second, renamed, outcome }) => {
    const expected = { ...RELEASED_AS_IT_WAS, ...outcome };
    for (const kind of KINDS) {
      const projectId = second ? (await finishedTake(kind)).projectId : undefined;
      const take = await storedTake(kind, { projectId, preparation, job });
      if (renamed) await renameProject(kind, take.projectId, "Mine");
      await clearNotifications();

      expect(await reconcileAllWorkflows(kind)).toBe(expected.heldBy !== "the same");
      expect(await reconcileJob(kind, take.preparationJobId)).toBe(false);

      const { status, blockedByJobId, request } = await requireInferenceJob(take.jobId);
      const holders = new Map([
        [null, "nobody"],
        [take.preparationJobId, "the same"],
      ]);
      const tags = await kind.tags?.listAssignments(take.projectId);
      expect(
        {
          status,
          heldBy: holders.get(blockedByJobId) ?? "a retry",
          rewritten: request.prompt.includes("| Prompt: soft keys"),
          title: (await projectOf(kind, take)).title,
          tagged: tags ? tags.length > 0 : expected.tagged,
          notices: (await listNotifications()).map(({ level, title }) => `${level}: ${title}`),
        },
        kind.id,
      ).toEqual(expected);
    }
  });

  it("asks again with the same request", async () => {
    const take = await storedTake(SOUND_FX_KIND, { preparation: answered({}) });
    await reconcileJob(SOUND_FX_KIND, take.preparationJobId);

    const { blockedByJobId } = await requireInferenceJob(take.jobId);
    expect(await requireInferenceJob(`${blockedByJobId}`)).toMatchObject({
      status: "queued",
      attempt: 1,
      retryOf: take.preparationJobId,
      variationId: take.variationId,
      request: (await requireInferenceJob(take.preparationJobId)).request,
    });
  });

  it("counts tags as something kept only for a kind that has tags", async () => {
    for (const kind of [SOUND_FX_KIND, TONE_KIND]) {
      const take = await storedTake(kind, { preparation: answered({ tags: ["Warm"] }, 2) });
      await reconcileJob(kind, take.preparationJobId);
    }
    expect((await listNotifications()).map(({ level }) => level)).toEqual(["error", "warning"]);
  });

  it("fills a project's tags up to five, reusing the vocabulary's spelling", async () => {
    const reply = { ...USABLE, tags: ["a", "IMPACT", "New"] };
    const take = await storedTake(SOUND_FX_KIND, { preparation: answered(reply) });
    await soundFxTags.create("Impact");
    for (const name of ["A", "B", "C", "D"]) {
      await soundFxTags.assign(take.projectId, (await soundFxTags.create(name)).id);
    }
    await reconcileAllWorkflows(SOUND_FX_KIND);

    const names = (await soundFxTags.listAssignments(take.projectId)).map(({ name }) => name);
    expect(names).toEqual(["A", "B", "C", "D", "Impact"]);
    expect(await soundFxTags.listNames()).toEqual(names);
  });
});

it("measures audio that its variation lacks, and goes on past a file it can't read", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  onTestFinished(() => log.mockRestore());
  for (const kind of KINDS) {
    const broken = await storedTake(kind, { job: { status: "completed" } });
    const whole = await storedTake(kind, { job: { status: "completed" } });
    writeFileSync(broken.outputPath, "not audio");
    writeFileSync(whole.outputPath, waveBytes(100));

    expect(await reconcileAllWorkflows(kind)).toBe(true);
    expect(await reconcileAllWorkflows(kind)).toBe(false);
    expect(await reconcileJob(kind, whole.jobId)).toBe(false);
    expect((await projectOf(kind, whole)).variations).toMatchObject([
      { isOfficial: true, sourceFrameCount: 100, trim: { startFrame: 0, endFrame: 100 } },
    ]);
  }
  expect(log).toHaveBeenCalledTimes(KINDS.length);
});
