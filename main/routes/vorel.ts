/*
 * Builds the routes for Vorel's settings, surface, banks, factory reset and prefill, and connects
 * Vorel to the live engine it is given. Settings and surface bodies go on as received, whereas
 * actions on a session first have their body checked for exactly the expected fields. The
 * handlers' results are answered as JSON.
 */
import { Router } from "express";
import type { LiveEngine } from "../inference/live/live-engine";
import { LiveOperations } from "../inference/live/live-operations";
import { factoryResetVorel, prefillVorel } from "../instruments/vorel-actions";
import { listVorelBanks, loadVorelBank, saveVorelBank } from "../instruments/vorel-banks";
import { invalidVorelRequest } from "../instruments/vorel-errors";
import { registerVorelRuntimeAdapter, vorelLiveRuntimeAdapter } from "../instruments/vorel-runtime";
import {
  getVorelSettings,
  getVorelSurface,
  putVorelSurface,
  updateVorelSettings,
} from "../instruments/vorel-settings";
import { answerJson } from "./answer-json";
import { bodyShapes } from "./body-shapes";

const { exactBody } = bodyShapes(invalidVorelRequest);

/** Its errors are answered by the router that mounts it. */
export function createVorelRouter(engine: LiveEngine) {
  // Creating the router also registers the runtime adapter, so this call has an effect beyond its
  // return value, and the engine must exist beforehand.
  registerVorelRuntimeAdapter(vorelLiveRuntimeAdapter(new LiveOperations(engine)));
  const router = Router();

  router
    .route("/settings")
    .get(answerJson(async () => ({ settings: await getVorelSettings() })))
    .patch(answerJson(async ({ body }) => ({ settings: await updateVorelSettings(body) })));

  router
    .route("/surface")
    .get(answerJson(async () => ({ surface: await getVorelSurface() })))
    .put(answerJson(async ({ body }) => ({ surface: await putVorelSurface(body) })));

  router.get("/banks", answerJson(listVorelBanks));
  // The slot comes from the path as a string and is handed on unconverted; the session comes from
  // the body.
  router.post(
    "/banks/:slot/save",
    answerJson(({ params, body }) => saveVorelBank(sessionIdOf(body, "bank save"), params.slot)),
  );
  router.post(
    "/banks/:slot/load",
    answerJson(({ params, body }) => loadVorelBank(sessionIdOf(body, "bank load"), params.slot)),
  );
  router.post(
    "/factory-reset",
    answerJson(({ body }) => factoryResetVorel(sessionIdOf(body, "factory reset"))),
  );
  router.post(
    "/prefill",
    answerJson(({ body }) => {
      const message = "Vorel prefill request must contain only sessionId and selectionToken";
      // Prefill needs two fields, so it calls exactBody itself instead of going through
      // sessionIdOf.
      const { sessionId, selectionToken } = exactBody(
        body,
        ["sessionId", "selectionToken"],
        message,
      );
      return prefillVorel(sessionId, selectionToken);
    }),
  );
  return router;
}

/**
 * The action only words the refusal: "bank save" gives "Vorel bank save request must contain only
 * sessionId".
 */
function sessionIdOf(body: unknown, action: string) {
  return exactBody(body, ["sessionId"], `Vorel ${action} request must contain only sessionId`)
    .sessionId;
}
