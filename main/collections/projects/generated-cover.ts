import type { CreatedProject, TolmiraProject } from "../../../shared/projects";
import { reportDiagnosticError } from "../../frame/diagnostics";
import { StabilityApiError } from "../../inference/inference-errors";
import { getApiKey } from "../../storage/api-keys";
import { PROJECT_IMAGE_MAX_BYTES } from "./project-images";
import { replaceTolmiraProjectCoverFromBytes } from "./tolmira-projects";

/** An image is billed, so it is asked for once. Whatever goes wrong, the Project stays. */
export async function generateProjectCover(project: TolmiraProject): Promise<CreatedProject> {
  const failed = (reason: string): CreatedProject => ({
    project,
    coverGeneration: {
      status: "failed",
      message: `${reason} The Project was created with its gradient.`,
    },
  });

  const apiKey = getApiKey("stability");
  if (!apiKey) return failed("The Stability API key is no longer configured.");
  const prompt = [project.name, project.description].filter(Boolean).join("\n\n");
  try {
    // A start loads no cloud module.
    const { generateStabilityCoreImage } = await import("../../inference/cloud/stability-cloud");
    const { bytes } = await generateStabilityCoreImage(apiKey, prompt, PROJECT_IMAGE_MAX_BYTES);
    return {
      project: await replaceTolmiraProjectCoverFromBytes(project.id, bytes),
      coverGeneration: { status: "succeeded" },
    };
  } catch (error) {
    if (error instanceof StabilityApiError) return failed(error.message);
    reportDiagnosticError("Generating Project cover", error);
    return failed("The generated cover could not be saved.");
  }
}
