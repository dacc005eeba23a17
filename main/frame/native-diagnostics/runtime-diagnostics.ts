import { release } from "node:os";
import { resolve } from "node:path";
import { app, type ProcessGone, type WebContents } from "#desktop";
import { resourcePath } from "../application-paths";
import { diagnosticView } from "./diagnostic-view";
import { type DiagnosticEvent, NativeSandboxDiagnostics } from "./sandbox-diagnostics";
import { startNativeSandboxLog } from "./system-log";

export interface RuntimeDiagnostics {
  stop(): Promise<void>;
}

/** Explains a sandbox failure afterwards, by what the pages were doing. It changes no behaviour. */
export function startRuntimeDiagnostics(): RuntimeDiagnostics {
  const reader = systemLogReader();
  if (!reader) return { stop: async () => {} };

  const bundlePath = resolve(app.getPath("exe"), "../../..");
  /** Each with the function that stops observing it. */
  const pages = new Map<WebContents, () => void>();
  const diagnostics = new NativeSandboxDiagnostics(
    bundlePath,
    () => app.getAppMetrics(),
    () =>
      [...pages.keys()]
        .filter((page) => !page.isDestroyed())
        .map((page) => ({
          contentsId: page.id,
          ...whereabouts(page),
          audible: page.isCurrentlyAudible?.(),
        })),
  );

  function onPage(_event: unknown, page: WebContents) {
    const contentsId = page.id;
    const record = (event: DiagnosticEvent["event"], details?: Partial<DiagnosticEvent>) =>
      diagnostics.record({
        event,
        contentsId,
        ...(!page.isDestroyed() && whereabouts(page)),
        ...details,
      });
    const listeners = Object.entries({
      "did-navigate": () => record("navigation"),
      "did-navigate-in-page": () => record("navigation"),
      "media-started-playing": () => record("media-started"),
      "media-paused": () => record("media-paused"),
      "audio-state-changed": ({ audible }: { audible: boolean }) =>
        record("audio-state", { audible }),
      "render-process-gone": (_gone: unknown, { reason, exitCode }: ProcessGone) =>
        record("renderer-gone", { reason, exitCode }),
      destroyed() {
        record("contents-destroyed");
        pages.get(page)?.();
      },
    }) as [never, never][];

    record("contents-created");
    for (const [name, listener] of listeners) page.on(name, listener);
    pages.set(page, () => {
      for (const [name, listener] of listeners) page.removeListener(name, listener);
      pages.delete(page);
    });
  }

  function onChildGone(_event: unknown, { reason, exitCode, serviceName }: ProcessGone) {
    diagnostics.record({ event: "child-process-gone", reason, exitCode, serviceName });
  }

  app.on("web-contents-created", onPage);
  app.on("child-process-gone", onChildGone);
  diagnostics.record({ event: "app-ready" });
  logRuntime();
  const observer = startObserver(reader, bundlePath, diagnostics);

  return {
    async stop() {
      diagnostics.record({ event: "app-shutdown" });
      app.removeListener("web-contents-created", onPage);
      app.removeListener("child-process-gone", onChildGone);
      for (const stopObserving of pages.values()) stopObserving();
      await observer?.stop();
    },
  };
}

/** `TOLMIRA_SYSTEM_LOG` names a file that takes the place of the system's log, on any system. */
function systemLogReader() {
  if (process.env.TOLMIRA_SYSTEM_LOG) return resourcePath("system-log", "tolmira-system-log");
  return process.platform === "darwin" ? "/usr/bin/log" : null;
}

function whereabouts(page: WebContents) {
  return { pid: page.getOSProcessId(), view: diagnosticView(page.getURL()) };
}

function logRuntime() {
  const { electron, chrome } = process.versions;
  const runtime = {
    app: app.getVersion(),
    electron,
    chrome,
    darwin: release(),
    arch: process.arch,
    pid: process.pid,
    packaged: app.isPackaged,
  };
  console.info("[native-sandbox] runtime", JSON.stringify(runtime));
}

function startObserver(...args: Parameters<typeof startNativeSandboxLog>) {
  try {
    return startNativeSandboxLog(...args);
  } catch (error) {
    console.warn("[native-sandbox] observer unavailable", error);
  }
}
