/*
 * Drives the account against a local test hub that records each request, so the tests can count
 * how often and with which token it was asked. An injected clock stands in for real time, and a
 * fault switch makes the hub fall silent to hold a lookup open. The last tests cover which address
 * a token may be sent to.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { ModelHub } from "../../../platform/model-hub/hub";
import { setApiKey } from "../../storage/api-keys";
import { privateDataHome } from "../../storage/testing/private-data-home";
import { startTestHub } from "../testing/test-hub";
import { modelHubUrl } from "./hub-address";
import { boundedHubFetch } from "./hub-client";
import { HuggingFaceAccount } from "./hugging-face-account";

let hub: ModelHub;

beforeEach(async () => {
  await privateDataHome();
  hub = await startTestHub();
});

it.each([
  ["hf_user", { identity: { name: "stand-in", fullname: "Stand-in Account" }, error: null }],
  ["hf_org", { identity: { name: "stand-in" }, error: null }],
  ["hf_invalid", { identity: null, error: "Hugging Face token validation failed." }],
])("asks once a minute whose %s is, however many ask", async (token, answer) => {
  let now = 0;
  const account = new HuggingFaceAccount({ now: () => now });
  setApiKey("huggingface", token);

  // The second call starts while the first is still waiting and finds its lookup already stored,
  // so both share one request.
  const [status] = await Promise.all([account.status(), account.status()]);
  expect(status).toEqual({
    encryptionAvailable: true,
    configured: true,
    gatedAccess: null,
    ...answer,
  });
  // The lookup made at 0 expires at 60,000 and must be strictly later than the clock to count, so
  // 59,999 still reuses it and 60,000 does not.
  now = 59_999;
  await account.status();
  expect(hub.requests).toHaveLength(1);

  now = 60_000;
  await account.status();
  // A refresh asks although the answer is fresh. The next call asks because the digest of the new
  // token differs from the stored one.
  await account.status({ refresh: true });
  setApiKey("huggingface", "hf_another");
  await account.status();
  expect(hub.requests.map((request) => request.token)).toEqual([token, token, token, "hf_another"]);
});

it("keeps answering what it knows while a refresh waits for the hub", async () => {
  const account = new HuggingFaceAccount({ now: () => 0 });
  setApiKey("huggingface", "hf_user");
  const known = await account.status();

  hub.fault = { silent: true };
  const refreshed = account.status({ refresh: true });
  expect(await account.status()).toEqual(known);

  // Closing the hub fails the open request. That failure becomes null and replaces the known
  // identity, as the last call shows.
  await hub.close();
  expect((await refreshed).identity).toBeNull();
  expect((await account.status()).identity).toBeNull();
});

it("gives up on a hub that doesn't answer", async () => {
  hub.fault = { silent: true };
  await expect(boundedHubFetch(10)(hub.url)).rejects.toThrow("aborted");
});

// The second host merely begins like a loopback address, the third has one as its user name, and
// the last is no URL at all.
it.each([
  "http://example.com",
  "http://127.0.0.1.example.com",
  "http://127.0.0.1@example.com",
  "x",
])("sends no token to %s, named in the environment", async (address) => {
  vi.stubEnv("TOLMIRA_MODEL_HUB_URL", address);
  await expect(modelHubUrl()).rejects.toThrow("must have a loopback address");
});

it("ignores the environment when the real lock ships", async () => {
  expect(await modelHubUrl({ isStandIn: false })).toBe("https://huggingface.co");
});
