/*
 * Sample start requests for the three instruments, with the prompt ids and prompt builders they
 * are made of. `satisfies` checks each against its request type and keeps the narrower literal
 * types.
 */
import type {
  ColliderStartRequest,
  JamStartRequest,
  VorelStartRequest,
} from "../../../../shared/instruments/live-requests";

export const SMALL = "magenta-realtime-2-small";

/** Prompt ids. */
export const [A, B, C] = ["a", "b", "c"].map(
  (letter) => `${letter.repeat(8)}-0000-4000-8000-000000000000`,
) as [string, string, string];

export const textPrompt = (id: string, text = "Jazz Piano Trio") => ({
  id,
  kind: "text" as const,
  text,
});
export const audioPrompt = (id: string) => ({ id, kind: "audio" as const });

const common = { modelId: SMALL, transport: "playing", controls: {} } as const;

export const JAM_START = {
  instrumentId: "jam",
  ...common,
  mode: "jam",
  prompt: "Chiptune",
} satisfies JamStartRequest;

export const COLLIDER_START = {
  instrumentId: "collider",
  ...common,
  promptRevision: 1,
  blendRevision: 1,
  prompts: [textPrompt(A), textPrompt(B, "Synthwave")],
  weights: { [A]: 0.5, [B]: 0.25 },
} satisfies ColliderStartRequest;

/**
 * The spread is shallow: `prompts` and `weights` are the same objects as in `COLLIDER_START`, so a
 * test that changes them in place changes both requests.
 */
export const VOREL_START = {
  ...COLLIDER_START,
  instrumentId: "vorel",
  mode: "jam",
  mixMode: "list",
} satisfies VorelStartRequest;
