/*
 * Maps each path of the local API to the router that answers below it. Most routers are ready-made
 * and imported at the top, while some are created here because they need the updater, the MCP
 * runtime or facts about the application. Two are given as functions that load the instrument
 * services and the router's module when called. The order of the entries is part of the result.
 */
import { app } from "#desktop";
import type { LocalApiServerOptions } from "../frame/server";
import { instrumentServices } from "../instruments/instrument-services";
import type { McpRuntime } from "../mcp/runtime";
import type { UpdateController } from "../services/updates/update-controller";
import { createFeedbackRouter } from "./feedback";
import { inferenceRouter } from "./inference";
import { modelsRouter } from "./models";
import { notificationsRouter } from "./notifications";
import { onboardingRouter } from "./onboarding";
import { playlistsRouter } from "./playlists";
import { projectsRouter } from "./projects";
import { routerOnDemand } from "./router-on-demand";
import { samplesRouter } from "./samples";
import { settingsRouter } from "./settings";
import { createMcpSettingsRouter } from "./settings-mcp";
import { songsRouter } from "./songs";
import { soundFxRouter } from "./sound-fx";
import { systemRouter } from "./system";
import { tagsRouter } from "./tags";
import { tonesRouter } from "./tones";
import { createUpdatesRouter } from "./updates";

/** The areas of the local API. One below another's path must stand before it. */
export function apiRouters(
  updater: UpdateController,
  mcp: McpRuntime,
): LocalApiServerOptions["routers"] {
  // An object keeps its string keys in the order they are written, so moving an entry changes
  // which path is tried first. "/api/settings/mcp" therefore precedes "/api/settings", and
  // "/api/inference/live" precedes "/api/inference", whose router would otherwise see the narrower
  // requests first.
  return {
    // First, because a played note is waiting behind every path that is tried before its own.
    "/api/inference/live": routerOnDemand(async () => {
      const { liveEngine } = await instrumentServices.load();
      // Imported inside the function, so the module is not loaded along with this one. A static
      // import at the top would undo that.
      return (await import("./live")).createLiveRouter(liveEngine);
    }),
    "/api/onboarding": onboardingRouter,
    "/api/settings/mcp": createMcpSettingsRouter(mcp),
    "/api/settings": settingsRouter,
    "/api/updates": createUpdatesRouter(updater),
    "/api/feedback": createFeedbackRouter({
      appVersion: app.getVersion(),
      platform: process.platform,
      architecture: process.arch,
    }),
    "/api/models": modelsRouter,
    "/api/notifications": notificationsRouter,
    "/api/tags": tagsRouter,
    "/api/samples": samplesRouter,
    "/api/sound-fx": soundFxRouter,
    "/api/tones": tonesRouter,
    "/api/songs": songsRouter,
    "/api/projects": projectsRouter,
    "/api/playlists": playlistsRouter,
    "/api/instruments": routerOnDemand(async () => {
      // Takes the engine from the same `instrumentServices` as the live route, and needs it before
      // the router can be created.
      const { liveEngine } = await instrumentServices.load();
      return (await import("./instruments")).createInstrumentsRouter(liveEngine);
    }),
    "/api/inference": inferenceRouter,
    "/api/system": systemRouter,
  };
}
