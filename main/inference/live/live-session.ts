import { LiveEngine } from "./live-engine";

/** The application's one live session. */
export const liveEngine = new LiveEngine();
