/*
 * Runs an audio export through a function that may be absent, and turns the outcome into at most
 * one call on the notifier. A rejection and a missing function both end as an undefined result,
 * which is the error case. The project export warns instead of reporting success when items were
 * skipped.
 */
import type { ElectronApi } from "../../shared/bridge";
import type { GeneratedAudioExportRequest } from "../../shared/exports";

interface ExportNotifier {
  success(text: string): void;
  warning(text: string): void;
  /** The caller knows best how to say what failed. */
  error(): void;
}

/** An export that the user called off says nothing. */
export async function exportGeneratedAudioWithToast(
  request: GeneratedAudioExportRequest,
  exportAudio: ElectronApi["exportGeneratedAudio"] | undefined,
  notifier: ExportNotifier,
) {
  // Without a function the optional call skips the rest of the chain too, so the result is
  // undefined and nothing throws.
  const result = await exportAudio?.(request).catch(() => undefined);
  if (!result) notifier.error();
  else if (result.status === "exported") notifier.success(`Exported ${result.fileName}`);
}

export async function exportProjectAudioWithToast(
  projectId: string,
  exportAudio: ElectronApi["exportTolmiraProjectAudio"] | undefined,
  notifier: ExportNotifier,
) {
  const result = await exportAudio?.(projectId).catch(() => undefined);
  if (!result) return notifier.error();
  if (result.status !== "exported") return;
  const { fileCount, itemCount, directoryName, skippedItemCount } = result;
  const text = `Exported ${fileCount} WAV files from ${items(itemCount)} to ${directoryName}`;
  if (skippedItemCount === 0) notifier.success(text);
  else notifier.warning(`${text}; skipped ${items(skippedItemCount)} without an official take`);
}

function items(count: number) {
  return count === 1 ? "1 item" : `${count} items`;
}
