import { beforeEach, expect, it, vi } from "vitest";
import { API_SESSION, fakeHost, refusal } from "./testing/fake-host";

// The client holds its session for the life of the page, so each test loads it anew.
let api: typeof import("./api-client");
beforeEach(async () => {
  vi.resetModules();
  api = await import("./api-client");
});

it("asks for the session once, and again only after that failed", async () => {
  const getApiSession = vi
    .fn()
    .mockRejectedValueOnce(new Error("Not yet"))
    .mockResolvedValue(API_SESSION);
  fakeHost({ "GET /api/health": { ok: true } }, { getApiSession });

  const together = await Promise.allSettled([api.apiGet("/api/health"), api.apiGet("/api/health")]);
  expect(together.map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  expect(await api.apiGet("/api/health")).toEqual({ ok: true });
  await api.apiGet("/api/health");
  expect(getApiSession).toHaveBeenCalledTimes(2);
});

it.each(["https://example.com/api", "//example.com/api", "http://127.0.0.1:4001/api"])(
  "never sends the token to %s",
  async (address) => {
    const host = fakeHost();
    await expect(api.apiFetch(address)).rejects.toThrow(
      "Refusing to send API credentials outside the local API",
    );
    expect(host.requests).toEqual([]);
  },
);

it("puts its own token in place of a caller's, and tells no body from null", async () => {
  const host = fakeHost({ "POST /api/jobs": {} });
  await api.apiFetch("/api/jobs", {
    method: "POST",
    headers: { "x-tolmira-auth": "mine", Range: "bytes=0-" },
  });
  await api.apiPost("/api/jobs");
  await api.apiPost("/api/jobs", null);

  const [raw, empty] = host.requests.map(({ headers }) => headers);
  expect([raw?.get("X-Tolmira-Auth"), raw?.get("Range")]).toEqual([
    API_SESSION.authToken,
    "bytes=0-",
  ]);
  expect(empty?.get("Content-Type")).toBe("application/json");
  expect(host.sentTo("POST /api/jobs")).toEqual([undefined, undefined, null]);
});

it.each([
  { answer: refusal(507, "No room.", "full"), code: "full", message: "No room.", text: "No room." },
  { answer: refusal(500, ""), code: null, message: null, text: "" },
  {
    answer: new Response("<html>", { status: 502 }),
    code: null,
    message: null,
    text: "API error 502",
  },
])("words a refusal with status $answer.status", async ({ answer, ...expected }) => {
  fakeHost({ "GET /api/jobs": () => answer });
  const error = await api.apiGet("/api/jobs").catch((failure) => failure);
  expect(error).toMatchObject({ name: "ApiError", status: answer.status });
  expect({
    code: api.apiErrorCode(error),
    message: api.apiErrorMessage(error),
    text: api.errorText(error, "Fallback"),
  }).toEqual(expected);
});
