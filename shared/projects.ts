// A Project is the user's collection. What it holds are items: songs, samples, effects and tones.

export const PROJECT_COVER_GRADIENT_IDS = [
  "sunset",
  "orchid",
  "lagoon",
  "grove",
  "ember",
  "dusk",
] as const;
export type ProjectCoverGradientId = (typeof PROJECT_COVER_GRADIENT_IDS)[number];

/** In code points, like the next. */
export const MAX_PROJECT_NAME_LENGTH = 160;
export const MAX_PROJECT_DESCRIPTION_LENGTH = 2000;

export interface TolmiraProject {
  id: string;
  name: string;
  description: string;
  coverGradient: ProjectCoverGradientId;
  hasCoverImage: boolean;
  /** Changes whenever the cover image is added, replaced or removed, and only then. */
  coverRevision: string;
  createdAt: string;
  updatedAt: string;
}

/** One Project, seen from an item. */
export interface TolmiraProjectMembership {
  id: string;
  name: string;
  assigned: boolean;
}

export interface ProjectCreation {
  name: string;
  description?: string;
  imageSelectionToken?: string;
  generateCoverWithStability?: boolean;
}

export interface ProjectUpdate {
  name: string;
  /** An update without one clears it. */
  description?: string;
  imageSelectionToken?: string;
  removeCoverImage?: boolean;
}

export interface CreatedProject {
  project: TolmiraProject;
  /** Only when a generated cover was asked for. */
  coverGeneration?: { status: "succeeded" } | { status: "failed"; message: string };
}
