/*
 * Lays out Collider's page: the prompt space fills the frame, and the toolbars, the error and the
 * live figures float above it. State flows down from the controller as props, and every control
 * answers by calling a method of `actions`; nothing is kept in these components themselves. The
 * meters are the exception on the way down: they get the session as a live source and read their
 * figures from its metrics. While `busyAction` is set, the buttons and the volume are disabled.
 */
import { AudioLines, CircleAlert, Orbit, Plus, RotateCcw, Upload, Wind } from "lucide-react";
import type { ReactNode } from "react";
import { LIVE_CONTROL_RANGES } from "../../../shared/instruments/live-controls";
import { IconButton, ManageModelsButton, TransportButton } from "../controls/buttons";
import { useSpaceKey } from "../controls/computer-keys";
import { Range, type RangeProps, Toggle } from "../controls/fields";
import { MagentaFrame, ModelSelector } from "../controls/instrument-frame";
import { bufferFill, LiveFigure } from "../controls/live-figures";
import { canAddNode, hasAudio } from "../mix/mix-surface";
import { type LiveSource, useController } from "../session/use-controller";
import { ColliderController, type ColliderViewProps } from "./collider-controller";
import { canAddAudio } from "./collider-nodes";
import { ColliderPromptSpace } from "./collider-prompt-space";
import { ColliderSettingsSheet, motionRange } from "./collider-settings-sheet";
import "./collider.css";

/**
 * Matches links and buttons, but not the nodes and the listener: their buttons carry
 * `data-collider-surface-control`, so Space on a focused node isn't kept from the page's shortcut.
 */
const KEEPS_SPACE = "a, :is(button, [role=button]):not([data-collider-surface-control])";
const LIMIT_REACHED = "Six-prompt limit reached";

/**
 * The frame gets the state too, and its retry initializes the session again. The view is a
 * component of its own, inside the frame, so its Space shortcut exists only while the frame
 * renders its children.
 */
export function ColliderPage() {
  const { state, actions } = useController(ColliderController);
  return (
    <MagentaFrame
      icon={Orbit}
      title="Collider"
      state={state}
      isEncoding={state.isEncoding}
      onRetry={() => actions.session.initialize()}
      onManageModels={() => actions.manageModels()}
    >
      <ColliderPageView state={state} actions={actions} />
    </MagentaFrame>
  );
}

function ColliderPageView(collider: ColliderViewProps) {
  const { state, actions } = collider;
  // Unlike the transport button, which passes no options, the shortcut asks for `keepsError`.
  useSpaceKey(KEEPS_SPACE, () => actions.toggleTransport({ keepsError: true }));
  // The overlay covers the whole stage but lets the pointer through, so that nodes can be grabbed
  // and the sky double-clicked between the toolbars. The error sits in the overlay's column, and
  // is cut after two lines to leave the stage visible.
  return (
    <>
      <ColliderPromptSpace {...collider} />
      <div className="pointer-events-none absolute inset-3.5 z-10 flex flex-col gap-3">
        <TopToolbars {...collider} />
        {state.error && (
          <p
            role="alert"
            className="mx-auto flex max-w-xl animate-pop-in items-center gap-2.5 rounded-2xl border border-red-400/30 bg-red-950/90 px-4 py-2.5 text-red-100 text-xs"
          >
            <CircleAlert className="size-4 shrink-0" />
            <span className="line-clamp-2">{state.error}</span>
          </p>
        )}
        <BottomToolbars {...collider} />
      </div>
    </>
  );
}

/**
 * Transport and reset need a session as well as an idle controller. The volume needs only the idle
 * controller, so it can be set before there is a session.
 */
function TopToolbars({ state, actions }: ColliderViewProps) {
  const { session, settings } = state;
  const isBusy = state.busyAction !== null;
  // In the volume range, `step` follows the spread limits, so a step among them would be
  // overridden by 1.
  return (
    <div className="flex items-start justify-between">
      <div className="collider-toolbar">
        <TransportButton
          instrument="Collider"
          hasShortcut
          isPlaying={session?.transport === "playing"}
          disabled={isBusy || !session}
          onClick={() => actions.toggleTransport()}
        />
        <IconButton
          icon={RotateCcw}
          label="Reset realtime engine"
          disabled={isBusy || !session}
          onClick={() => actions.resetEngine()}
        />
        <ToolbarRange
          caption="Volume"
          label="Output volume"
          value={settings.volumeDb}
          formattedValue={`${settings.volumeDb} dB`}
          {...LIVE_CONTROL_RANGES.volumeDb}
          step={1}
          disabled={isBusy}
          onChange={(volumeDb) => actions.updateSettings({ volumeDb })}
        />
      </div>
      <div className="collider-toolbar min-h-13 pr-2.5 pl-5">
        <ModelSelector state={state} onChange={(id) => actions.selectModel(id)} />
        <ManageModelsButton disabled={isBusy} onClick={() => actions.manageModels()} />
        <ColliderSettingsSheet state={state} actions={actions} />
      </div>
    </div>
  );
}

/**
 * Both add buttons are disabled by the same checks that choose their tooltips, so a greyed button
 * explains itself unless the controller is merely busy.
 */
function BottomToolbars({ state, actions }: ColliderViewProps) {
  const { nodes, settings } = state;
  const isBusy = state.busyAction !== null;
  // `canAddAudio` also fails when there is an audio node already. That case must be asked first,
  // as the button's tooltip does with `hasAudio`; otherwise one text and one audio node would be
  // reported as a full stage. This text is thus seen only without an audio node.
  const audioTooltip = canAddAudio(nodes) ? "Add audio prompt" : LIMIT_REACHED;
  return (
    <div className="mt-auto grid grid-cols-[1fr_auto_1fr] items-center gap-3">
      <ColliderMeters source={actions.session} />
      <div className="collider-toolbar pr-3">
        <ToolbarRange
          icon={<Wind className="size-3.5" />}
          caption="Motion"
          label="Motion"
          {...motionRange({ state, actions })}
        />
        <Toggle
          label="Collide"
          className="border-l pl-4"
          checked={settings.collisionsEnabled}
          disabled={isBusy}
          onChange={(collisionsEnabled) => actions.updateSettings({ collisionsEnabled })}
        />
      </div>
      <div className="collider-toolbar justify-self-end">
        <IconButton
          icon={hasAudio(nodes) ? AudioLines : Upload}
          label="Add audio prompt"
          tooltip={hasAudio(nodes) ? "One audio prompt is already active" : audioTooltip}
          disabled={isBusy || !canAddAudio(nodes)}
          onClick={() => actions.selectAudioPrompt()}
        />
        <IconButton
          icon={Plus}
          label="Add text prompt"
          tooltip={canAddNode(nodes) ? "Add text prompt" : LIMIT_REACHED}
          className="bg-white/10 hover:bg-white/20"
          disabled={isBusy || !canAddNode(nodes)}
          onClick={() => actions.addTextNode()}
        />
      </div>
    </div>
  );
}

/**
 * `caption` is the text that is seen, while `label` goes on to `Range` with the other props.
 * `formattedValue` serves twice: it is passed to `Range` and printed beside it, in a column of
 * fixed width with even digits, so that the slider doesn't shift as the value changes.
 */
function ToolbarRange({
  icon,
  caption,
  ...range
}: RangeProps & { icon?: ReactNode; caption: string }) {
  return (
    <div className="flex items-center gap-2.5 px-2.5">
      <span className="eyebrow flex items-center gap-1.5 text-(--instrument-content-55)">
        {icon}
        {caption}
      </span>
      <Range className="w-26" {...range} />
      <span className="w-10 whitespace-nowrap text-right tabular-nums">{range.formattedValue}</span>
    </div>
  );
}

/**
 * Before there are metrics, the optional chain skips the formatting as well, and the dash takes
 * its place: "— ms" instead of an exception. A `totalMs` of 12.34 reads "12.3 ms".
 */
function ColliderMeters({ source }: { source: LiveSource }) {
  return (
    <p className="flex gap-1.5 text-(--instrument-content-55) text-[10px]">
      <LiveFigure
        source={source}
        className="w-10.5"
        read={(metrics) => `${metrics?.totalMs.toFixed(1) ?? "—"} ms`}
      />
      <span aria-hidden>·</span>
      <LiveFigure source={source} className="w-15 text-center" read={bufferFill} />
      <span aria-hidden>·</span>
      <LiveFigure
        source={source}
        read={(metrics) => `${metrics?.droppedFrames.toLocaleString() ?? "—"} dropped`}
      />
    </p>
  );
}
