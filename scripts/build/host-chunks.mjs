import { dirname, resolve } from "node:path";
import { fromRoot } from "./locations.mjs";

/**
 * The bundler makes a file for each set of entries that share code, which would cut the host's start
 * into some fifty. So all that the running host loads later is said to need all of that start, which
 * is there by then anyway. What the MCP helper needs must be imported plainly, or by the bootstrap.
 * @returns {import("esbuild").Plugin}
 */
export function keepStartTogether() {
  const namespace = "after-start";
  return {
    name: "keep-start-together",
    setup({ onResolve, onLoad }) {
      onResolve({ filter: /^\./ }, ({ kind, importer, path }) => {
        const isOurs = importer.startsWith(fromRoot("main"));
        const isLater = kind === "dynamic-import" && importer !== fromRoot("main/bootstrap.ts");
        return isOurs && isLater
          ? { namespace, path: resolve(dirname(importer), path) }
          : undefined;
      });
      onLoad({ filter: /./, namespace }, ({ path }) => ({
        contents: `import "./index"; export * from ${JSON.stringify(path)};`,
        resolveDir: fromRoot("main"),
      }));
    },
  };
}
