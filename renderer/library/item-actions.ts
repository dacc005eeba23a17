import { generatedAudioProjectApi } from "../api/generated-audio-api";
import { notify } from "../page-kit/notify";
import type { PersistentPreviewStore } from "../playback/player/preview-store";
import type { LibraryCardItem } from "./library-card-items";

// What a card's menu does, on whichever page the card stands.

export async function copyPrompt({ prompt }: LibraryCardItem) {
  if (!prompt) return;
  const copied = await window.electronAPI?.writeClipboardText?.(prompt).then(
    () => true,
    () => false,
  );
  if (copied) notify.success("Prompt copied");
  else notify.error("Couldn’t copy prompt");
}

export async function deleteLibraryItem(
  { projectKind, projectId }: LibraryCardItem,
  player: PersistentPreviewStore | null,
) {
  player?.dropItem(projectKind, projectId);
  await generatedAudioProjectApi(projectKind).deleteProject(projectId);
  // Its card could still be played while the host was at work.
  player?.dropItem(projectKind, projectId);
}
