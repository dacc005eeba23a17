/*
 * Checks how an install turns a lack of disk space into one message, whether it is noticed
 * beforehand or in the middle of the work. Both installs get a fetch that fails the test when
 * called, so neither may reach the network. The rest covers the match between lock and catalog and
 * the rounding of sizes.
 */
import { expect, it } from "vitest";
import { privateDataHome } from "../../storage/testing/private-data-home";
import { requireCatalogModel } from "../catalog";
import { getModelLockEntry } from "../lock";
import { systemInfo } from "../testing/builders";
import { MUSIC } from "../testing/store-contents";
import { DownloadTransfer } from "./download-transfer";
import { formatBytes, installPackage, resolvePackageArtifacts } from "./package-install";

it("asks the hub for nothing when the package is larger than the free disk", async () => {
  const install = installPackage({
    model: { ...requireCatalogModel(MUSIC), minFreeDiskBytes: 0 },
    // One byte less than the package needs is the smallest shortage that must be refused.
    readSystem: () => systemInfo({ freeDiskBytes: getModelLockEntry(MUSIC).totalBytes - 1 }),
    hub: { accessToken: undefined, fetch: () => expect.unreachable() },
    signal: new AbortController().signal,
    transfer: new DownloadTransfer(),
    hadModelStorage: false,
    report() {},
  });
  await expect(install).rejects.toMatchObject({
    message: "Not enough free disk for a 1.8 MB package.",
    code: "disk",
  });
});

it("says the same when the disk fills on the way", async () => {
  await privateDataHome();
  const install = installPackage({
    model: requireCatalogModel(MUSIC),
    readSystem: () => systemInfo(),
    hub: { accessToken: undefined, fetch: () => expect.unreachable() },
    signal: new AbortController().signal,
    transfer: new DownloadTransfer(),
    hadModelStorage: false,
    // The first report comes before any file is fetched but inside the guarded part of the
    // install, so its ENOSPC is translated like one from a real write.
    report() {
      throw Object.assign(new Error("write failed"), { code: "ENOSPC" });
    },
  });
  await expect(install).rejects.toThrow("Not enough free disk for a 1.8 MB package.");
});

it("refuses a package whose lock names other repositories than the catalog", () => {
  const model = { ...requireCatalogModel(MUSIC), sources: [{ repo: "somebody/else" }] };
  expect(() => resolvePackageArtifacts(model)).toThrow(
    `Model lock sources do not match the catalog for ${MUSIC}.`,
  );
});

// 10,239 bytes are 9.999 KB, which is below 10 and so keeps its decimal even though it rounds to
// 10.0. Past TB there is no larger unit, so the number just grows.
it.each([
  [1023, "1023 B"],
  [10_239, "10.0 KB"],
  [1_919_674_322, "1.8 GB"],
  [19_953_376_749, "19 GB"],
  [2 ** 50, "1024 TB"],
])("writes %i bytes as %s", (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});
