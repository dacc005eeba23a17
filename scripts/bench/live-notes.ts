// How fast the music answers, while six prompts play and the status is polled.
import { closeSync, openSync, readSync, statSync } from "node:fs";
import { setTimeout as delay } from "node:timers/promises";
import { Client } from "undici";
import { textPrompt, VOREL_START } from "../../main/inference/live/testing/requests";
import { SIX_PROMPTS } from "../../platform/live-helper/testing/performances";
import { API_AUTH_HEADER } from "../../shared/api";
import { DEFAULT_LIVE_CONTROLS } from "../../shared/instruments/live-controls";
import { Application } from "../../tests/rig/application";
import { setUpHome } from "../../tests/rig/homes";
import { installLiveModel, LIVE, startLive } from "../../tests/rig/live";
import { liveCapturePath } from "../../tests/rig/live-helper-script";
import { buildApplication } from "../build/steps.mjs";
import { compare, elapsedMs, median, printRatio } from "./support/measure";

const ROUNDS = 500;
const STRIKES = 9;

await buildApplication();
const app = await new Application(await setUpHome()).start();
/**
 * One client keeps its connection open between requests, so the set-up of a connection isn't paid
 * for each time.
 */
const client = new Client(app.api.session.baseUrl);
/**
 * Serves as `sequence` of the notes and as `blendRevision` alike. It is raised before each use, so
 * the first number sent is 2 and none is sent twice.
 */
let counter = 1;
try {
  await installLiveModel(app);
  const prompts = SIX_PROMPTS.map((text) => textPrompt(crypto.randomUUID(), text));
  // Each weight lies between 0.2 and 1, so no prompt drops out of the mix.
  const weights = () =>
    Object.fromEntries(prompts.map(({ id }) => [id, 0.2 + 0.8 * Math.random()]));
  const session = await startLive(app, { ...VOREL_START, prompts, weights: weights() });
  // Sends the full set of held notes; without arguments it releases them all.
  const hold = (...notes: number[]) =>
    ask("PUT", `${session}/notes`, { sequence: ++counter, notes });
  // Goes on through both measurements. Failed polls are ignored, and `unref` keeps the timer from
  // holding the process open if an error skips `clearInterval`.
  const polling = setInterval(() => void app.api.get(LIVE).catch(() => {}), 50).unref();

  const { health, ...changes } = await compare(
    {
      health: () => ask("GET", "/api/health"),
      note: () => hold(60 + (counter % 2)),
      control: () => ask("PATCH", session, { controls: { temperature: Math.random() } }),
      blend: () =>
        ask("PUT", `${session}/blend-weights`, {
          instrumentId: "vorel",
          promptRevision: 1,
          blendRevision: ++counter,
          weights: weights(),
        }),
    },
    ROUNDS,
  );
  for (const [name, ms] of Object.entries(changes))
    printRatio(`a ${name}, against /api/health`, ms, health, name === "blend" ? 2.8 : 2.5);

  // Behind the gate all is silent until the note comes, although the six go on playing.
  await ask("PATCH", session, { controls: { midiGateEnabled: true } });
  const latencies: number[] = [];
  for (let strike = 0; strike < STRIKES; strike++) {
    await hold();
    await delay(400);
    // `firstSound` has to come first in the array: it runs up to its first `await` at once and so
    // notes the end of the capture before the note is requested. The time ends when both the sound
    // and the answer are there.
    latencies.push(await elapsedMs(() => Promise.all([firstSound(), hold(64)])));
  }
  clearInterval(polling);
  // Dividing frames by 48 gives milliseconds at 48 kHz. A buffer of 960 frames, for example, would
  // allow 20 + 15 = 35 ms.
  printRatio(
    "from a note's request to its first sample",
    median(latencies),
    DEFAULT_LIVE_CONTROLS.bufferFrames / 48 + 15,
    1,
  );
} finally {
  await client.close();
  await app.dispose();
}

async function ask(method: string, path: string, sent?: object) {
  const headers = {
    [API_AUTH_HEADER]: app.api.session.authToken,
    "Content-Type": "application/json",
  };
  const { statusCode, body } = await client.request({
    method,
    path,
    headers,
    body: JSON.stringify(sent),
  });
  // The body is read even on success, because undici needs it consumed before the connection is
  // free for the next request.
  const text = await body.text();
  if (statusCode !== 200) throw new Error(`${path} answered ${statusCode}: ${text}`);
}

async function firstSound() {
  const capture = openSync(liveCapturePath(app), "r");
  const bytes = Buffer.alloc(65_536);
  // Reads on from the present end of the capture until a byte isn't zero. At the end of the file
  // `readSync` returns 0, so the position stays put and the loop tries again a millisecond later.
  for (let position = statSync(liveCapturePath(app)).size; !bytes.some(Boolean); await delay(1)) {
    position += readSync(capture, bytes, { position });
  }
  closeSync(capture);
}
