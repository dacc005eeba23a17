import { onTestFinished, vi } from "vitest";
import type { ElectronApi } from "../../../shared/bridge";

export const API_SESSION = { baseUrl: "http://127.0.0.1:4000", authToken: "a".repeat(64) };

/** By "METHOD /path": a JSON value, or a function of the sent body that gives one or a Response. */
type Answers = Record<string, object | ((body: never) => unknown)>;

/** The local API and the bridge, for the length of the current test. Unknown routes answer 404. */
export function fakeHost(answers: Answers = {}, bridge: Partial<ElectronApi> = {}) {
  const requests: { route: string; body: unknown; headers: Headers }[] = [];

  vi.stubGlobal("electronAPI", { getApiSession: async () => API_SESSION, ...bridge });
  vi.stubGlobal("fetch", async (url: URL, { method = "GET", body, headers }: RequestInit) => {
    const route = `${method} ${url.pathname}`;
    const sent = typeof body === "string" ? JSON.parse(body) : undefined;
    requests.push({ route, body: sent, headers: new Headers(headers) });
    const answer = answers[route] ?? (() => refusal(404, "API route not found"));
    const result = typeof answer === "function" ? await answer(sent as never) : answer;
    return result instanceof Response ? result : Response.json(result);
  });
  onTestFinished(() => {
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });

  return {
    /** Change these to change what the host says from now on. */
    answers,
    requests,
    /** The bodies sent to one route, in order. */
    sentTo: (route: string) => requests.filter((it) => it.route === route).map((it) => it.body),
  };
}

export function refusal(status: number, error: string, code?: string) {
  return Response.json({ error, code }, { status });
}

/** An answer that arrives when the test says so. */
export function heldAnswer<Answer>() {
  let give: (answer: Answer) => void = () => {};
  const answer = new Promise<Answer>((resolve) => {
    give = resolve;
  });
  return { wait: () => answer, give };
}
