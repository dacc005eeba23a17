import { fromRoot } from "./locations.mjs";

/** Modules whose exports are plain JSON, the same at every start and slow to work out. */
const PRECOMPUTED_MODULES = ["main/mcp/catalog-listing.ts"];

/**
 * Runs each of them while building, and bundles its values in place of its code and its imports.
 * @returns {import("esbuild").Plugin}
 */
export function precomputeModules() {
  const paths = PRECOMPUTED_MODULES.map((path) => fromRoot(path));
  return {
    name: "precomputed-modules",
    setup({ onLoad, esbuild }) {
      onLoad({ filter: /\.ts$/ }, async ({ path }) => {
        if (!paths.includes(path)) return undefined;
        const { outputFiles } = await esbuild.build({
          format: "esm",
          entryPoints: [path],
          bundle: true,
          write: false,
        });
        const code = Buffer.from(outputFiles[0]?.contents ?? []).toString("base64");
        const values = await import(`data:text/javascript;base64,${code}`);
        const lines = Object.entries(values).map(
          ([name, value]) => `export const ${name} = ${JSON.stringify(value)};`,
        );
        return { contents: lines.join("\n") };
      });
    },
  };
}
