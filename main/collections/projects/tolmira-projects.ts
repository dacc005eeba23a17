import { randomInt, randomUUID } from "node:crypto";
import {
  PROJECT_COVER_GRADIENT_IDS,
  type ProjectCoverGradientId,
  type ProjectUpdate,
} from "../../../shared/projects";
import { replaceProjectCover, writeFirstCover } from "./cover-updates";
import { consumeImageSelection, parseSelectionToken } from "./image-selections";
import {
  invalidProjectRequest,
  normalizedDescription,
  normalizedName,
  normalizedRemoveCoverImage,
  parseTolmiraProjectId,
} from "./project-fields";
import { withNewProjectFolder, withProjectFolderRemoved } from "./project-folders";
import { imageColumns, openStoredCover, projectImageFromBytes } from "./project-images";
import {
  deleteProjectRow,
  insertProjectRow,
  mapProject,
  projectRow,
  projectRows,
  serializeMutation,
  updateProjectRow,
} from "./project-rows";

type ProjectInput = { [Field in keyof ProjectUpdate]?: unknown };

/** The most recently changed first. */
export async function listTolmiraProjects() {
  return (await projectRows()).map(mapProject);
}

export async function createTolmiraProject(input: Omit<ProjectInput, "removeCoverImage">) {
  const texts = parseTexts(input);
  const token = input.imageSelectionToken;
  const image = token === undefined ? null : consumeImageSelection(token);
  const id = randomUUID();
  const values = { id, ...texts, ...imageColumns(image), coverGradient: randomGradient() };
  const row = await serializeMutation(() =>
    withNewProjectFolder(id, {
      async fill(folder) {
        if (image) await writeFirstCover(folder, image);
      },
      insertRow: () => insertProjectRow(values),
    }),
  );
  return mapProject(row);
}

export async function updateTolmiraProject(projectId: unknown, input: ProjectInput) {
  const id = parseTolmiraProjectId(projectId);
  const texts = parseTexts(input);
  const removesCover = normalizedRemoveCoverImage(input.removeCoverImage);
  const token =
    input.imageSelectionToken === undefined ? null : parseSelectionToken(input.imageSelectionToken);
  if (token && removesCover) {
    throw invalidProjectRequest(
      "Project cover replacement and removal cannot be requested together.",
    );
  }

  return serializeMutation(async () => {
    if (!token && !removesCover) return mapProject(await updateProjectRow(id, texts));
    return replaceProjectCover(await projectRow(id), {
      ...texts,
      takeImage: () => (token ? consumeImageSelection(token) : null),
    });
  });
}

export async function replaceTolmiraProjectCoverFromBytes(projectId: unknown, bytes: Uint8Array) {
  const id = parseTolmiraProjectId(projectId);
  const image = projectImageFromBytes(bytes);
  return serializeMutation(async () => {
    const row = await projectRow(id);
    const { name, description } = row;
    return replaceProjectCover(row, { name, description, takeImage: () => image });
  });
}

/** Not queued, so it may fail for the moment in which the cover is being replaced. */
export async function openTolmiraProjectImage(projectId: unknown) {
  return openStoredCover(await projectRow(parseTolmiraProjectId(projectId)));
}

/** Takes its cover and its memberships along, and none of its members. */
export async function deleteTolmiraProject(projectId: unknown) {
  const id = parseTolmiraProjectId(projectId);
  await serializeMutation(() => withProjectFolderRemoved(id, () => deleteProjectRow(id)));
}

function parseTexts({ name, description }: ProjectInput) {
  return { name: normalizedName(name), description: normalizedDescription(description) };
}

function randomGradient() {
  const index = randomInt(PROJECT_COVER_GRADIENT_IDS.length);
  return PROJECT_COVER_GRADIENT_IDS[index] as ProjectCoverGradientId;
}
