import { type ComponentType, type ReactNode, startTransition, useEffect, useState } from "react";
import { reportRendererDiagnostic } from "../api/renderer-diagnostics";
import { Spinner } from "../ui/spinner";
import { FailureView } from "./plain-views";

export interface ModuleLoader<Module> {
  (): Promise<Module>;
  /** Set once a load has succeeded. */
  loaded?: Module;
}

/** Loads a module once. A load that fails is forgotten, so that the next one tries again. */
export function cachedModuleLoad<Module>(importModule: () => Promise<Module>) {
  let kept: Promise<Module> | undefined;
  const load: ModuleLoader<Module> = () => {
    kept ??= importModule().then(
      (module) => {
        load.loaded = module;
        return module;
      },
      (error) => {
        kept = undefined;
        throw error;
      },
    );
    return kept;
  };
  return load;
}

/** Loads ahead of use. A failure can wait until the module is really needed. */
export function preload(load: ModuleLoader<unknown>) {
  load().catch(() => {});
}

/**
 * A component from a module that loads on first use, with `fallback` in its place until then. A
 * page needs none: its place stays empty, and shows a spinner when that takes long.
 *
 * `React.lazy` and the router's `lazy` both remember a failure for good, and a component that
 * suspends again after one asks without end. This one loads once per mount and per "Try again".
 */
export function lazyComponent<Module, Props extends object>(
  load: ModuleLoader<Module>,
  select: (module: Module) => ComponentType<Props>,
) {
  return function LazyComponent({ fallback, ...props }: Props & { fallback?: ReactNode }) {
    const [status, setStatus] = useState(load.loaded ? "loaded" : "loading");

    useEffect(() => {
      if (status !== "loading") return;
      load().then(
        // A first render is a long one, and in a transition React pauses it for the user's input.
        () => startTransition(() => setStatus("loaded")),
        (error) => {
          reportRendererDiagnostic("page module load failed", error);
          setStatus("failed");
        },
      );
    }, [status]);

    if (load.loaded) {
      const Component = select(load.loaded);
      return <Component {...(props as Props)} />;
    }
    if (status === "loading") return fallback === undefined ? <LongWait /> : fallback;
    return (
      <FailureView
        title="This part of Tolmira couldn’t load"
        // Only a part of a page is given a fallback.
        heading={fallback ? "h2" : "h1"}
        onRetry={() => setStatus("loading")}
      />
    );
  };
}

function LongWait() {
  return (
    <div
      role="status"
      aria-label="Loading…"
      className="m-auto animate-late text-muted-foreground [animation-delay:1s]"
    >
      <Spinner className="size-5" />
    </div>
  );
}
