import { execFileSync } from "node:child_process";
import { readdirSync } from "node:fs";
import { basename, join } from "node:path";
import { expect } from "vitest";
import { REQUESTS } from "../../main/generated-audio/testing/requests";
import {
  GENERATED_AUDIO_COLLECTIONS,
  type GeneratedAudioProjectKind,
} from "../../shared/generated-audio";
import { type InferenceServiceStatus, isTerminalInferenceStatus } from "../../shared/inference";
import type {
  AcceptedVariation,
  GeneratedAudioProjectView,
} from "../../shared/kinds/generated-audio-views";
import type { Application } from "../rig/application";

type Kind = keyof typeof REQUESTS;

export const KINDS = Object.keys(REQUESTS) as Kind[];

export type Take = Awaited<ReturnType<typeof requestTake>>;

export function requestTake(app: Application, kind: Kind = "sample") {
  return followRequest(app, kind, REQUESTS[kind]);
}

/** Asks for a new project of the kind, and follows its one variation across restarts. */
export async function followRequest(
  app: Application,
  kind: GeneratedAudioProjectKind,
  request: object,
) {
  const collection = `/api/${GENERATED_AUDIO_COLLECTIONS[kind]}`;
  const { project, variationId } = await app.api.post<AcceptedVariation>(collection, request);
  const projectPath = `${collection}/${project.id}`;
  const path = `${projectPath}/variations/${variationId}`;

  async function read() {
    const answer = await app.api.get<{ project: GeneratedAudioProjectView }>(projectPath);
    return answer.project.variations[0] ?? expect.unreachable("The project has no variation.");
  }

  function reaches(what: string, holds: (variation: Awaited<ReturnType<typeof read>>) => boolean) {
    return app.process.until(what, async () => {
      const variation = await read();
      return holds(variation) && variation;
    });
  }

  const ended = () => reaches("the take's end", ({ status }) => isTerminalInferenceStatus(status));

  return {
    projectPath,
    path,
    ended,
    preparing: () => reaches("the preparation", (take) => take.preparationStatus === "running"),
    rendering: () => reaches("the rendering", ({ status }) => status === "running"),
    cancel: () => app.api.post(`${path}/cancel`),
    retry: () => app.api.post(`${path}/retry`),
    /** Waits for the end, and fetches the sound and its waveform. */
    async plays() {
      expect(await ended()).toMatchObject({ status: "completed", error: null });
      const [audio, peaks] = await Promise.all(
        ["audio", "peaks"].map((asset) => app.api.fetch(`${path}/${asset}`)),
      );
      expect((await audio?.text())?.slice(0, 4)).toBe("RIFF");
      expect(peaks?.status).toBe(200);
    },
  };
}

export function generatedPaths({ home }: Application) {
  const folder = join(home, "Tolmira", "Library", "generations");
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => !entry.isDirectory())
    .map((entry) => join(entry.parentPath, entry.name));
}

/** The library holds a WAV and its peaks for each of these takes, and nothing else. */
export async function expectOnlyFilesOf(app: Application, takes: Take[]) {
  const variations = await Promise.all(takes.map((take) => take.ended()));
  const expected = variations.flatMap(({ generationJobId: id }) => [
    `${id}.wav`,
    `${id}.wav.peaks.dat`,
  ]);
  expect(
    generatedPaths(app)
      .map((path) => basename(path))
      .sort(),
  ).toEqual(expected.sort());
}

/** The sidecar and the worker that it has for its running job. */
export async function helperPids({ api }: Application) {
  const { health } = await api.get<InferenceServiceStatus>("/api/inference/status");
  return [health.pid, health.workerPid ?? expect.unreachable("There is no worker.")] as const;
}

/** A process that nobody has reaped yet is dead all the same. */
export function livingAmong(pids: readonly number[]) {
  const table = execFileSync("ps", ["-A", "-o", "pid=,stat="], { encoding: "utf8" });
  return pids.filter((pid) => new RegExp(`^ *${pid} +[^Z ]`, "m").test(table));
}
