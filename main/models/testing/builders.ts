import { GIB } from "../../../shared/byte-units";
import type { SystemInfo } from "../../../shared/models";
import type { ModelUsers } from "../model-users";

/** A Mac that fits every model. */
export function systemInfo(change: Partial<SystemInfo> = {}): SystemInfo {
  return {
    platform: "darwin",
    arch: "arm64",
    isAppleSilicon: true,
    chipFamily: "Apple M4 Pro",
    totalMemoryBytes: 64 * GIB,
    freeMemoryBytes: 32 * GIB,
    freeDiskBytes: 100 * GIB,
    modelRoot: "~/Tolmira/Models",
    ...change,
  };
}

/** An engine at rest, until the test says otherwise. */
export class FakeModelUsers implements ModelUsers {
  live = false;
  generating = false;
  jobsWait = false;
  sidecarStops = 0;
  /** Runs while the sidecar stops. */
  whileStopping: () => unknown = () => {};

  isLive = () => this.live;
  isGenerating = () => this.generating;
  hasUnfinishedJobs = async () => this.generating || this.jobsWait;
  stopSidecar = async () => {
    this.sidecarStops++;
    await this.whileStopping();
  };
}
