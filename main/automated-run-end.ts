import type { AutomatedRun } from "./automated-run";
import type { SelfTest } from "./self-tests/self-test";
import { shutdownApplication, shutdownUntilSafe } from "./shutdown";
import { startupLifecycle } from "./startup-lifecycle";

/** The last step of an automated start-up. The safe quit would wait for that very start-up. */
export async function finishAutomatedRun(
  run: AutomatedRun,
  selfTest: SelfTest,
  { shutdown = shutdownApplication, retry = shutdownUntilSafe } = {},
) {
  let outcome: { findings: object } | { error: unknown };
  try {
    const verified = selfTest.verify(() => startupLifecycle.checkpoint());
    outcome = { findings: await startupLifecycle.unlessShutdownIsRequested(verified) };
  } catch (error) {
    outcome = { error };
  }
  try {
    await shutdown();
  } catch (error) {
    outcome = { error };
    await retry(`Retrying ${selfTest.name} shutdown`);
  }
  if ("error" in outcome) run.fail(outcome.error);
  else run.pass(outcome.findings);
}
