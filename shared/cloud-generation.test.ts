/*
 * Checks which cloud model is preselected for combinations of stored keys, default provider,
 * project kind and audio input. The rows include the fallback to the other provider and the cases
 * that end in null.
 */
import { expect, it } from "vitest";
import { defaultCloudModel, STABILITY_MODEL_ID } from "./cloud-generation";

it.each([
  ["stability gemini", "gemini", "sample", false, "lyria-3-clip-preview"],
  ["stability gemini", "gemini", "song", false, "lyria-3.5"],
  ["stability gemini", "gemini", "song", true, STABILITY_MODEL_ID],
  ["stability gemini", "gemini", "tone", false, STABILITY_MODEL_ID],
  ["stability gemini", "stability", "sample", false, STABILITY_MODEL_ID],
  ["gemini", "stability", "sample", false, "lyria-3-clip-preview"],
  ["gemini", "gemini", "sound-fx", false, null],
  ["none", "gemini", "sample", false, null],
] as const)(
  "with keys for %s and the default %s, a %s (audio input: %s) preselects %s",
  (keys, provider, owner, hasAudioInput, model) => {
    // The row's first text is searched for each provider's word, so "none" configures neither.
    const status = {
      stabilityConfigured: keys.includes("stability"),
      geminiConfigured: keys.includes("gemini"),
      defaultCloudGenerationProvider: provider,
    };
    expect(defaultCloudModel(status, owner, hasAudioInput)).toBe(model);
  },
);
