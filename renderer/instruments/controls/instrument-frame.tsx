/*
 * Lays out an instrument window: a title bar above, and below it a view that can fail without
 * taking the bar with it. `MagentaFrame` turns the session state into the model's name and a
 * status word for the bar, and shows the instrument itself in the phase "ready" alone. In other
 * phases `NotPlaying` stands there, with a spinner while loading or else a notice with two buttons
 * that call back to the owner. `ModelSelector` reads the same state, but is placed by the
 * instrument's own view.
 */
import { CircleAlert, FolderCog, LoaderCircle, type LucideIcon, RefreshCw } from "lucide-react";
import { Component, type ReactNode } from "react";
import type { LiveModelId } from "../../../shared/instruments/live-controls";
import { FailureView, PlainView } from "../../page-kit/plain-views";
import { Button } from "../../ui/button";
import { cn } from "../../ui/class-names";
import { INSTRUMENTS_THEME_AREA_CLASS } from "../instrument-catalogue";
import type { SessionState } from "../session/instrument-session";
import { Selector } from "./fields";
import "./instruments.css";

interface TitleBarProps {
  icon: LucideIcon;
  title: string;
  modelName: string;
  status: string;
}

/** A whole instrument window. Its controller lives above this, and outlives a view that fails. */
export function InstrumentFrame({
  children,
  ...titleBar
}: TitleBarProps & { children: ReactNode }) {
  // The boundary encloses the view but not the title bar, so an error thrown while drawing the bar
  // is not caught here.
  return (
    <div className="flex flex-1 select-none flex-col overflow-hidden">
      <InstrumentWindowTitleBar {...titleBar} />
      <main className="relative flex min-h-0 flex-1 flex-col">
        <ViewBoundary>{children}</ViewBoundary>
      </main>
    </div>
  );
}

interface MagentaFrameProps extends Pick<TitleBarProps, "icon" | "title"> {
  state: SessionState & { modelId: LiveModelId };
  isEncoding?: boolean;
  onRetry(): void;
  onManageModels(): void;
  children: ReactNode;
}

/** The frame of Jam and Collider, which show a screen in place of an instrument that can't play. */
export function MagentaFrame({ icon, title, state, isEncoding, ...props }: MagentaFrameProps) {
  const { phase, session, models, modelId } = state;
  // The list may be empty or lack the chosen model, as when none is installed; the bar then shows
  // the general name.
  const modelName = models.find(({ id }) => id === modelId)?.shortName ?? "Magenta RealTime 2";

  // The first match wins. A failed session reads "Failed" even while a prompt is being encoded,
  // and encoding hides "Playing". With no session at all the word is "Paused".
  function status() {
    if (phase === "loading") return "Loading";
    if (session?.status === "failed") return "Failed";
    if (isEncoding) return "Encoding";
    return session?.transport === "playing" ? "Playing" : "Paused";
  }

  return (
    <InstrumentFrame icon={icon} title={title} modelName={modelName} status={status()}>
      {phase === "ready" ? props.children : <NotPlaying title={title} state={state} {...props} />}
    </InstrumentFrame>
  );
}

/**
 * Locked during any action of the session, so that a second switch can't be chosen while the first
 * is under way.
 */
export function ModelSelector({
  state: { models, modelId, busyAction },
  onChange,
}: Pick<MagentaFrameProps, "state"> & { onChange(modelId: LiveModelId): void }) {
  return (
    <Selector
      label="Model"
      keepsWidth
      value={modelId}
      options={models.map(({ id, shortName }) => ({ value: id, text: shortName }))}
      disabled={busyAction !== null}
      onChange={onChange}
    />
  );
}

function InstrumentWindowTitleBar({ icon: Icon, title, modelName, status }: TitleBarProps) {
  return (
    <header className="drag-region flex h-10 shrink-0 items-center gap-2 border-b bg-background/90 pr-3 pl-20">
      <span
        className={cn(
          INSTRUMENTS_THEME_AREA_CLASS,
          "flex size-5 items-center justify-center rounded-md bg-(image:--owner-surface-image) text-white",
        )}
      >
        <Icon className="size-3" />
      </span>
      <h1 className="font-semibold text-xs">{title}</h1>
      <p className="ml-auto flex gap-1.5 text-[10px] text-muted-foreground">
        <span className="max-w-44 truncate">{modelName}</span>
        <span aria-hidden>·</span>
        <span className="min-w-9">{status}</span>
      </p>
    </header>
  );
}

/**
 * Three screens: loading, no model installed, and, for whatever other phase gets here, the error.
 * Loading is a `status`, which a screen reader announces politely; the other two are an `alert`,
 * which interrupts.
 */
function NotPlaying({
  title,
  state: { phase, error },
  onRetry,
  onManageModels,
}: Pick<MagentaFrameProps, "title" | "state" | "onRetry" | "onManageModels">) {
  // A missing model is something to set up and not a failure, so it gets a folder icon and no
  // destructive colour.
  const noModels = phase === "no-models";
  if (phase === "loading") {
    return (
      <div role="status" className="instrument-notice [&_svg]:animate-spin">
        <PlainView
          heading="h2"
          icon={LoaderCircle}
          title={`Preparing ${title}`}
          description="Loading the native realtime engine can take a moment."
        />
      </div>
    );
  }
  const needsModel = `${title} needs an installed, compatible Magenta RealTime 2 Small or Base model.`;
  return (
    <div
      role="alert"
      className={cn("instrument-notice", !noModels && "**:data-[slot=icon-tile]:text-destructive")}
    >
      <PlainView
        heading="h2"
        icon={noModels ? FolderCog : CircleAlert}
        title={noModels ? "Install a realtime model" : `${title} couldn’t start`}
        description={noModels ? needsModel : (error ?? "")}
      >
        <Button onClick={onManageModels}>
          <FolderCog />
          Manage Models
        </Button>
        <Button variant="outline" onClick={onRetry}>
          <RefreshCw />
          Check again
        </Button>
      </PlainView>
    </div>
  );
}

/**
 * A class, since React catches the errors of children only through class components. It catches
 * what is thrown while they render or run their effects, not what an event handler or a promise
 * throws.
 */
class ViewBoundary extends Component<{ children: ReactNode }> {
  override state = { hasFailed: false };

  /**
   * React calls this after a child has thrown and merges the result into the state, so the next
   * render shows the failure.
   */
  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    // Clearing the flag mounts the children afresh, with their own state lost. If they throw
    // again, the failure view returns.
    const retry = () => this.setState({ hasFailed: false });
    return <FailureView heading="h2" title="Something went wrong on this page" onRetry={retry} />;
  }
}
