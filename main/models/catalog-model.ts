import type { ModelDescription } from "../../shared/models";

export interface CatalogModel extends ModelDescription {
  /** Free space that the model root must have before a download begins. */
  minFreeDiskBytes: number;
  minMemoryBytes: number;
  requiresAppleSilicon: boolean;
  /** The lock entry names the same repositories in the same order. */
  sources: readonly CatalogModelSource[];
}

/** A Hugging Face repository, and which of its files belong to the package. */
export interface CatalogModelSource {
  repo: string;
  includePrefixes?: readonly string[];
  excludePrefixes?: readonly string[];
  excludeBasenames?: readonly string[];
}
