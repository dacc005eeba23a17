import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import { fromRoot, VERSION } from "./scripts/build/locations.mjs";
import { noticeTexts } from "./scripts/build/notices/notice-texts.mjs";

/** The page's first questions to the host, and the libraries that need none of our code. */
const FIRST_TO_RUN = [
  fromRoot("renderer/api/first-answers.ts"),
  "react-dom/client",
  "react-router/dom",
];

export default defineConfig({
  root: "renderer",
  plugins: [react(), tailwindcss(), noticeTexts(), runFirst(FIRST_TO_RUN)],
  define: { "import.meta.env.TOLMIRA_VERSION": JSON.stringify(VERSION) },
  build: {
    target: "chrome130",
    // The pages' content policy allows fonts and scripts from their own origin only.
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    // The pages are read from the local disk, where a large module costs no round trips.
    chunkSizeWarningLimit: 1000,
  },
});

/** Gives each module a script of its own before the page's, so that it runs while that one loads. */
function runFirst(ids: string[]): Plugin {
  let references: string[];
  let fileNames: string[];
  return {
    name: "run-first",
    apply: "build",
    buildStart() {
      references = ids.map((id) => this.emitFile({ type: "chunk", id }));
    },
    generateBundle() {
      fileNames = references.map((reference) => this.getFileName(reference));
    },
    transformIndexHtml: () =>
      fileNames.map((fileName) => ({
        tag: "script",
        attrs: { type: "module", async: true, src: `/${fileName}` },
        injectTo: "head-prepend",
      })),
  };
}
