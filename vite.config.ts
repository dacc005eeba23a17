import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

export default defineConfig({
  root: "renderer",
  plugins: [react(), tailwindcss()],
  build: {
    target: "chrome130",
    // The pages' content policy allows fonts and scripts from their own origin only.
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    // The pages are read from the local disk, where a large module costs no round trips.
    chunkSizeWarningLimit: 1000,
  },
});
