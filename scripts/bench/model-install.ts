// What installing a model of a gigabyte costs the running application.
import { execFile, fork } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { cpSync, createReadStream, createWriteStream, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { setTimeout as delay } from "node:timers/promises";
import { promisify } from "node:util";
import { CATALOG } from "../../main/models/catalog";
import { artifactsOf, type ModelLock } from "../../main/models/lock-format";
import { isActiveDownloadStatus, type ModelDownloadProgress } from "../../shared/models";
import { QWEN_1_7B_MODEL_ID as LARGE_MODEL } from "../../shared/prompt-assist-model";
import { Application } from "../../tests/rig/application";
import { freshHome } from "../../tests/rig/homes";
import { until } from "../../tests/rig/until";
import { CONTENTS, fromRoot } from "../build/locations.mjs";
import { buildApplication } from "../build/steps.mjs";
import { generateLock } from "../model-lock/generate-lock";
import { elapsedMs, median, printRatio } from "./support/measure";

const ROUNDS = 1;
const MEMORY_LIMIT_MB = 64;

await buildApplication();
/**
 * The hub runs in a process of its own and reports its URL as its first message.
 */
const hub = fork(fromRoot("scripts/bench/support/large-file-hub.ts"));
const hubUrl = String((await once(hub, "message"))[0]);
/**
 * Made from what the hub serves, so its hashes fit the files that the copy of the application will
 * download. The copy needs both this lock and the hub's URL.
 */
const lock = await generateLock(CATALOG, { hubUrl });
const home = freshHome();
const application = new Application(home, {
  executable: copyOfApplicationWith(lock),
  env: { TOLMIRA_MODEL_HUB_URL: hubUrl },
});

try {
  await application.start();
  // Must come before the first install, since it is the base for the full catalogue at the end.
  const emptyCatalogMs = await medianAnswerMs("/api/models");
  await install("lux-tts");
  await measureMemory();
  await measureSpeed();
  await measureAnswers();
  // The large model is skipped because `measureAnswers` has just left it installed.
  for (const { id } of CATALOG) if (id !== LARGE_MODEL) await install(id);
  const fullCatalogMs = await medianAnswerMs("/api/models");
  printRatio("Catalog, all installed over none", fullCatalogMs, emptyCatalogMs, 5);
} finally {
  await application.dispose();
  hub.disconnect();
}

async function measureMemory() {
  const sizes = await sampleDuringInstall(residentMegabytes);
  // From the lowest point so far: garbage of the start-up that is freed meanwhile must hide nothing.
  const growth = Math.max(
    ...sizes.map((size, index) => size - Math.min(size, ...sizes.slice(0, index))),
  );
  printRatio("Growth of the host's memory", growth, MEMORY_LIMIT_MB, 1, "MB");
}

async function measureSpeed() {
  const times = { install: [] as number[], plain: [] as number[] };
  for (let round = 0; round < ROUNDS; round++) {
    // `measureMemory` or the previous round has left the model installed, and with it in place the
    // install would have nothing to fetch.
    await application.api.delete(`/api/models/${LARGE_MODEL}`);
    times.plain.push(await elapsedMs(fetchAndHash));
    // Outside the timing, so that the deletion counts for neither side.
    rmSync(join(home, "plain"));
    times.install.push(await elapsedMs(() => install(LARGE_MODEL)));
  }
  printRatio("Install over plain fetch and hash", median(times.install), median(times.plain), 1.5);
}

async function measureAnswers() {
  const answerMs = () => elapsedMs(() => application.api.get("/api/health"));
  // Removed before the idle figure is taken, so that the install sampled afterwards is a real one.
  await application.api.delete(`/api/models/${LARGE_MODEL}`);
  const idleMs = await medianAnswerMs("/api/health");
  const busyMs = median(await sampleDuringInstall(answerMs));
  printRatio("Small answer during an install over idle", busyMs, idleMs, 5);
}

/** The least that anybody must do. Unlike an install, it doesn't wait for the disk. */
async function fetchAndHash() {
  const entry = lock.models[LARGE_MODEL];
  // The first artifact with an `lfsOid` stands for the model's download.
  const file = entry && artifactsOf(entry).find((artifact) => artifact.lfsOid);
  const { body } = await fetch(`${hubUrl}/${file?.repo}/resolve/main/${file?.path}`);
  if (!body) throw new Error("The hub sent nothing.");
  const path = join(home, "plain");
  await pipeline(body, createWriteStream(path));
  const hash = createHash("sha256");
  await pipeline(createReadStream(path, { highWaterMark: 256 * 1024 }), hash);
  // A wrong or truncated file must fail the bench and not pass for a quick download.
  if (hash.digest("hex") !== file?.sha256) throw new Error("The hub sent other bytes.");
}

async function install(modelId: string) {
  const path = `/api/models/${modelId}/download`;
  await application.api.post(path);
  // The callback gives `false` while the download is active and the progress itself once it has
  // ended. A failed download ends the wait too, so the error is looked at afterwards.
  const { error } = await until(`${modelId} to install`, async () => {
    const progress = await application.api.get<ModelDownloadProgress>(path);
    return !isActiveDownloadStatus(progress.status) && progress;
  });
  if (error) throw new Error(error);
}

async function sampleDuringInstall(measure: () => Promise<number>) {
  let done = false;
  // `finally` sets the flag on failure as well, since sampling would otherwise go on for ever. The
  // flag can't be set before the first check, so there is at least one sample.
  const installing = install(LARGE_MODEL).finally(() => {
    done = true;
  });
  // Waiting for both passes a failed install on to the caller.
  const [samples] = await Promise.all([sample(measure, () => done), installing]);
  return samples;
}

async function medianAnswerMs(path: string) {
  const answerMs = () => elapsedMs(() => application.api.get(path));
  return median(await sample(answerMs, (count) => count === 100));
}

/**
 * Takes one measurement at a time with 5 ms between them. `isEnough` is asked beforehand, so a
 * sample that is under way when an install ends still counts.
 */
async function sample(measure: () => Promise<number>, isEnough: (count: number) => boolean) {
  const samples: number[] = [];
  while (!isEnough(samples.length)) {
    samples.push(await measure());
    await delay(5);
  }
  return samples;
}

async function residentMegabytes() {
  // `rss=` prints the size without a heading, in KiB, hence the division by 1,024. It covers this
  // one process and not its children.
  const args = ["-o", "rss=", "-p", String(application.process.pid)];
  return Number((await promisify(execFile)("ps", args)).stdout) / 1024;
}

/** Answers the copy's executable. */
function copyOfApplicationWith(shippedLock: ModelLock) {
  const contents = join(home, "Tolmira.app/Contents");
  cpSync(CONTENTS, contents, { recursive: true });
  const text = JSON.stringify({ standIn: true, ...shippedLock });
  // Replaces the lock in the copy alone; the build in `CONTENTS` stays as it was.
  writeFileSync(join(contents, "Resources/model-lock.json"), text);
  return join(contents, "MacOS/Tolmira");
}
