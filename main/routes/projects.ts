/*
 * Serves Projects, their covers and the items gathered in them. The helpers at the end check the
 * shape of a body and the kind of an item, and the Project functions do the work. Errors from
 * either side end in `answerServiceError`, which is registered after the routes for that reason.
 * Creating is the one route with two stages: the Project is stored first, and a cover is generated
 * for it only on request.
 */
import { Router } from "express";
import { isGeneratedAudioProjectKind } from "../../shared/generated-audio";
import { generateProjectCover } from "../collections/projects/generated-cover";
import {
  listTolmiraProjectMemberships,
  setTolmiraProjectMembership,
} from "../collections/projects/memberships";
import { getTolmiraProject } from "../collections/projects/project-detail";
import {
  invalidProjectRequest,
  parseTolmiraProjectId,
  projectChecks,
} from "../collections/projects/project-fields";
import {
  createTolmiraProject,
  deleteTolmiraProject,
  listTolmiraProjects,
  openTolmiraProjectImage,
  updateTolmiraProject,
} from "../collections/projects/tolmira-projects";
import { trackedAsyncHandler } from "../frame/api-activity";
import { answerServiceError } from "./answer-service-error";
import { bodyShapes } from "./body-shapes";
import { streamGeneratedArtifact } from "./generated-artifact-stream";

const { emptyBody } = bodyShapes(invalidProjectRequest);

export const projectsRouter = Router();

projectsRouter.post(
  "/",
  trackedAsyncHandler(async ({ body }, response) => {
    const { fields, generatesCover } = createBody(body);
    const project = await createTolmiraProject(fields);
    // The Project already exists when its cover is asked for, so a cover that fails still gives a
    // 201 with the Project in it.
    response.status(201).json(generatesCover ? await generateProjectCover(project) : { project });
  }),
);

projectsRouter.get(
  "/",
  trackedAsyncHandler(async (_request, response) => {
    response.json({ projects: await listTolmiraProjects() });
  }),
);

projectsRouter.get(
  "/memberships/:kind/:itemId",
  trackedAsyncHandler(async ({ params }, response) => {
    const kind = projectKind(params.kind);
    response.json({ projects: await listTolmiraProjectMemberships(kind, params.itemId) });
  }),
);

// The path says everything, so both methods share one handler and differ only in the flag.
projectsRouter
  .route("/:projectId/memberships/:kind/:itemId")
  .put(membershipSetter(true))
  .delete(membershipSetter(false));

projectsRouter.get(
  "/:projectId/image",
  trackedAsyncHandler(async ({ params }, response) => {
    const { artifact, mediaType } = await openTolmiraProjectImage(params.projectId);
    // The address stays the same when a cover is replaced, so `no-store` keeps browsers from
    // showing the old one.
    await streamGeneratedArtifact(response, artifact, {
      contentType: mediaType,
      cacheControl: "private, no-store",
      notFoundMessage: "Project image not found.",
    });
  }),
);

projectsRouter.get(
  "/:projectId",
  trackedAsyncHandler(async ({ params }, response) => {
    response.json({ project: await getTolmiraProject(params.projectId) });
  }),
);

projectsRouter.put(
  "/:projectId",
  trackedAsyncHandler(async ({ params, body }, response) => {
    // Parsed before the body is looked at, so a bad id is reported ahead of bad fields.
    const id = parseTolmiraProjectId(params.projectId);
    response.json({
      project: await updateTolmiraProject(id, projectBody(body, "removeCoverImage")),
    });
  }),
);

projectsRouter.delete(
  "/:projectId",
  trackedAsyncHandler(async ({ params, body }, response) => {
    // Comes before the deletion, so a request that carries fields removes nothing.
    assertEmptyBody(body);
    await deleteTolmiraProject(params.projectId);
    response.json({ deleted: true });
  }),
);

projectsRouter.use(answerServiceError);

/**
 * Runs while the routes above are being registered. That works because function declarations are
 * hoisted; as a `const` down here it would throw on loading.
 */
function membershipSetter(assigned: boolean) {
  return trackedAsyncHandler(async ({ params, body }, response) => {
    assertEmptyBody(body);
    const id = parseTolmiraProjectId(params.projectId);
    const kind = projectKind(params.kind);
    response.json(await setTolmiraProjectMembership(id, kind, params.itemId, assigned));
  });
}

/**
 * Returns the value with its type narrowed to a known kind: "song" passes, "songs" throws.
 */
function projectKind(value: unknown) {
  if (isGeneratedAudioProjectKind(value)) return value;
  throw invalidProjectRequest("Project membership kind must be song, sample, sound-fx, or tone.");
}

/**
 * Splits the wish for a generated cover from the fields to be stored, so the flag never reaches
 * `createTolmiraProject`.
 */
function createBody(body: unknown) {
  const flag = "generateCoverWithStability";
  // The default applies only to a missing flag. A null goes on to the boolean check instead of
  // counting as false.
  const { [flag]: wish = false, ...fields } = projectBody(body, flag);
  const generatesCover = projectChecks.requireBoolean(flag, wish);
  // `in` asks whether the field is there, not what it holds, so even a null token conflicts with a
  // generated cover.
  if (generatesCover && "imageSelectionToken" in fields) {
    throw invalidProjectRequest(
      "Uploaded and Stability-generated Project covers cannot be requested together.",
    );
  }
  return { fields, generatesCover };
}

/**
 * `coverFlag` is the one field in which creating and editing differ. Each refuses the other's flag
 * as unexpected.
 */
function projectBody(body: unknown, coverFlag: string) {
  const fields = projectChecks.requireRecord("Project request body", body);
  const allowed = ["name", "description", "imageSelectionToken", coverFlag];
  return projectChecks.onlyFields("Project request", fields, allowed);
}

function assertEmptyBody(body: unknown) {
  emptyBody(body, "Project membership request must not contain fields.");
}
