import { execFile } from "node:child_process";
import { appendFileSync, existsSync, mkdirSync, renameSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, it, vi } from "vitest";
import { isProcessAlive } from "../main/frame/process-groups";
import { REQUESTS } from "../main/generated-audio/testing/requests";
import { developmentPaths } from "../main/upkeep/development-reset/reset-paths";
import { claimInstanceLock } from "../platform/desktop/chromium/single-instance";
import { EXECUTABLE, ROOT } from "../scripts/build/locations.mjs";
import type {
  AcceptedVariation,
  GeneratedAudioProjectView,
} from "../shared/kinds/generated-audio-views";
import type { Application } from "./rig/application";
import { finishedSample, makeSample, type RequestedSample } from "./rig/generations";
import { install } from "./rig/launch";
import { visit } from "./rig/pages";

it("logs what the pages were doing when the sandbox refuses a file, and ends its observer", async () => {
  const app = await install();
  const systemLog = join(app.home, "system.log");
  await app.start({ env: { TOLMIRA_SYSTEM_LOG: systemLog } });
  const itemId = "0b1f6f0e-7c1d-4a55-9f55-3f1f0c7c9a11";
  await (await visit(app, `/samples/${itemId}/editor`))
    .getByRole("link", { name: "Settings" })
    .click();
  await app.window("/settings");

  const entry = {
    subsystem: "com.apple.libsystem.sandbox",
    eventMessage: `sandbox_extension_issue_file failed for ${EXECUTABLE}: 1 (Operation not permitted)`,
    processImagePath: EXECUTABLE,
    processID: app.process.pid,
    timestamp: new Date().toISOString(),
  };
  appendFileSync(systemLog, `${JSON.stringify(entry)}\n`.repeat(3));
  const warnings = () => app.log().match(/\[native-sandbox:warning\].*/g);
  await expect
    .poll(warnings)
    .toEqual([expect.stringMatching(/"\/samples\/:id\/editor".*"\/settings"/)]);
  expect(warnings()?.[0]).not.toContain(itemId);

  const observer = Number(/observer started pid=(\d+)/.exec(app.log())?.[1]);
  expect([await app.quit(), isProcessAlive(observer)]).toEqual([0, false]);
});

it("resets samples and effects, but not beside the running application, and leaves the rest whole", async () => {
  const app = await install();
  const { userData } = developmentPaths(app.home, "darwin");
  const reset = (...args: string[]) =>
    new Promise((resolve) => {
      const command = ["--import", "tsx", "scripts/reset.ts", "--mac-home", app.home, ...args];
      execFile(process.execPath, command, { cwd: ROOT }, (error, _output, complaint) =>
        resolve([error?.code ?? 0, complaint.trim()]),
      ).stdin?.end();
    });

  await app.start();
  const sample = await makeSample(app);
  const { project, variationId } = await app.api.post<AcceptedVariation>(
    "/api/tones",
    REQUESTS.tone,
  );
  const projectPath = `/api/tones/${project.id}`;
  const tone = await finishedSample(app, {
    projectPath,
    audioPath: `${projectPath}/variations/${variationId}/audio`,
  });
  const collections = await collect(app, { sample, tone });
  await app.quit();
  mkdirSync(dirname(userData), { recursive: true });
  renameSync(app.userData, userData);

  expect(await reset("samples", "--yes")).toEqual([1, "Name one of: full, database, sample-sfx."]);
  expect(await reset("full")).toEqual([1, "Nothing was deleted."]);
  expect(await reset("sample-sfx", "--yes")).toEqual([0, ""]);
  // As the application does while it runs. While it quits, a second launch would open it again.
  const onSecondLaunch = vi.fn();
  claimInstanceLock(userData, onSecondLaunch);
  expect(await reset("full", "--yes")).toEqual([1, "Tolmira is running. Quit it first."]);
  expect(onSecondLaunch).not.toHaveBeenCalled();

  renameSync(userData, app.userData);
  await app.start();
  expect(await app.api.get("/api/samples")).toEqual({ samples: [] });
  expect(existsSync(join(app.home, "Tolmira/Library/generations/samples"))).toBe(false);
  expect((await app.api.fetch(tone.audioPath)).status).toBe(200);
  expect(await app.api.get(collections.projectPath)).toMatchObject({
    project: { samples: [], tones: [{ id: project.id }] },
  });
  expect(await app.api.get(collections.playlistPath)).toMatchObject({
    playlist: { tracks: [{ audio: { projectId: project.id } }] },
  });
});

/** Puts the items into one Project and one playlist, and answers the API's paths of the two. */
async function collect({ api }: Application, itemsByKind: Record<string, RequestedSample>) {
  const name = "Night Ferry";
  const { project } = await api.post<{ project: { id: string } }>("/api/projects", { name });
  const { playlist } = await api.post<{ playlist: { id: string } }>("/api/playlists", { name });
  const [projectPath, playlistPath] = [
    `/api/projects/${project.id}`,
    `/api/playlists/${playlist.id}`,
  ];
  const trackIds = [];
  for (const [kind, { projectPath: itemPath }] of Object.entries(itemsByKind)) {
    const { project: item } = await api.get<{ project: GeneratedAudioProjectView }>(itemPath);
    await api.put(`${projectPath}/memberships/${kind}/${item.id}`);
    trackIds.push(item.variations[0]?.generationJobId);
  }
  await api.put(`${playlistPath}/tracks`, { revision: 0, trackIds });
  return { projectPath, playlistPath };
}
