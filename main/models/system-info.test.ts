/*
 * Checks which machines a model is judged fit for and what the system info reports. The judging
 * tests change a few facts of a built `systemInfo` and pass it in, so the real machine plays no
 * part, while the last two tests call `getSystemInfo` itself under a changed environment or
 * storage location.
 */
import { expect, it, onTestFinished, vi } from "vitest";
import { GIB } from "../../shared/byte-units";
import { privateDataHome } from "../storage/testing/private-data-home";
import { removableDrive } from "../storage/testing/removable-drive";
import { requireCatalogModel } from "./catalog";
import { evaluateCompatibility, getSystemInfo, hardwareRecommendation } from "./system-info";
import { systemInfo } from "./testing/builders";
import { MUSIC, QWEN } from "./testing/store-contents";

const BASE = "magenta-realtime-2-base";
const MEDIUM = "stable-audio-3-medium";
const CHIP = "Live sessions require an M2 Max, M3 Max, M4 Pro, M5 Pro, or M5 Max Mac.";
const DISK = "Needs roughly 3 GB of free disk at ~/Tolmira/Models.";
const intel = { isAppleSilicon: false, chipFamily: "Intel(R) Core(TM) i7" };

// The memory and disk limits are inclusive: exactly 8 GB and 3 GB pass, and one byte less fails.
// An Intel machine gets no chip reason on top of the Apple Silicon one, and otherwise reasons add
// up in the order of the checks.
it.each([
  [BASE, intel, ["Requires Apple Silicon."]],
  ["chatterbox", intel, []],
  [BASE, { chipFamily: "Apple M4 Max" }, [CHIP]],
  [BASE, { chipFamily: null }, [CHIP]],
  [BASE, { chipFamily: "Apple M4 Pro" }, []],
  [MUSIC, { totalMemoryBytes: 8 * GIB, freeDiskBytes: 3 * GIB }, []],
  [MUSIC, { freeDiskBytes: 3 * GIB - 1 }, [DISK]],
  [
    MUSIC,
    { ...intel, totalMemoryBytes: 8 * GIB - 1, freeDiskBytes: 0 },
    ["Requires Apple Silicon.", "Requires at least 8 GB of system memory.", DISK],
  ],
])("judges %s on %j", (id, machine, reasons) => {
  expect(evaluateCompatibility(requireCatalogModel(id), systemInfo(machine))).toEqual({
    compatible: reasons.length === 0,
    reasons,
  });
});

it.each([
  [MEDIUM, 8, "unavailable"],
  [MEDIUM, 16, "recommended"],
  [MUSIC, 8, "supported"],
  [QWEN, 8, "recommended"],
  [QWEN, 16, "supported"],
  ["qwen3-4b-instruct-2507", 16, "recommended"],
  ["ace-step-1.5-xl-turbo", 16, "unavailable"],
  ["magenta-realtime-2-small", 8, undefined],
])("calls %s with %i GB of memory %s, however full the disk", (id, memory, status) => {
  // `MUSIC` needs 3 GB of disk, yet with none free it still comes out as supported, because the
  // recommendation rests on the runtime check alone.
  const system = systemInfo({ totalMemoryBytes: memory * GIB, freeDiskBytes: 0 });
  expect(hardwareRecommendation(requireCatalogModel(id), system)?.status).toBe(status);
});

it("reads the profile that the environment names", () => {
  expect(getSystemInfo()).toMatchObject({ isAppleSilicon: true, modelRoot: "~/Tolmira/Models" });
  vi.stubEnv("TOLMIRA_MACHINE_PROFILE", "platform/machine/intel-16gb.json");
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(getSystemInfo()).toMatchObject({ isAppleSilicon: false, totalMemoryBytes: 16 * GIB });
});

it("fails while the model drive is away", async () => {
  const drive = removableDrive();
  await privateDataHome({ activeModelStorageLocation: drive.base });
  // The drive goes away only after its location has been set, as when a user unplugs it later.
  drive.unplug();
  expect(getSystemInfo).toThrow(`Tolmira cannot reach the model storage location ${drive.base}.`);
});
