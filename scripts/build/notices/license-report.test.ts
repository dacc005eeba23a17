import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { licenseReport, packagesOf } from "./license-report.mjs";

function reportOf(packages: Record<string, Record<string, string>>) {
  const root = temporaryFolder();
  const folders = Object.entries(packages).map(([id, files]) => {
    const [name, version] = id.split("@");
    const folder = `node_modules/${name}`;
    mkdirSync(join(root, folder), { recursive: true });
    const manifest = { "package.json": JSON.stringify({ name, version, license: "MIT" }) };
    for (const [file, text] of Object.entries({ ...files, ...manifest })) {
      writeFileSync(join(root, folder, file), text);
    }
    return folder;
  });
  return licenseReport([...folders, ...folders], root);
}

it("finds the innermost package of each file", () => {
  expect(
    packagesOf([
      "main/index.ts",
      "node_modules/a/index.js",
      "\0/home/me/node_modules/a/lib/more.js?commonjs",
      "node_modules/a/node_modules/@scope/b/index.js",
    ]),
  ).toEqual(["node_modules/a", "node_modules/a/node_modules/@scope/b"]);
});

it("lists each package once, by name, with its own text or a reviewed one", () => {
  const report = reportOf({
    "zebra@1.0.0": { "Licence.md": "Take it.\r\n  Really.\r\n", NOTICE: "By Z." },
    "gearhash-jit@1.0.2": {},
  });
  expect(report).toContain("Installed package instances: 2\n");
  expect(report).toMatch(
    /gearhash-jit@1.0.2.*reviewed fallback.*MIT License.*zebra@1.0.0.*file Licence.md\n-{80}\nTake it.\n {2}Really.\n.*By Z\./s,
  );
});

it("names every package without a licence text, also a version that nobody has reviewed", () => {
  expect(() =>
    reportOf({ "bare@1.0.0": { NOTICE: "Ours.", LICENSE: "\n" }, "gearhash-jit@1.0.3": {} }),
  ).toThrow("No license text was found for bare@1.0.0, gearhash-jit@1.0.3.");
});
