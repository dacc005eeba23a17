/*
 * Checks which message, if any, follows from each way an audio export can end. A notifier that
 * writes down its calls in order stands in for the real one, and the whole list is compared, so a
 * message too many fails a test as surely as a missing one.
 */
import { expect, it } from "vitest";
import { exportGeneratedAudioWithToast, exportProjectAudioWithToast } from "./export-reports";

function notifier() {
  const said: string[] = [];
  return {
    said,
    success: (text: string) => said.push(text),
    warning: (text: string) => said.push(`Warning: ${text}`),
    error: () => said.push("Error"),
  };
}

// The last row passes no export function at all, which has to read as a failure just like the
// rejected promise. A cancelled export must leave the list empty.
it.each([
  [async () => ({ status: "exported", fileName: "Kick.wav" }) as const, ["Exported Kick.wav"]],
  [async () => ({ status: "cancelled" }) as const, []],
  [() => Promise.reject(new Error("Disk full")), ["Error"]],
  [undefined, ["Error"]],
])("reports the export of a variation (%#)", async (exportAudio, said) => {
  const variation = { projectKind: "sample", projectId: "p", variationId: "v" } as const;
  const told = notifier();
  await exportGeneratedAudioWithToast(
    { ...variation, range: "trimmed", format: "wav" },
    exportAudio,
    told,
  );
  expect(told.said).toEqual(said);
});

it.each([
  [1, 0, "Exported 3 WAV files from 1 item to Demo"],
  [
    2,
    1,
    "Warning: Exported 3 WAV files from 2 items to Demo; skipped 1 item without an official take",
  ],
])("reports a folder of %i items, with %i skipped", async (itemCount, skippedItemCount, text) => {
  const result = { directoryName: "Demo", fileCount: 3, itemCount, skippedItemCount };
  const told = notifier();
  await exportProjectAudioWithToast("p", async () => ({ status: "exported", ...result }), told);
  expect(told.said).toEqual([text]);
});
