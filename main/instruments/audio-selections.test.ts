/*
 * Checks how audio selections are issued, spent, refused and expired, through the same functions
 * the program calls. The file dialog and the session status are mocks handed in as a picker, while
 * the chosen file really exists on disk, because it is examined both when a token is issued and
 * when it is used. The session in the mocks is Vorel's, which decides the targets that pass.
 */
import { appendFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it, onTestFinished, vi } from "vitest";
import type { LiveSession } from "../../shared/instruments/live-session";
import { temporaryFolder } from "../../tests/setup/temporary-folder";
import { fakeWindow } from "../frame/testing/fake-window";
import { A, B, C } from "../inference/live/testing/requests";
import {
  clearInstrumentSelectionTokens,
  consumeInstrumentAudioPromptSelection,
  consumeVorelPrefillSelection,
  selectInstrumentAudioPrompt,
  selectVorelPrefillAudio,
} from "./audio-selections";

const target = { instrumentId: "vorel", sessionId: A, promptId: B } as const;

function vorelPicker() {
  const path = join(temporaryFolder(), "loop.wav");
  writeFileSync(path, "sound");
  const picker = {
    chooseFile: vi.fn(async (): Promise<string | null> => path),
    readStatus: vi.fn(async () => ({
      session: { id: A, instrumentId: "vorel" } as LiveSession | null,
    })),
  };
  return {
    ...picker,
    path,
    select: (change = {}) =>
      selectInstrumentAudioPrompt(fakeWindow(), { ...target, ...change }, picker),
    selectPrefill: () => selectVorelPrefillAudio(fakeWindow(), A, picker),
  };
}

it("tells the page the file's name alone, and only during its own session", async () => {
  const { select, chooseFile, readStatus } = vorelPicker();
  expect(await select()).toEqual({ selectionToken: expect.any(String), displayName: "loop.wav" });
  // The running session belongs to another instrument, so this fails before a dialog opens.
  await expect(select({ instrumentId: "collider" })).rejects.toThrow(
    "Collider live inference session not found",
  );
  // Here the session matches, but the missing prompt id is noticed before the file is chosen. That
  // leaves the first selection as the dialog's only call.
  await expect(select({ promptId: undefined })).rejects.toThrow("requires a prompt ID");
  expect(chooseFile).toHaveBeenCalledOnce();

  chooseFile.mockResolvedValueOnce(null);
  expect(await select()).toBeNull();
  // The session ends while the dialog is open. The second status check then refuses, and since no
  // token is issued, the file needn't exist.
  chooseFile.mockImplementationOnce(async () => {
    readStatus.mockResolvedValue({ session: null });
    return "/late.wav";
  });
  await expect(select()).rejects.toThrow(
    "Vorel live inference session ended during audio selection",
  );
});

it("uses a token up also when it is refused", async () => {
  const { select, path } = vorelPicker();
  // Each attempt spends its token, so the two refusals need a token each.
  const [misused, changed] = [await select(), await select()];
  const consume =
    (selection: typeof misused, change = {}) =>
    () =>
      consumeInstrumentAudioPromptSelection({ ...target, ...change }, selection?.selectionToken);
  // A wrong prompt id is refused, yet the token is gone: the correct target fails right after it.
  expect(consume(misused, { promptId: C })).toThrow("was not found for this session");
  expect(consume(misused)).toThrow("was not found or was already used");
  appendFileSync(path, "!");
  expect(consume(changed)).toThrow("Audio prompt selection changed after it was selected");
});

it("lets tokens end after a minute, or with their instrument's window", async () => {
  const { select, selectPrefill } = vorelPicker();
  const [prompt, prefill, closed] = [await select(), await selectPrefill(), await selectPrefill()];
  // The tokens were issued at this moment or earlier, so a full minute has passed for all three.
  vi.setSystemTime(Date.now() + 60_000);
  onTestFinished(() => void vi.useRealTimers());
  // Clearing another instrument must leave these tokens alone. Had they been dropped, the errors
  // below would say "not found" instead of "expired".
  clearInstrumentSelectionTokens("jam");
  expect(() => consumeInstrumentAudioPromptSelection(target, prompt?.selectionToken)).toThrow(
    "Audio prompt selection expired",
  );
  expect(() => consumeVorelPrefillSelection(A, prefill?.selectionToken)).toThrow(
    "Vorel prefill selection expired",
  );
  clearInstrumentSelectionTokens("vorel");
  expect(() => consumeVorelPrefillSelection(A, closed?.selectionToken)).toThrow("was not found");
});
