import { expect, it } from "vitest";
import { type Draft, type PromptedKind, parseComposerDraft, presetDraftsEqual } from "./drafts";
import {
  composerDraftFromNavigationState,
  composerHandoffFromNavigationState,
  composerHandoffState,
  composerNavigationState,
  presetSessionFromNavigationState,
} from "./navigation-state";
import { DRAFTS } from "./testing/drafts";

it.each<[PromptedKind, object, boolean]>([
  ["sample", { tempoBpm: 120.5, extra: 1 }, true],
  ["sample", { prompt: null }, false],
  ["sample", { mode: "expert" }, false],
  ["sample", { modelId: "stable-audio-3-small-sfx" }, false],
  ["sample", { type: "alarm" }, false],
  ["sample", { durationSeconds: "8" }, false],
  ["sample", { tempoBpm: Number.NaN }, false],
  ["sample", { musicalKey: "H major" }, false],
  ["sample", { advanced: { ...DRAFTS.sample.advanced, seed: 7 } }, false],
  ["sound-fx", { durationSeconds: 900 }, true],
  ["sound-fx", { musicalKey: "" }, false],
  ["sound-fx", { style: "loud" }, false],
  ["sound-fx", { playbackIntent: "twice" }, false],
  ["sound-fx", { advanced: { ...DRAFTS["sound-fx"].advanced, genre: "" } }, false],
  ["tone", { durationSeconds: 1 }, true],
  ["tone", { durationSeconds: 3, type: "alarm" }, false],
  ["tone", { durationSeconds: 31 }, false],
  ["tone", { tempoBpm: 120.5 }, false],
  ["tone", { modelId: "lyria-3.5" }, false],
  ["tone", { endingStyle: "immediate" }, false],
])("a %s draft with %j is one: %s", (kind, change, isDraft) => {
  const value = { ...DRAFTS[kind], ...change };
  expect(parseComposerDraft(kind, value)).toBe(isDraft ? value : undefined);
});

it.each<[PromptedKind, object, boolean]>([
  ["sample", { mode: "advanced" }, true],
  ["sample", { prompt: "warm keys\n" }, true],
  ["sample", { targetDurationSeconds: null, lyricsMode: "instrumental", lyricsText: "" }, true],
  ["sample", { lyricsMode: "generated" }, false],
  ["sample", { prompt: "cold keys" }, false],
  ["sample", { advanced: { ...DRAFTS.sample.advanced, style: "swung" } }, false],
  ["sound-fx", { style: "natural" }, false],
  ["sound-fx", { advanced: { ...DRAFTS["sound-fx"].advanced, seed: "1" } }, false],
  ["tone", { endingStyle: "loopable" }, false],
  ["tone", { aFieldOfTomorrow: 1 }, false],
])("a %s preset with %j is unchanged: %s", (kind, change, isEqual) => {
  expect(presetDraftsEqual(DRAFTS[kind], { ...DRAFTS[kind], ...change } as Draft)).toBe(isEqual);
});

it("reads a navigation's state only for the item and the kind that it was written for", () => {
  const draft = DRAFTS.tone;
  const session = { projectKind: "tone", presetId: "p", presetName: "P", baseline: draft } as const;
  const state = {
    ...composerHandoffState("tone", draft.prompt, draft),
    ...composerNavigationState("tone", "a", draft, session),
  };
  const read = (from: unknown, kind: PromptedKind, projectId: string) => [
    composerHandoffFromNavigationState(from, kind),
    presetSessionFromNavigationState(from, kind),
    composerDraftFromNavigationState(from, kind, projectId),
  ];
  const nothing = [undefined, undefined, undefined];

  expect(read(state, "tone", "a")).toEqual([draft, session, draft]);
  expect(read(state, "tone", "b")).toEqual([draft, session, undefined]);
  expect(read(state, "sample", "a")).toEqual(nothing);
  const damaged = {
    generatedAudioComposerHandoff: { projectKind: "tone", draft: null },
    generatedAudioPresetSession: { ...session, baseline: DRAFTS.sample },
    toneComposerDraft: "a",
  };
  for (const other of [damaged, null, "text"]) expect(read(other, "tone", "a")).toEqual(nothing);
});
