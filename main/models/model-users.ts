/** Whoever may have model files open. They are asked before such files are replaced or moved. */
export interface ModelUsers {
  isLive(): boolean;
  /** A generation is being submitted or runs. */
  isGenerating(): boolean;
  /** The same, or a job waits its turn. */
  hasUnfinishedJobs(): Promise<boolean>;
  stopSidecar(): Promise<void>;
}
