import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";
import { VERSION } from "./scripts/build/locations.mjs";
import { noticeTexts } from "./scripts/build/notices/notice-texts.mjs";

export default defineConfig({
  root: "renderer",
  plugins: [react(), tailwindcss(), noticeTexts()],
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
