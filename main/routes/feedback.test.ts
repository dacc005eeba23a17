/*
 * Tests the feedback route over HTTP, with a local server in the place of the feedback service.
 * That server records the forms it accepts, so a test can compare both the answer to the client
 * and what was sent on. Refused forms and failing services must leave the record empty.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { type Misbehaviour, UpdateFeedServer } from "../../platform/update-feed/feed";
import { createFeedbackRouter } from "./feedback";
import { serveRouter } from "./testing/serve-router";

/**
 * A valid form, from which each refusal row departs by the fields it names.
 */
const FORM = { type: "bug", comment: "It hums." };

async function feedbackApi() {
  const service = await UpdateFeedServer.start();
  vi.stubEnv("TOLMIRA_FEEDBACK_URL", service.settings.TOLMIRA_FEEDBACK_URL);
  // Registered before the router is served, so the environment and the server are put back even if
  // a later step fails.
  onTestFinished(() => {
    vi.unstubAllEnvs();
    service.close();
  });
  const router = createFeedbackRouter({
    appVersion: "1.0.0",
    platform: "darwin",
    architecture: "arm64",
  });
  return { service, api: await serveRouter("/api/feedback", router) };
}

it("forwards the trimmed form with what the application is", async () => {
  const { api, service } = await feedbackApi();
  // A blank email is accepted and forwarded as null, since the address is optional, and the
  // comment loses its outer whitespace.
  expect(await api.post("", { email: " ", type: "other", comment: " Thanks\n" })).toEqual({
    status: 201,
    body: { submitted: true },
  });
  expect(service.feedback).toEqual([
    {
      email: null,
      type: "other",
      comment: "Thanks",
      app_version: "1.0.0",
      platform: "darwin",
      architecture: "arm64",
    },
  ]);
});

// The first row breaks two rules, and its message shows that unknown fields are reported before a
// wrong type. The very long address must be refused within the test's time, which a heavily
// backtracking pattern would not manage. The 5,001 characters are one over the limit.
it.each([
  [{ name: "Mira", type: 1 }, "Feedback contains an unsupported field."],
  [{ email: null }, "Email must be a string."],
  [{ email: "mira@home" }, "Enter a valid email address."],
  [{ email: `a@${".".repeat(900_000)}@` }, "Enter a valid email address."],
  [{ type: "Bug" }, "Type must be bug, feature, or other."],
  [{ comment: " " }, "Comment is required."],
  [{ comment: "x".repeat(5001) }, "Comment must be at most 5,000 characters."],
])("refuses form %#, and sends nothing", async (change, error) => {
  const { api, service } = await feedbackApi();
  expect(await api.post("", { ...FORM, ...change })).toEqual({
    status: 400,
    body: { error, code: "validation" },
  });
  expect(service.feedback).toEqual([]);
});

it.each<[string, Misbehaviour | undefined, number]>([
  ["refuses", (response) => response.writeHead(400).end(), 502],
  ["redirects", (response) => response.writeHead(307, { Location: "tolmira_feedback" }).end(), 503],
  ["has no address", undefined, 503],
])("says so when the service %s", async (_what, misbehave, status) => {
  const { api, service } = await feedbackApi();
  service.next.feedback = misbehave;
  // The row without a misbehaviour is the one for a missing address, so the server is left alone
  // and the setting emptied.
  if (!misbehave) vi.stubEnv("TOLMIRA_FEEDBACK_URL", "");
  // A client that follows a 307 repeats the POST with its body, so the empty record also shows
  // that the form was not sent again after the redirect.
  expect([(await api.post("", FORM)).status, service.feedback]).toEqual([status, []]);
});
