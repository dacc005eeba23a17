import { existsSync, readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { socketFolderPath } from "../../main/inference/helper-surroundings";
import { SMALL } from "../../main/inference/live/testing/requests";
import type { InstrumentId } from "../../shared/instruments";
import type { LiveStartRequest } from "../../shared/instruments/live-requests";
import type { LiveSessionAnswer } from "../../shared/instruments/live-session";
import type { Application } from "./application";
import { liveCapturePath } from "./live-helper-script";

export const LIVE = "/api/inference/live";

const BYTES_PER_SECOND = 48_000 * 4;

export async function installLiveModel(app: Application, modelId = SMALL) {
  const download = `/api/models/${modelId}/download`;
  await app.api.post(download);
  await app.process.until(`the install of ${modelId}`, async () => {
    const { status } = await app.api.get<{ status: string }>(download);
    return status === "installed";
  });
}

/** Answers the instrument's window. Doesn't wait for the request, which may ask about a switch. */
export async function openInstrument(app: Application, id: InstrumentId) {
  await app.mainWindow.evaluate(`void electronAPI.openInstrumentWindow("${id}")`);
  return app.window(`/instrument/${id}`);
}

/** Starts a session without a page. Answers its path in the API. */
export async function startLive({ api }: Application, request: LiveStartRequest) {
  const { session } = await api.post<LiveSessionAnswer>(LIVE, request);
  return `${LIVE}/${session.id}`;
}

/** The left channel of what is played from now on, for so long. */
export async function hear(app: Application, seconds: number): Promise<Int16Array> {
  const path = liveCapturePath(app);
  const size = () => (existsSync(path) ? statSync(path).size : 0);
  const start = size();
  const end = start + seconds * BYTES_PER_SECOND;
  await app.process.until(`${seconds} s of sound`, () => size() >= end);
  const stereo = new Int16Array(new Uint8Array(readFileSync(path).subarray(start, end)).buffer);
  return stereo.filter((_, index) => index % 2 === 0);
}

/** The helper that this launch of the application has started, while its PID file is there. */
export function liveHelperOf(app: Application) {
  const folder = join(socketFolderPath(), "magenta-live");
  for (const name of existsSync(folder) ? readdirSync(folder) : []) {
    if (!name.endsWith(".pid")) continue;
    const pidPath = join(folder, name);
    try {
      const { pid, parentPid } = JSON.parse(readFileSync(pidPath, "utf8"));
      const files = [pidPath, pidPath.replace(/pid$/, "sock")];
      if (parentPid === app.process.pid) return { pid: pid as number, files };
    } catch {
      // The folder is shared: this was another test's helper, coming or going.
    }
  }
  return undefined;
}
