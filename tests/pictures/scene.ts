import type { Page } from "playwright-core";
import type { CloudStandIn } from "../../platform/cloud/cloud";
import type { InstrumentId } from "../../shared/instruments";
import type { Application } from "../rig/application";

export interface Scene {
  name: string;
  /** Past setup, unless it says "fresh". */
  home?: "fresh";
  /** For a page that is longer than any window. */
  height?: number;
  /** For a page whose window has a size of its own: it is taken at that size alone. */
  size?: { width: number; height: number };
  /** Photographs this window in place of the main one. It has one look, and sizes of its own. */
  instrument?: InstrumentId;
  /** Brings the main window to what is to be seen, and waits until it is there. */
  show(app: Application, cloud: CloudStandIn): Promise<unknown>;
  /** Runs before each picture, after the window has changed its size. */
  arrange?(page: Page): Promise<unknown>;
}
