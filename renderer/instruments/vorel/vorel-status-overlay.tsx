import { CircleStop, FolderCog, LoaderCircle, RefreshCw } from "lucide-react";
import { PlainView } from "../../page-kit/plain-views";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import type { VorelViewAdapter } from "./vorel-controller";

const PANELS = {
  loading: {
    icon: LoaderCircle,
    title: "Loading Vorel",
    description: "Preparing the model, audio engine, and prompt state…",
  },
  "no-models": {
    icon: FolderCog,
    title: "Install the Small model",
    description:
      "Vorel needs an installed realtime model before it can play. Small is the recommended starting point.",
  },
  busy: {
    icon: CircleStop,
    title: "Vorel is already in use",
    description:
      "Another Tolmira instrument or Vorel plugin owns the realtime engine. This instance will remain silent until ownership is available.",
  },
  error: {
    icon: RefreshCw,
    title: "Vorel could not start",
    description: "The realtime engine is unavailable.",
  },
};

export function VorelStatusOverlay({ state: { phase, error }, actions }: VorelViewAdapter) {
  if (phase === "ready") return null;
  const retry = (
    <Button
      variant={phase === "no-models" ? "outline" : "default"}
      onClick={() => actions.session.initialize()}
    >
      {phase === "busy" ? "Retry" : "Try again"}
    </Button>
  );
  return (
    <div className="absolute inset-0 z-20 flex bg-background/70 backdrop-blur-md">
      <div
        role="status"
        className={cn("instrument-notice", phase === "loading" && "[&_svg]:animate-spin")}
      >
        <PlainView
          heading="h2"
          {...PANELS[phase]}
          {...(phase === "error" && error && { description: error })}
        >
          {phase === "no-models" && (
            <Button onClick={() => actions.manageModels()}>Manage models</Button>
          )}
          {phase === "busy" ? (
            // Jobs that wait keep the engine busy too, and only the host knows which it is.
            <div className="flex flex-col items-center gap-4">
              <p className="text-balance rounded-xl bg-wash px-4 py-2 text-xs">{error}</p>
              {retry}
            </div>
          ) : (
            phase !== "loading" && retry
          )}
        </PlainView>
      </div>
    </div>
  );
}
