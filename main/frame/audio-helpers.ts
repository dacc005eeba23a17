import { resolve } from "node:path";
import { app } from "#desktop";
import { resourcePath } from "./application-paths";

/** The programs that convert audio and render audiograms. */
export const AUDIO_HELPERS = ["audio-export", "audiogram-export"] as const;

export function audioHelperPath(helper: (typeof AUDIO_HELPERS)[number]) {
  const program = `tolmira-${helper}`;
  return app.isPackaged
    ? resourcePath(helper, program)
    : resolve("native", helper, "dist", program);
}
