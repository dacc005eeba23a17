/*
 * Builds the same list, create, update and delete routes around whichever store it is given, so
 * kinds can share them. For a write, `presetBody` settles the shape of the body first, and the
 * values then go to the store as they came.
 */
import { Router } from "express";
import { hasExactKeys, isRecord } from "../../shared/guards";
import { trackedAsyncHandler } from "../frame/api-activity";
import { invalidPreset } from "../generated-audio/presets/draft-fields";
import type { PresetStore } from "../generated-audio/presets/generated-audio-presets";

/** The `/presets` of one kind. Its router answers the errors. */
export function createPresetRouter(presets: PresetStore) {
  const router = Router();

  router.get(
    "/",
    trackedAsyncHandler(async (_request, response) => {
      response.json({ presets: await presets.list() });
    }),
  );

  router.post(
    "/",
    trackedAsyncHandler(async (request, response) => {
      const { name, draft } = presetBody(request.body, ["name", "draft"]);
      response.status(201).json({ preset: await presets.create(name, draft) });
    }),
  );

  router.put(
    "/:presetId",
    trackedAsyncHandler(async (request, response) => {
      // An update takes the draft alone. A body that also holds a name is refused, even if the
      // name is unchanged.
      const { draft } = presetBody(request.body, ["draft"]);
      response.json({ preset: await presets.update(request.params.presetId, draft) });
    }),
  );

  router.delete(
    "/:presetId",
    trackedAsyncHandler(async (request, response) => {
      await presets.delete(request.params.presetId);
      response.json({ deleted: true });
    }),
  );

  return router;
}

/**
 * Returns the body only if it is an object with exactly the given fields; a missing field and an
 * extra one get the same error. The values are still unknown at this point.
 */
function presetBody(body: unknown, fields: string[]) {
  if (!isRecord(body)) throw invalidPreset("Preset request must be an object.");
  if (!hasExactKeys(body, fields)) {
    throw invalidPreset("Preset request fields are invalid.");
  }
  return body;
}
