import { expect, it } from "vitest";
import { normalizeRendererDiagnostic } from "./renderer-diagnostics";

it.each([null, "text", {}, { scope: 3 }, { scope: "  " }])("refuses %j", (value) => {
  expect(normalizeRendererDiagnostic(value)).toBeNull();
});

it("fills in what is missing and leaves out what is empty", () => {
  const report = { scope: " drawing ", name: "", message: 4, stack: "", context: { a: {} } };
  expect(normalizeRendererDiagnostic(report)).toStrictEqual({
    scope: "drawing",
    name: "Error",
    message: "",
  });
});

it("cuts every text, and keeps the first sixteen plain context values", () => {
  const long = "x".repeat(5000);
  const context = [long, Number.NaN, [], null, true, ...Array(20).fill(1)];
  const report = { scope: long, name: long, message: long, stack: long, context };
  const { context: kept = {}, ...texts } = normalizeRendererDiagnostic(report) ?? {};

  expect(Object.values<string>(texts).map((text) => text.length)).toEqual([120, 200, 1000, 4000]);
  expect(Object.values(kept)).toEqual(["x".repeat(200), null, true, ...Array(13).fill(1)]);
});
