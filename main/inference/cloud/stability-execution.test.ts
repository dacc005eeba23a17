import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { setTimeout as delay } from "node:timers/promises";
import { describe, expect, it } from "vitest";
import { STAND_IN_KEYS } from "../../../platform/cloud/cloud";
import type { CloudFault, RequestKind } from "../../../platform/cloud/exchange";
import { GIB } from "../../../shared/byte-units";
import { STABILITY_MODEL_ID } from "../../../shared/cloud-generation";
import { loggedErrors } from "../../frame/testing/logged-errors";
import { deferred } from "../../frame/waiting";
import { setMcpPreferences } from "../../services/mcp-preferences";
import { existingMcpRequest } from "../../services/mcp-request-deduplication";
import { deleteApiKey, setApiKey } from "../../storage/api-keys";
import { withGeneratedArtifactLock } from "../artifacts/generated-artifact-lock";
import { cancelInferenceJob } from "../cancellation";
import { cloudCredential } from "../cloud-generation";
import type { EngineOptions } from "../engine";
import { schedulePump, shutdownInferenceService } from "../generate-service";
import { requireInferenceJob, updateInferenceJob } from "../jobs/job-store";
import { toPublicInferenceJob } from "../jobs/public-job";
import { retryInferenceJobAsNew } from "../retry";
import { useCloudEngine } from "../testing/cloud-engine";
import { failOpening, failRenamesTo, turnReadOnly } from "../testing/failing-disk";
import { ON_STABILITY, storedJob } from "../testing/stored-jobs";
import {
  ended,
  eventually,
  generate,
  generatedFiles,
  notices,
  refuseJobWrites,
} from "../testing/test-engine";

const engine = useCloudEngine();

const KEY = STAND_IN_KEYS.stability;
const PUBLISHED = [".wav", ".wav.peaks.dat"];
const answers = (status: number) => ({ answer: { status } });

const ask = () => generate({ modelId: STABILITY_MODEL_ID, seconds: 1 });
const polls = () => engine.cloud.requests.filter((kind) => kind === "result").length;

async function outcomeOf(job: { id: string }) {
  const { status, errorCode } = await ended(job);
  return [status, errorCode, ...generatedFiles(job)];
}

async function waitingAtStability() {
  engine.cloud.next("submission", { pending: true });
  const { id } = await ask();
  await eventually(() => expect(polls()).toBeGreaterThan(0));
  return requireInferenceJob(id);
}

it("waits for the result through every trouble that passes, and writes nothing meanwhile", async () => {
  const job = await waitingAtStability();
  expect(job).toMatchObject({ status: "running", progress: 0.05 });
  await expect(cancelInferenceJob(job.id)).rejects.toMatchObject({ status: 409 });
  const unsent = await ask();
  expect((await cancelInferenceJob(unsent.id)).status).toBe("cancelled");

  engine.cloud.next("result", answers(429), answers(502), { cut: "before" });
  const before = polls();
  await eventually(() => expect(polls()).toBeGreaterThan(before + 4));
  expect(await requireInferenceJob(job.id)).toEqual(job);

  const disk = failOpening(".partial", "ENOSPC");
  engine.cloud.release();
  await eventually(() => expect(disk.failures).toBeGreaterThan(2));
  expect(await notices()).toEqual([
    { title: "Generation paused", message: expect.stringContaining("Free up space") },
  ]);

  disk.mend();
  engine.cloud.next("result", { cut: "inside" });
  expect(await outcomeOf(job)).toEqual(["completed", null, ...PUBLISHED]);
  expect(engine.cloud.ledger).toHaveLength(1);
});

describe("while the library takes no files", () => {
  async function fetchesNothing(message: string) {
    await eventually(async () =>
      expect(await notices()).toEqual([{ title: "Generation paused", message }]),
    );
    engine.cloud.release();
    const before = polls();
    await delay(100);
    expect(polls()).toBe(before);
  }

  it("leaves the result at Stability, and names the drive once", async () => {
    const job = await waitingAtStability();
    const drive = turnReadOnly();
    await fetchesNothing(
      "Tolmira cannot write to the library location ~/Tolmira/Library. Make it writable again. Stability keeps the audio for 24 hours.",
    );
    drive.mend();
    expect(await outcomeOf(job)).toEqual(["completed", null, ...PUBLISHED]);
  });

  it("doesn't download again and again what the disk has no room for", async () => {
    let space: ReturnType<NonNullable<EngineOptions["diskSpace"]>> = {
      tier: "ok",
      freeBytes: 100 * GIB,
    };
    await engine.restart({}, { diskSpace: () => space });
    const job = await waitingAtStability();
    space = { tier: "critical", freeBytes: 176_000 };
    await fetchesNothing(
      "Free up space on the library volume. Stability keeps the audio for 24 hours.",
    );
    space = { tier: "critical", freeBytes: 177_000 };
    expect(await outcomeOf(job)).toEqual(["completed", null, ...PUBLISHED]);
  });
});

it("ends every refusal with its code, sends nothing again, and goes on with the next job", async () => {
  const cases: [RequestKind, CloudFault, ...(string | null)[]][] = [
    ["submission", answers(402), "failed", "stability_credits"],
    ["submission", answers(429), "failed", "stability_rate_limited"],
    ["submission", answers(500), "failed", "stability_unavailable"],
    ["submission", { cut: "before" }, "interrupted", "stability_submission_ambiguous"],
    ["submission", { undecodable: true }, "failed", "invalid_audio_output"],
    ["result", answers(404), "failed", "stability_result_expired"],
    ["submission", { audioAtOnce: true }, "completed", null, ...PUBLISHED],
  ];
  for (const [kind, fault, ...outcome] of cases) {
    engine.cloud.next(kind, fault);
    expect(await outcomeOf(await ask())).toEqual(outcome);
  }
  expect([engine.cloud.requests.length, polls()]).toEqual([cases.length + 2, 2]);
});

it("asks nothing of Stability for a job that may no longer run", async () => {
  const ours = { ...ON_STABILITY, providerKeyFingerprint: cloudCredential().fingerprint };
  const yesterday = new Date(Date.now() - 24 * 60 * 60 * 1000);
  const expired = { providerRequestId: "a".repeat(64), providerSubmittedAt: yesterday };
  const cases = [
    [await storedJob({}, ON_STABILITY), "stability_key_changed"],
    [await storedJob({ submissionSource: "mcp" }, ours), "mcp_cloud_disabled"],
    [await storedJob(expired, ours), "stability_result_expired"],
  ] as const;
  schedulePump();
  for (const [job, code] of cases) expect(await outcomeOf(job)).toEqual(["failed", code]);
  expect(engine.cloud.requests).toEqual([]);
});

it("holds on to an accepted request until the database takes it", async () => {
  const allowWrites = await refuseJobWrites("NEW.provider_request_id IS NOT NULL", "53100");
  const errors = loggedErrors();
  const job = await ask();
  await eventually(() => expect(errors.join()).toContain("Persisting accepted Stability request"));
  await allowWrites();
  expect(await outcomeOf(job)).toEqual(["completed", null, ...PUBLISHED]);
});

describe("quitting", () => {
  async function submitting() {
    engine.cloud.next("submission", { hang: "before", pending: true });
    const job = await ask();
    await eventually(() => expect(engine.cloud.ledger).toHaveLength(1));
    return job;
  }

  it("waits for the id of a submission under way, and the next start fetches the audio", async () => {
    await engine.restart({ submissionGraceMs: 60_000 });
    const job = await submitting();
    engine.cloud.next("result", { hang: "before" });
    const quit = shutdownInferenceService();
    await requireInferenceJob(job.id);
    engine.cloud.release();
    await quit;
    expect((await requireInferenceJob(job.id)).status).toBe("queued");

    await engine.restart();
    await eventually(() => {
      engine.cloud.release();
      expect(generatedFiles(job)).toEqual(PUBLISHED);
    });
    expect(engine.cloud.ledger).toHaveLength(1);
  });

  it("gives up a submission that takes too long, and nothing repeats it", async () => {
    await engine.restart({ submissionGraceMs: 10 });
    const job = await submitting();
    await engine.restart();
    expect(await outcomeOf(job)).toEqual(["interrupted", "stability_submission_ambiguous"]);
    expect(engine.cloud.ledger).toHaveLength(1);
  });

  it("keeps audio whose waveform it breaks off", async () => {
    const job = await waitingAtStability();
    const peaksMayBegin = deferred();
    void withGeneratedArtifactLock(`${job.outputPath}`, () => peaksMayBegin.promise);
    engine.cloud.release();
    await eventually(() => expect(existsSync(`${job.outputPath}`)).toBe(true));
    const quit = shutdownInferenceService();
    await eventually(async () => expect((await requireInferenceJob(job.id)).status).toBe("queued"));
    peaksMayBegin.resolve();
    await quit;

    await engine.cloud.close();
    await engine.restart();
    expect(await outcomeOf(job)).toEqual(["completed", null, ...PUBLISHED]);
  });
});

describe("a retry", () => {
  async function failedWithoutKey() {
    const job = await waitingAtStability();
    await shutdownInferenceService();
    deleteApiKey("stability");
    await engine.restart();
    expect(await outcomeOf(job)).toEqual(["failed", "stability_key_missing"]);
    engine.cloud.release();
    return job;
  }

  const dayAgo = new Date(Date.now() - 24 * 60 * 60 * 1000).toISOString();

  it.each([
    { when: "the key is back", key: KEY, bills: 1 },
    { when: "there is another key", key: `${KEY}-2`, bills: 2 },
    { when: "the result has expired", key: KEY, patch: { providerSubmittedAt: dayAgo }, bills: 2 },
  ])("leaves $bills bills when $when", async ({ key, patch = {}, bills }) => {
    const job = await failedWithoutKey();
    await updateInferenceJob(job.id, patch);
    setApiKey("stability", key);
    expect((await ended(await retryInferenceJobAsNew(job.id))).status).toBe("completed");
    expect(engine.cloud.ledger).toHaveLength(bills);
  });

  const page = { answer: { status: 200, body: "<html>" } };

  it.each([1, 2])("leaves %i bills after as many downloads that were no audio", async (count) => {
    engine.cloud.next("result", ...Array(count).fill(page));
    let job = await ended(await ask());
    for (let failures = 1; failures <= count; failures++) {
      expect(job.errorCode).toBe("invalid_audio_output");
      job = await ended(await retryInferenceJobAsNew(job.id));
    }
    expect([job.status, engine.cloud.ledger.length]).toEqual(["completed", count]);
  });

  it("fetches a result again whose only download was no audio, whatever had failed before", async () => {
    const job = await failedWithoutKey();
    setApiKey("stability", KEY);
    engine.cloud.next("result", page);
    const { id, errorCode } = await ended(await retryInferenceJobAsNew(job.id));
    expect(errorCode).toBe("invalid_audio_output");
    expect((await ended(await retryInferenceJobAsNew(id))).status).toBe("completed");
    expect(engine.cloud.ledger).toHaveLength(1);
  });

  it("that is pressed twice bills once", async () => {
    engine.cloud.next("submission", answers(500), { pending: true });
    const { id } = await ended(await ask());
    const presses = await Promise.allSettled([id, id].map((id) => retryInferenceJobAsNew(id)));
    expect(presses.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
  });

  it("publishes a download that a disk error had kept out, for an MCP client too", async () => {
    const disk = failRenamesTo(".wav");
    const job = await ask();
    expect(await outcomeOf(job)).toEqual([
      "interrupted",
      "artifact_finalization_failed",
      ".partial",
    ]);
    await expect(retryInferenceJobAsNew(job.id)).rejects.toThrow("Input/output error");

    disk.mend();
    await setMcpPreferences({ enabled: true, allowCloud: true });
    const mcpRequest = { requestId: randomUUID(), digest: "d".repeat(64) };
    expect(
      toPublicInferenceJob(await retryInferenceJobAsNew(job.id, { mcpRequest })),
    ).toMatchObject({
      id: job.id,
      result: { audioAvailable: true, seed: 7 },
    });
    expect(await existingMcpRequest(mcpRequest)).toBe(job.id);
    expect(engine.cloud.requests).toEqual(["submission", "result"]);
  });
});
