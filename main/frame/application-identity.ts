import { app } from "#desktop";
import { APPLICATION_COPYRIGHT } from "../../shared/copyright";

export const APPLICATION_NAME = "Tolmira";
const APPLICATION_ID = "com.brisnath.tolmira";

/** The bundle id under which the operating system knows this build. */
export function applicationId(packaged: boolean): string {
  return packaged ? APPLICATION_ID : `${APPLICATION_ID}.development`;
}

export function configureApplicationIdentity() {
  app.setName(APPLICATION_NAME);
  app.setAppUserModelId(APPLICATION_ID);
  app.setAboutPanelOptions({
    applicationName: APPLICATION_NAME,
    applicationVersion: app.getVersion(),
    version: app.getVersion(),
    copyright: APPLICATION_COPYRIGHT,
  });
}

/** The helper runs under its own name and without a Dock icon, in the application's data folder. */
export function configureConnectorIdentity() {
  app.setName(APPLICATION_NAME);
  const sharedDataFolder = app.getPath("userData");
  app.setName("Tolmira MCP");
  app.setPath("userData", sharedDataFolder);
  if (process.platform === "darwin") app.setActivationPolicy("prohibited");
}
