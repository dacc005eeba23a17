/*
 * Fixes the exact text that redaction leaves behind, for plain strings first and then for objects
 * and nested errors. The home folder is passed in for the strings, so the results don't depend on
 * the machine.
 */
import { DrizzleQueryError } from "drizzle-orm";
import { expect, it } from "vitest";
import { errorMessage } from "../../shared/errors";
import { redactLogText, sanitizeLogArguments } from "./log-redaction";

const x = (length: number) => "x".repeat(length);

it.each([
  ["in /home/ada/Tolmira and /home/ada", "in ~/Tolmira and ~"],
  [`Authorization: Bearer ${x(8)}`, "Authorization=[redacted]"],
  [`{"authorization":"Basic ${x(8)}=","a":1}`, '{"authorization=[redacted],"a":1}'],
  ["x-tolmira-import-token: a, next", "x-tolmira-import-token=[redacted], next"],
  ["{ 'X-Tolmira-Sidecar-Auth': 'abc' }", "{ 'X-Tolmira-Sidecar-Auth=[redacted] }"],
  ["/file?token=abc&size=3#top", "/file?token=[redacted]&size=3#top"],
  [`got hf_${x(16)}, thanks`, "got [redacted-hf-token], thanks"],
  [`ghs_${x(16)}`, "[redacted-github-token]"],
  [`sk-proj-${x(16)}`, "[redacted-api-key]"],
  [`apiKey: ${x(12)}`, "apiKey=[redacted]"],
  [`{"authToken":"${x(12)}"}`, '{"authToken=[redacted]"}'],
  [`Access Token = ${x(12)}`, "Access Token=[redacted]"],
])("masks %s", (text, redacted) => {
  expect(redactLogText(text, "/home/ada")).toBe(redacted);
});

// Each sample just misses a rule. The values are one character short of the minimum of 8, 16 or
// 12, "task-" holds "sk-" without a word boundary before it, and a home of "/" is not replaced.
it.each([
  `Authorization: Bearer ${x(7)}`,
  `hf_${x(15)}`,
  `task-${x(16)}`,
  `apiKey: ${x(11)}`,
  "/a",
])("leaves %s alone", (text) => expect(redactLogText(text, "/")).toBe(text));

it("masks secrets inside objects, and in the causes of an error", () => {
  const error = new Error("Request failed", { cause: new Error(`refused hf_${x(20)}`) });
  const [headers, stack] = sanitizeLogArguments([{ headers: { "X-Tolmira-Auth": x(64) } }, error]);
  // The quotes and colon between name and value are swallowed with the secret, so the result is no
  // longer a well-formed literal.
  expect(headers).toBe("{ headers: { 'X-Tolmira-Auth=[redacted] } }");
  expect(stack).toMatch(/^Error: Request failed\n +at .*Caused by: .*\[redacted-hf-token\]/s);
});

it("tells why a query failed, also among several failures, but not what it was given", () => {
  // The line break inside the parameter shows that the whole message is replaced, not just its
  // first line.
  const failed = new DrizzleQueryError("select $1", ["my\nprompt"], new Error("disk is full"));
  const both = new AggregateError([failed, new Error("close failed")], "Both failed");
  // The failed query sits two levels down, inside an aggregate that is itself a cause.
  const [text] = sanitizeLogArguments([new Error("Not durable", { cause: both })]);

  expect(text).toMatch(/Both failed.*Failed query: select \$1\n +at .*disk is full.*close failed/s);
  expect(text).not.toContain("prompt");
  expect(errorMessage(failed)).toBe("disk is full");
});
