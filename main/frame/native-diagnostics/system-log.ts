import { once } from "node:events";
import { launchChild } from "../child-processes";
import { withTimeLimit } from "../waiting";
import { boundedDiagnosticLines, SANDBOX_SUBSYSTEM, WARNING_PREFIX } from "./sandbox-warnings";

const KEPT_ERROR_OUTPUT = 1024;
const STOP_WAIT_MS = 1000;

/** Has the system log's reader hand on the sandbox's refusals for this bundle. It is never restarted. */
export function startNativeSandboxLog(
  command: string,
  bundlePath: string,
  diagnostics: { receive(line: string): void },
) {
  const predicate = [
    `subsystem == "${SANDBOX_SUBSYSTEM}"`,
    `eventMessage BEGINSWITH "${WARNING_PREFIX}"`,
    `processImagePath BEGINSWITH ${JSON.stringify(`${bundlePath}/`)}`,
  ].join(" AND ");
  const args = ["stream", "--style", "ndjson", "--color", "none", "--predicate", predicate];
  const observer = launchChild({ name: "native-sandbox", command, args, onLine: null });
  const child = observer.process;
  child.stdin.end();

  let stderr = "";
  let stopping: Promise<void> | undefined;
  let isClosed = false;
  child.stdout.setEncoding("utf8").on(
    "data",
    boundedDiagnosticLines((line) => diagnostics.receive(line)),
  );
  child.stderr.setEncoding("utf8").on("data", (text) => {
    stderr = (stderr + text).slice(0, KEPT_ERROR_OUTPUT);
  });
  child.on("spawn", () => console.info(`[native-sandbox] observer started pid=${child.pid}`));
  child.on("error", (error) => console.warn("[native-sandbox] observer unavailable", error));
  child.on("close", (code, signal) => {
    isClosed = true;
    if (!stopping)
      console.warn(
        "[native-sandbox] observer stopped unexpectedly",
        JSON.stringify({ code, signal, stderr }),
      );
  });

  async function stop() {
    if (isClosed) return;
    for (const signal of ["SIGTERM", "SIGKILL"] as const) {
      observer.signal(signal);
      await withTimeLimit(once(child, "close"), STOP_WAIT_MS, "Still running").catch(() => {});
      if (isClosed) return console.info("[native-sandbox] observer stopped");
    }
    console.warn("[native-sandbox] observer did not confirm exit; closing diagnostic pipes");
    child.stdout.destroy();
    child.stderr.destroy();
    child.unref();
  }

  return {
    stop() {
      stopping ??= stop();
      return stopping;
    },
  };
}
