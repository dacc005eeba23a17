import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import { fromRoot, VERSION } from "./scripts/build/locations.mjs";
import { noticeTexts } from "./scripts/build/notices/notice-texts.mjs";

export default defineConfig({
  root: "renderer",
  plugins: [react(), tailwindcss(), noticeTexts(), runFirst("renderer/api/first-answers.ts")],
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

/** Gives a module a script of its own before the page's, so that it runs while that one loads. */
function runFirst(path: string): Plugin {
  let reference: string;
  let fileName: string;
  return {
    name: "run-first",
    apply: "build",
    buildStart() {
      reference = this.emitFile({ type: "chunk", id: fromRoot(path) });
    },
    generateBundle() {
      fileName = this.getFileName(reference);
    },
    transformIndexHtml: () => [
      {
        tag: "script",
        attrs: { type: "module", async: true, src: `/${fileName}` },
        injectTo: "head-prepend",
      },
    ],
  };
}
