import { applicationState } from "./application-state";
import { ServiceError } from "./service-error";

/**
 * Services that a start doesn't need. Quitting stops them only if they are `loaded`, so those that
 * weren't when it began are refused.
 */
export function onDemand<Services>(importServices: () => Promise<Services>) {
  let loaded: Services | undefined;
  let importing: Promise<Services> | undefined;
  return {
    get loaded() {
      return loaded;
    },
    async load() {
      importing ??= importServices();
      const services = await importing;
      if (!loaded && applicationState.applicationShuttingDown) {
        throw new ServiceError(503, "Tolmira is shutting down");
      }
      loaded = services;
      return services;
    },
  };
}
