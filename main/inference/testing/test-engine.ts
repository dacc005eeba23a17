import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, vi } from "vitest";
import { GIB } from "../../../shared/byte-units";
import { getDb, getPglite } from "../../db/database";
import { notifications } from "../../db/schema";
import { useTestDatabase } from "../../db/testing/test-database";
import { REGISTERED_KINDS } from "../../generated-audio/registered-kinds";
import { activeLibraryRootAbs } from "../../library/storage-root";
import { installModels } from "../../models/testing/installed-models";
import { privateDataHome } from "../../storage/testing/private-data-home";
import type { EngineOptions } from "../engine";
import {
  getInferenceQueueStatus,
  initInferenceService,
  shutdownInferenceService,
} from "../generate-service";
import { hasAnyNonterminalInferenceJob, requireInferenceJob } from "../jobs/job-store";
import { type StandaloneGenerateInput, startGenerateJob } from "../standalone-jobs";
import { FakeSidecar } from "./fake-sidecar";

export const MUSIC_MODEL = "stable-audio-3-small-music";
export const QWEN_MODEL = "qwen3-1.7b";

/**
 * Gives each test of the file a database, a home with these models installed, a fake sidecar and
 * an open queue. With `started: false` a test lays out what the last run left, and calls `start`.
 */
export function useTestEngine({ models = [MUSIC_MODEL], started = true } = {}) {
  const engine = {
    sidecar: new FakeSidecar(),
    start: (options: Partial<EngineOptions> = {}) =>
      initInferenceService({
        kinds: REGISTERED_KINDS,
        sidecar: engine.sidecar,
        diskSpace: () => ({ tier: "ok", freeBytes: 100 * GIB }),
        ...options,
        timing: { pollIntervalMs: 2, retryMs: 5, holdRetryMs: 5, ...options.timing },
      }),
  };

  useTestDatabase();
  beforeEach(async () => {
    await privateDataHome();
    installModels(...models);
    engine.sidecar = new FakeSidecar();
    if (started) await engine.start();
    return shutdownInferenceService;
  });
  return engine;
}

/** Repeats a check until it passes, with patience enough for a loaded machine. */
export function eventually<T>(check: () => T | Promise<T>) {
  return vi.waitFor(check, { timeout: 20_000, interval: 5 });
}

/** The job once it has ended and its executor has let go of it. */
export function ended({ id }: { id: string }) {
  return eventually(async () => {
    const job = await requireInferenceJob(id);
    expect(job.status).toBeOneOf(["completed", "failed", "cancelled", "interrupted"]);
    expect(getInferenceQueueStatus().activeJobId).not.toBe(id);
    return job;
  });
}

export function queueIsEmpty() {
  return eventually(async () => {
    expect(await hasAnyNonterminalInferenceJob()).toBe(false);
    expect(getInferenceQueueStatus().activeJobId).toBeNull();
  });
}

/** The names of all files under `generations`; with a job, the endings of that job's files. */
export function generatedFiles({ id } = { id: "" }) {
  const folder = join(activeLibraryRootAbs(), "generations");
  if (!existsSync(folder)) return [];
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => !entry.isDirectory() && entry.name.startsWith(id))
    .map(({ name }) => name.slice(id.length))
    .sort();
}

/** Queues a standalone Stable Audio job. */
export function generate(input: Partial<StandaloneGenerateInput> = {}) {
  return startGenerateJob({ modelId: MUSIC_MODEL, prompt: "rain", seed: 7, ...input });
}

export function notices() {
  return getDb()
    .select({ title: notifications.title, message: notifications.message })
    .from(notifications);
}

/** Makes every write to a job that meets the condition fail, until the answer is called. */
export async function refuseJobWrites(condition: string, sqlState: string) {
  await getPglite().exec(`
    CREATE FUNCTION refuse() RETURNS trigger LANGUAGE plpgsql
      AS $$ BEGIN RAISE 'Refused' USING ERRCODE = '${sqlState}'; END $$;
    CREATE TRIGGER refuse BEFORE UPDATE ON inference_jobs
      FOR EACH ROW WHEN (${condition}) EXECUTE FUNCTION refuse()`);
  return () => getPglite().exec("DROP FUNCTION refuse CASCADE");
}
