/*
 * Binds the shared settings and surface stores to Collider's tables, field checks and texts, and
 * builds the factory surface for a reset. Both stores work on the same settings row: one handles
 * the sound and motion fields, the other the listener position, with the prompts in a table of
 * their own. A reset hands a freshly drawn surface to the surface store's `replace`, so prompts,
 * listener and motion fields change in one transaction.
 */
import { randomUUID } from "node:crypto";
import { COLLIDER_PROMPT_SUGGESTIONS } from "../../shared/instruments/factory-prompts";
import {
  COLLIDER_DEFAULT_SETTINGS,
  COLLIDER_MIDI_INPUT_MODES,
  type ColliderSettingsView,
  PHYSICS_SPEED_RANGE,
  type PromptNode,
  type PromptSurface,
} from "../../shared/instruments/instrument-settings";
import { colliderPromptNodes, colliderSettings } from "../db/tables/instruments";
import { ServiceError } from "../frame/service-error";
import { createSettingsStore, createSurfaceStore, storeChecks } from "./instrument-stores";

export class ColliderSettingsError extends ServiceError {
  override name = "ColliderSettingsError";
}

/**
 * One prompt is made for each place, so the length of this list sets the size of a factory
 * surface. The suggestions must offer at least as many texts.
 */
const FACTORY_PLACES = [
  { x: 0.5, y: 0.2 },
  { x: 0.76, y: 0.65 },
  { x: 0.24, y: 0.65 },
];

const collider = { title: "Collider", StoreError: ColliderSettingsError };
const check = storeChecks(ColliderSettingsError);

export const { get: getColliderSettings, update: updateColliderSettings } =
  createSettingsStore<ColliderSettingsView>({
    ...collider,
    table: colliderSettings,
    fields: {
      selectedModelId: check.modelId,
      temperature: check.temperature,
      topK: check.topK,
      volumeDb: check.volumeDb,
      bufferFrames: check.bufferFrames,
      drumless: check.requireBoolean,
      physicsSpeed: check.amount(PHYSICS_SPEED_RANGE),
      collisionsEnabled: check.requireBoolean,
      midiInputMode: check.choice(COLLIDER_MIDI_INPUT_MODES, '"midi" or "off"'),
      selectedMidiSourceId: check.midiSourceId,
    },
  });

const surfaces = createSurfaceStore<PromptNode>({
  ...collider,
  settingsTable: colliderSettings,
  nodeTable: colliderPromptNodes,
  ownFields: {},
  minimumPrompts: 1,
  texts: {
    promptCount: "between 1 and 6",
    noSettings: "Collider settings are unavailable",
    brokenSurface: "Collider surface is unavailable",
  },
});

export const { get: getColliderSurface, put: putColliderSurface } = surfaces;

/** Three new prompts, and the motion as it came from the factory. The sound's settings stay. */
export async function resetColliderSurface(random = Math.random) {
  const { physicsSpeed, collisionsEnabled } = COLLIDER_DEFAULT_SETTINGS;
  // `replace` writes without the checks that `put` runs first, so the factory surface has to keep
  // the surface rules by itself.
  return surfaces.replace(createColliderFactorySurface(random), {
    physicsSpeed,
    collisionsEnabled,
  });
}

function createColliderFactorySurface(random: () => number): PromptSurface {
  const texts = [...COLLIDER_PROMPT_SUGGESTIONS];
  // Shuffles from the end: each round swaps the last open slot with a drawn one at or below it.
  // With index 3 and a draw of 0.5, floor(0.5 * 4) = 2, so slots 3 and 2 trade places.
  for (let index = texts.length - 1; index > 0; index--) {
    const draw = random();
    // Written as a negation so that NaN is refused too. A draw of 1 would pick index + 1, outside
    // the slots still open.
    if (!(draw >= 0 && draw < 1))
      throw new Error("Collider random source must return values in [0, 1)");
    const other = Math.floor(draw * (index + 1));
    [texts[index], texts[other]] = [texts[other] as string, texts[index] as string];
  }
  return {
    listener: { x: 0.5, y: 0.5 },
    prompts: FACTORY_PLACES.map((place, order) => ({
      id: randomUUID(),
      order,
      promptText: texts[order] as string,
      ...place,
      colorIndex: order,
    })),
  };
}
