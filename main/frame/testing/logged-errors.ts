import { onTestFinished, vi } from "vitest";
import { sanitizeLogArguments } from "../log-redaction";

/** Collects the error records of this test, as they would stand in the log. */
export function loggedErrors(): string[] {
  const records: string[] = [];
  const spy = vi.spyOn(console, "error").mockImplementation((...args) => {
    records.push(sanitizeLogArguments(args).join(" "));
  });
  onTestFinished(() => spy.mockRestore());
  return records;
}
