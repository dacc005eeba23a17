import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import type { TolmiraProjectDetail } from "../../shared/kinds/project-detail";
import type {
  CreatedProject,
  ProjectCreation,
  ProjectUpdate,
  TolmiraProject,
  TolmiraProjectMembership,
} from "../../shared/projects";
import { apiDelete, apiFetch, apiGet, apiPost, apiPut, asSeen } from "./api-client";

const path = (...segments: string[]) =>
  ["/api/projects", ...segments.map(encodeURIComponent)].join("/");

export function listProjectsRequest() {
  return apiGet<{ projects: TolmiraProject[] }>(path());
}

export function getProjectRequest(projectId: string) {
  return apiGet<{ project: TolmiraProjectDetail }>(path(projectId));
}

export function createProjectRequest(body: ProjectCreation) {
  return apiPost<CreatedProject>(path(), asSeen(body));
}

export function updateProjectRequest(projectId: string, body: ProjectUpdate) {
  return apiPut<{ project: TolmiraProject }>(path(projectId), asSeen(body));
}

export async function deleteProjectRequest(projectId: string) {
  await apiDelete(path(projectId));
}

/** An `<img>` can't send the access token, so a cover comes as a blob. */
export async function fetchProjectImage(projectId: string) {
  const response = await apiFetch(path(projectId, "image"));
  if (!response.ok) throw new Error(`Project image request failed (${response.status}).`);
  return response.blob();
}

export function getProjectMemberships(kind: GeneratedAudioProjectKind, itemId: string) {
  return apiGet<{ projects: TolmiraProjectMembership[] }>(path("memberships", kind, itemId));
}

export async function setProjectMembership(
  projectId: string,
  kind: GeneratedAudioProjectKind,
  itemId: string,
  assigned: boolean,
) {
  await (assigned ? apiPut : apiDelete)(path(projectId, "memberships", kind, itemId));
}

export function placeProjectFirst(projects: TolmiraProject[], project: TolmiraProject) {
  return [project, ...projects.filter(({ id }) => id !== project.id)];
}
