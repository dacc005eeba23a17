import { fieldChecks } from "../../../shared/fields";
import { isRfcUuid } from "../../../shared/guards";
import { MAX_PROJECT_DESCRIPTION_LENGTH, MAX_PROJECT_NAME_LENGTH } from "../../../shared/projects";
import { codePointLength, isReadableName } from "../../../shared/text";
import { ServiceError } from "../../frame/service-error";

export class TolmiraProjectError extends ServiceError {
  override name = "TolmiraProjectError";
}

export const invalidProjectRequest = (message: string) =>
  new TolmiraProjectError(400, message, "validation");

export const projectChecks = fieldChecks((sentence) => invalidProjectRequest(`${sentence}.`));

/** In lower case: the database would find the row in capitals too, but the disk not its folder. */
export function parseTolmiraProjectId(value: unknown) {
  if (isRfcUuid(value)) return value.toLowerCase();
  throw new TolmiraProjectError(400, "Project ID must be a UUID.", "invalid_id");
}

export function normalizedName(value: unknown) {
  const name = projectChecks.requireString("Project name", value).trim();
  if (!isReadableName(name, MAX_PROJECT_NAME_LENGTH)) {
    throw invalidProjectRequest("Project name must be between 1 and 160 characters.");
  }
  return name;
}

export function normalizedDescription(value: unknown = "") {
  const text = projectChecks.requireString("Project description", value);
  const description = text.replace(/\r\n?/g, "\n").trim();
  if (
    codePointLength(description) > MAX_PROJECT_DESCRIPTION_LENGTH ||
    /(?![\t\n\x80-\x9f])[\p{Cc}\p{Cf}]/u.test(description)
  ) {
    throw invalidProjectRequest("Project description must be no more than 2,000 characters.");
  }
  return description;
}

export function normalizedRemoveCoverImage(value: unknown = false) {
  return projectChecks.requireBoolean("Project cover removal", value);
}
