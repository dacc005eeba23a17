/*
 * Builds the router for the instruments' stored settings, presets and surfaces. Jam and Collider
 * are served here by passing params and bodies to their settings modules and wrapping the results
 * in a named field; Vorel has a router of its own, which alone receives the live engine. Errors go
 * to the handler mounted last.
 */
import { Router } from "express";
import type { LiveEngine } from "../inference/live/live-engine";
import {
  ColliderSettingsError,
  getColliderSettings,
  getColliderSurface,
  putColliderSurface,
  resetColliderSurface,
  updateColliderSettings,
} from "../instruments/collider-settings";
import {
  deleteJamPresetOverride,
  getJamSettingsBundle,
  JamSettingsError,
  putJamPresetOverride,
  updateJamSettings,
} from "../instruments/jam-settings";
import { answerJson } from "./answer-json";
import { answerServiceError } from "./answer-service-error";
import { bodyShapes } from "./body-shapes";
import { createVorelRouter } from "./vorel";

/**
 * Shape errors found here take the instrument's own error class, with status 400 and code
 * `validation`.
 */
const jamBodies = bodyShapes((message) => new JamSettingsError(400, message, "validation"));
const colliderBodies = bodyShapes(
  (message) => new ColliderSettingsError(400, message, "validation"),
);

export function createInstrumentsRouter(engine: LiveEngine) {
  const router = Router().use("/vorel", createVorelRouter(engine));

  // GET returns the bundle, preset overrides included; PATCH returns the settings alone.
  router
    .route("/jam/settings")
    .get(answerJson(getJamSettingsBundle))
    .patch(answerJson(async ({ body }) => ({ settings: await updateJamSettings(body) })));

  router
    .route("/jam/presets/:mode/:slot")
    .put(
      answerJson(async ({ params, body }) => ({
        presetOverride: await putJamPresetOverride(params.mode, params.slot, body),
      })),
    )
    .delete(
      answerJson(async ({ params, body }) => {
        // Checked before mode and slot, so a body with fields is refused first and nothing is
        // deleted.
        jamBodies.emptyBody(body, "Preset override delete request must not contain fields");
        return { deleted: await deleteJamPresetOverride(params.mode, params.slot) };
      }),
    );

  router
    .route("/collider/settings")
    .get(answerJson(async () => ({ settings: await getColliderSettings() })))
    .patch(answerJson(async ({ body }) => ({ settings: await updateColliderSettings(body) })));

  router
    .route("/collider/surface")
    .get(answerJson(async () => ({ surface: await getColliderSurface() })))
    .put(answerJson(async ({ body }) => ({ surface: await putColliderSurface(body) })));

  router.post(
    "/collider/surface/reset",
    answerJson(async ({ body }) => {
      colliderBodies.emptyBody(body, "Collider surface reset request must not contain fields");
      return { surface: await resetColliderSurface() };
    }),
  );

  // Has to come after the routes to receive their errors; `use` returns the router itself.
  return router.use(answerServiceError);
}
