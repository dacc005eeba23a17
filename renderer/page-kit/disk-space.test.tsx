import { act, fireEvent, renderHook, screen } from "@testing-library/react";
import { beforeEach, expect, it } from "vitest";
import { GIB } from "../../shared/byte-units";
import { diskSpaceTier } from "../../shared/disk-space";
import { ApiError } from "../api/api-client";
import { fakeHost, refusal } from "../api/testing/fake-host";
import { passTime, stopTime } from "../api/testing/pass-time";
import { DiskSpaceProvider, diskSpaceWarningText, useDiskSpace } from "./disk-space";

beforeEach(stopTime);

/** A drive with so many gigabytes free. Null is a host that can't say. */
async function watch(gigabytes: number | null) {
  const drive = { gigabytes };
  const host = fakeHost({
    "GET /api/system/disk-space": () => {
      if (drive.gigabytes === null) return refusal(500, "Unknown");
      const freeBytes = drive.gigabytes * GIB;
      return { tier: diskSpaceTier(freeBytes), freeBytes, criticalBytes: 2 * GIB, libraryPath: "" };
    },
  });
  const { result: disk } = renderHook(useDiskSpace, { wrapper: DiskSpaceProvider });
  await passTime();
  return { drive, host, disk };
}

const warning = () => screen.queryByRole("heading")?.textContent;

it("warns of a low disk once, and of a full one at every check", async () => {
  const { drive, disk } = await watch(5);
  expect(diskSpaceWarningText(disk.current.status)).toBe(
    "5 GB of disk space is free. Generating stops below 2 GB.",
  );
  fireEvent.click(screen.getByText("Got it"));
  await passTime(15_000);
  expect(warning()).toBeUndefined();

  drive.gigabytes = 1;
  for (const _check of [1, 2]) {
    await passTime(15_000);
    expect(warning()).toBe("Your disk is almost full");
    fireEvent.click(screen.getByText("Continue without generating"));
    expect(warning()).toBeUndefined();
  }
  expect(disk.current.blocked).toBe(true);
});

it("notices the room that was made, and then stops asking", async () => {
  const { drive, host } = await watch(1);
  drive.gigabytes = 50;
  fireEvent.click(screen.getByText("Check again"));
  await passTime();
  expect(warning()).toBeUndefined();
  await passTime(60_000);
  expect(host.requests).toHaveLength(2);
});

it.each([
  { before: 50, now: 1, admits: false },
  { before: 1, now: 5, admits: true },
  { before: 1, now: null, admits: false },
  { before: null, now: null, admits: true },
])("with $before GB before and $now GB now, admits a generation: $admits", async (row) => {
  const { drive, disk } = await watch(row.before);
  drive.gigabytes = row.now;
  expect(await act(disk.current.ensureDiskSpaceForGeneration)).toBe(row.admits);
});

it("takes care of a refusal for lack of room, and of no other", async () => {
  const { drive, disk } = await watch(50);
  drive.gigabytes = 1;
  const errors = [
    new ApiError(500, {}),
    new ApiError(507, ""),
    new ApiError(409, { code: "insufficient_disk_space" }),
  ];
  expect(await act(async () => errors.map(disk.current.reportGenerationRefusal))).toEqual([
    false,
    true,
    true,
  ]);
  await passTime();
  expect(warning()).toBe("Your disk is almost full");
});
