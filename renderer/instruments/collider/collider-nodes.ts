/*
 * Makes new nodes for Collider's surface and tells whether audio may be added and whether a text
 * node is the last one. A text node gets its words from the first suggestion that no other text
 * node uses, while an audio node gets its id and label from the caller. For a session that runs
 * already, its audio prompt is turned into such a node and put on the surface, if there is room.
 */
import type { ColliderLiveSession } from "../../../shared/instruments/live-session";
import {
  canAddNode,
  hasAudio,
  type MixNode,
  type MixSurface,
  nextNode,
  withNode,
} from "../mix/mix-surface";

const PLACE_RADII = { x: 0.28, y: 0.28 };

const COLLIDER_NODE_SUGGESTIONS = [
  "Dreamy ambient pads",
  "Jazz piano trio",
  "Electro synthpop",
  "Saturated gamelan choir",
  "Flamenco nylon guitar rasgueado",
  "Fast swing jazz clarinet and guitar",
  "Afrobeat band with horns and complex drums",
  "French house disco loops and filter sweeps",
  "West African kora polyrhythms",
  "Celtic fiddle jig",
  "Cavernous electric guitar swells",
  "Indian classical sitar and tabla raga",
  "Ambient IDM glitch beats",
  "Balinese gamelan metallic percussion",
  "Dark cinematic soundtrack",
  "Brazilian samba batucada ensemble",
];

export function newTextNode(nodes: MixNode[]): MixNode {
  return { ...nextNode(nodes, PLACE_RADII), kind: "text", text: nextPromptSuggestion(nodes) };
}

/**
 * The caller gives the id, so that the node and the session's audio prompt can share one.
 */
export function newAudioNode(nodes: MixNode[], id: string, label: string): MixNode {
  return { ...nextNode(nodes, PLACE_RADII, id), kind: "audio", label };
}

export function canAddAudio(nodes: Pick<MixNode, "kind">[]) {
  return canAddNode(nodes) && !hasAudio(nodes);
}

/**
 * Audio nodes don't count: with one text and one audio node, the text node is the final one. A
 * null id never matches.
 */
export function isFinalTextNode(nodes: Pick<MixNode, "id" | "kind">[], id: string | null) {
  const texts = nodes.filter(({ kind }) => kind === "text");
  return texts.length === 1 && texts[0]?.id === id;
}

/** The store knows no audio, so a page that finds its session running learns of it there. */
export function withAudioOf(live: ColliderLiveSession, surface: MixSurface) {
  const audio = live.prompts.find(({ kind }) => kind === "audio");
  // With no audio prompt, no room, or an audio node there already, the surface goes back as it
  // came.
  if (!audio || !canAddAudio(surface.nodes)) return surface;
  return withNode(surface, newAudioNode(surface.nodes, audio.id, audio.label ?? "Audio prompt"));
}

function nextPromptSuggestion(nodes: MixNode[]) {
  const isTaken = (text: string) =>
    nodes.some((it) => it.kind === "text" && it.text.toLowerCase() === text.toLowerCase());
  // The comparison ignores case, so "dreamy ambient pads" typed by hand uses up the first
  // suggestion. The fallback isn't checked and can occur more than once.
  return COLLIDER_NODE_SUGGESTIONS.find((text) => !isTaken(text)) ?? "New musical direction";
}
