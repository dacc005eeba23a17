import { expect, it } from "vitest";
import { GIB } from "../../shared/byte-units";
import { getModelLockEntry } from "../models/lock";
import { lockedArtifact, MUSIC, QWEN, SFX } from "../models/testing/store-contents";
import { assertOnboardingSpace, buildOnboardingPlan } from "./onboarding-plan";

const smallMac = { isAppleSilicon: true, totalMemoryBytes: 8 * GIB };
const bytesOf = (modelId: string) => getModelLockEntry(modelId).totalBytes;
const sfxOwnBytes = lockedArtifact(SFX, "dit").size;

it.each([
  [true, 16 * GIB, ["stable-audio-3-medium", "qwen3-4b-instruct-2507"], "/songs"],
  [true, 16 * GIB - 1, [MUSIC, SFX, QWEN], "/samples"],
  [true, 8 * GIB - 1, [], "/samples"],
  [false, 64 * GIB, [], "/samples"],
])(
  "Apple Silicon %s with %i bytes gets %j",
  (isAppleSilicon, totalMemoryBytes, ids, destination) => {
    const plan = buildOnboardingPlan({ isAppleSilicon, totalMemoryBytes }, () => false);
    expect(plan.models.map((model) => model.id)).toEqual(ids);
    expect(plan).toMatchObject({ destination, supported: ids.length > 0 });
  },
);

it.each([
  [[], bytesOf(MUSIC) + sfxOwnBytes + bytesOf(QWEN), bytesOf(MUSIC) + 3 * GIB],
  [[SFX], sfxOwnBytes + bytesOf(QWEN), 3 * GIB],
  [[MUSIC, SFX], bytesOf(QWEN), 2 * GIB],
  [[MUSIC, SFX, QWEN], 0, 0],
])(
  "with %j installed, counts shared files once",
  (installed, downloadBytes, requiredModelBytes) => {
    const plan = buildOnboardingPlan(smallMac, (id) => installed.some((other) => other === id));
    expect(plan).toMatchObject({ downloadBytes, requiredModelBytes });
  },
);

it("takes a model that can't be looked at for not installed", () => {
  const plan = buildOnboardingPlan(smallMac, (id) => {
    if (id === SFX) throw new Error("unplugged");
    return true;
  });
  expect(plan.models.map((model) => model.installed)).toEqual([true, false, true]);
});

it.each([
  [{ modelFree: 11 * GIB, sameVolume: true }, null],
  [{ modelFree: 11 * GIB - 1, sameVolume: true }, "Model storage needs at least 11.0 GB free."],
  [{ modelFree: 10 * GIB }, null],
  [{ modelFree: 10 * GIB - 1 }, "Model storage needs at least 10.0 GB free."],
  [{ modelFree: 10 * GIB, libraryFree: 2 * GIB - 1 }, "Library storage needs at least 2 GB free"],
])("judges the space %j", (space, message) => {
  const plan = { downloadBytes: 9 * GIB, requiredModelBytes: 10 * GIB };
  const judge = () =>
    assertOnboardingSpace({ plan, libraryFree: 2 * GIB, sameVolume: false, ...space });
  if (message) expect(judge).toThrow(message);
  else expect(judge).not.toThrow();
});
