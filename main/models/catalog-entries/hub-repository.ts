import type { CatalogModelSource } from "../catalog-model";

export function hubPage(repo: string) {
  return `https://huggingface.co/${repo}`;
}

/** The links and the source of a model that is all of one repository, licensed by its card. */
export function fromRepository(repo: string, filter: Omit<CatalogModelSource, "repo"> = {}) {
  return {
    gated: false,
    licenseUrl: hubPage(repo),
    termsUrls: [hubPage(repo)],
    modelCardUrl: hubPage(repo),
    sources: [{ repo, excludeBasenames: [".gitattributes"], ...filter }],
  };
}

export const NOT_YET_USABLE = "Can be installed, but Tolmira doesn’t generate with it yet";
