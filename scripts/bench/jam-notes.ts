// From a key of the computer keyboard to the session's answer, while the page polls.
import { API_AUTH_HEADER } from "../../shared/api";
import type { LiveSessionAnswer } from "../../shared/instruments/live-session";
import { LIVE } from "../../tests/rig/live";
import { play, withInstrument } from "./support/instrument-window";
import { median, printCount, printRatio } from "./support/measure";

const ROUNDS = 41;

await withInstrument("jam", async ({ app, page }) => {
  // Playing comes first, because the session read next supplies the id for the path of the bare
  // request.
  await play(page);
  const { session } = await app.api.get<LiveSessionAnswer>(LIVE);
  const headers = { [API_AUTH_HEADER]: app.api.session.authToken };

  // Both contenders pass through one `fetch`, which numbers their snapshots and tells of the answer.
  const times = await page.evaluate<{
    /**
     * A direct PUT of an empty chord. It goes through the same wrapper as the page's own requests,
     * so both draw their `sequence` from one rising counter and neither repeats a number.
     */
    bare: number[];
    /**
     * From the dispatched key-down until the wrapper has its answer. `answered` holds a single
     * listener, so the key-up is awaited as well, though its time is dropped: otherwise its answer
     * could end the bare timing that follows.
     */
    keyed: number[];
    /**
     * Goes up by one when the frame after a key-down finds no pressed key for note 60. Another
     * frame is awaited before the key-up, so the check can't run on a key already released.
     */
    unlit: number;
  }>(`(async () => {
    const send = fetch;
    let sequence = Date.now() * 1000 + 1e6;
    let answered = () => {};
    window.fetch = async (url, init) => {
      if (!String(url).endsWith("/notes")) return send(url, init);
      const body = JSON.stringify({ ...JSON.parse(init.body), sequence: ++sequence });
      const answer = await send(url, { ...init, body });
      answered(performance.now());
      return answer;
    };
    const timed = async (start) => {
      await new Promise((resolve) => setTimeout(resolve, 30));
      const startedAt = performance.now();
      return (await new Promise((resolve) => { answered = resolve; start(); })) - startedAt;
    };
    const key = (type) => document.body.dispatchEvent(new KeyboardEvent(type, { key: "a", code: "KeyA", bubbles: true }));
    const times = { bare: [], keyed: [], unlit: 0 };
    for (let round = 0; round < ${ROUNDS}; round++) {
      times.keyed.push(await timed(() => {
        key("keydown");
        requestAnimationFrame(() => document.querySelector("[data-jam-note='60'][aria-pressed=true]") || times.unlit++);
      }));
      await new Promise(requestAnimationFrame);
      await timed(() => key("keyup"));
      times.bare.push(await timed(() => fetch("${LIVE}/${session.id}/notes", {
        method: "PUT",
        headers: { "Content-Type": "application/json", ...${JSON.stringify(headers)} },
        body: '{"notes":[]}',
      })));
    }
    return times;
  })()`);

  printRatio("From key-down to the answer", median(times.keyed), median(times.bare), 2);
  printCount("Keys that were not lit in the next frame", times.unlit, 0);
});
