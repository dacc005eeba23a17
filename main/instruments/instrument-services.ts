import { onDemand } from "../frame/on-demand";

/** The live session, the instruments' windows and the files chosen in them. */
export const instrumentServices = onDemand(async () => ({
  ...(await import("../inference/live/live-session")),
  ...(await import("./instrument-windows")),
  ...(await import("./audio-selections")),
}));
