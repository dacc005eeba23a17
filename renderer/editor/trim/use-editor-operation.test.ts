/*
 * Checks that an export or a handoff first stores a trim whose save has failed, and that nothing
 * leaves if it fails again. The helper builds a real queue and stubs the export bridge. Save and
 * export push to one list, so the tests compare the order of the steps as well as their number.
 */
import { act, renderHook } from "@testing-library/react";
import { expect, it, onTestFinished, vi } from "vitest";
import { TrimSaveQueue } from "./trim-save-queue";
import { useEditorOperation } from "./use-editor-operation";

const TAKE = { projectKind: "tone", projectId: "a", variationId: "take-1" } as const;
const EXPORTED = { status: "exported", fileName: "Bell.m4r" };
const failed = (message: string) => ({ status: "failed", message });

/** An editor whose last edit failed to save. Each step that it takes from here is noted. */
async function withUnsavedEdit({ saves = true, exported = EXPORTED as object | Error }) {
  const steps: string[] = [];
  const save = vi.fn(async () => {
    await Promise.resolve();
    if (!saves) throw new Error("Broken");
    steps.push("saved");
  });
  // Overrides the first call only. The enqueue below therefore ends in an error and leaves the
  // queue unsettled, and the next save runs the function above.
  save.mockRejectedValueOnce(new Error("Broken"));
  const queue = new TrimSaveQueue({ startFrame: 0, endFrame: 9 }, save, () => {});
  await queue.enqueue({ startFrame: 5, endFrame: 9 });
  vi.stubGlobal("electronAPI", {
    async exportGeneratedAudio() {
      steps.push("exported");
      if (exported instanceof Error) throw exported;
      return exported;
    },
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  return { steps, editor: renderHook(() => useEditorOperation(queue)).result };
}

it.each([
  [{}, ["saved", "exported"], { status: "succeeded", message: "Exported Bell.m4r" }],
  [{ exported: { status: "cancelled" } }, ["saved", "exported"], null],
  [{ exported: new Error() }, ["saved", "exported"], failed("Couldn’t export tone. Try again.")],
  [{ saves: false }, [], failed("Couldn’t save the trim. Try again.")],
])("exports once for two clicks, and only a stored trim (%#)", async (host, expected, shown) => {
  const { steps, editor } = await withUnsavedEdit(host);
  const click = () => editor.current.exportAudio({ ...TAKE, range: "trimmed", format: "m4r" });
  // Both clicks come before a new render, so only the hook's ref can stop the second one. Without
  // it the list would hold two exports.
  await act(() => Promise.all([click(), click()]));
  expect([steps, editor.current.operation]).toEqual([expected, shown]);
});

it.each([
  [true, ["saved", "left"]],
  [false, []],
])("goes on to the audiogram only with a stored trim (%s)", async (saves, expected) => {
  const { steps, editor } = await withUnsavedEdit({ saves });
  await act(() => editor.current.handOff(() => steps.push("left")));
  expect(steps).toEqual(expected);
});
