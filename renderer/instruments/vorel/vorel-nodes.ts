/*
 * Adds a weight to the shared mix nodes and derives new surfaces from old ones. These functions
 * return new values and leave the surface they are given unchanged, so the caller has to store the
 * result.
 */
import type { LiveRoster } from "../../../shared/instruments/live-session";
import {
  colliderBlendWeights,
  type MixNode,
  type MixSurface,
  type NodePrompt,
  nextNode,
  type StageSize,
  sharesOf,
  withNode,
} from "../mix/mix-surface";

/** In the list its weight is the player's setting, on the surface its share by distance. */
export type VorelNode = MixNode & { weight: number };
export type VorelSurface = MixSurface<VorelNode>;

const PLACE_RADII = { x: 0.32, y: 0.3 };

const VOREL_TEXT_PROMPT_SUGGESTIONS = [
  "Dreamy glass harmonics",
  "Warm bowed strings",
  "Tape-loop percussion",
  "Granular frozen vocal textures",
  "Microtonal flutes in a cavern",
  "Saturated gamelan choir",
  "Soft electric piano and brushed drums",
  "Analog arpeggios through spring reverb",
];

/**
 * Goes round the eight suggestions: 7 gives the last one, 8 starts again at the first and 9 gives
 * "Warm bowed strings".
 */
export function suggestedText(textsAdded: number) {
  return VOREL_TEXT_PROMPT_SUGGESTIONS[textsAdded % VOREL_TEXT_PROMPT_SUGGESTIONS.length] ?? "";
}

export function withNewPrompt(surface: VorelSurface, prompt: NodePrompt, id?: string) {
  // The order of the spreads matters: the prompt's fields win over those of the fresh node, and
  // the weight is 1 whatever either holds.
  return withNode(surface, { ...nextNode(surface.nodes, PLACE_RADII, id), ...prompt, weight: 1 });
}

export function withWeightsByDistance(surface: VorelSurface, size: StageSize): VorelSurface {
  const weights = colliderBlendWeights(surface.listener, surface.nodes, size);
  // Weights are matched by node id, and a node without one gets 0.
  const nodes = surface.nodes.map((node) => ({ ...node, weight: weights[node.id] ?? 0 }));
  return { ...surface, nodes };
}

export function normalizedNodeWeights({ nodes }: VorelSurface) {
  return sharesOf(
    nodes,
    nodes.map(({ weight }) => weight),
  );
}

export function hasProcessingAudioPrompt(live: LiveRoster | null) {
  // A missing roster counts as nothing in progress, and so does one whose audio prompts are all
  // ready or failed.
  return live?.prompts.some((it) => it.kind === "audio" && it.status === "processing") ?? false;
}
