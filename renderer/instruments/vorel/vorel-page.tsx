/*
 * Builds the whole Vorel screen around one controller. The page creates the controller's state and
 * actions, derives the frame's status from the phase, and hands both down as a single adapter to
 * the header, mixer, sound cards, banks, footer and overlay. Those parts report changes through
 * the actions, and the new state comes back down from the page. The workspace is rendered in every
 * phase but reacts to input only when the phase is "ready".
 */
import { Gauge, List, SlidersHorizontal, Sparkles, TriangleAlert } from "lucide-react";
import type { LiveModelId } from "../../../shared/instruments/live-controls";
import { PRODUCT_AREA_ICONS } from "../../theme/area-icons";
import { cn } from "../../ui/class-names";
import { Spinner } from "../../ui/spinner";
import { ManageModelsButton, ModeSwitch } from "../controls/buttons";
import { useSpaceKey } from "../controls/computer-keys";
import { Selector, Toggle } from "../controls/fields";
import { InstrumentFrame } from "../controls/instrument-frame";
import { useController } from "../session/use-controller";
import { VorelBanksCard } from "./vorel-banks-card";
import { VorelController, type VorelState, type VorelViewAdapter } from "./vorel-controller";
import { VorelFooter } from "./vorel-footer";
import { VorelMixer } from "./vorel-mixer";
import { RackCard, VorelSliderRow } from "./vorel-rack";
import { VorelStatusOverlay } from "./vorel-status-overlay";

/**
 * `as const` keeps the ids as literal types, so the switch can hand a chosen mode to
 * `changeMixMode` without a cast.
 */
const MIX_MODES = [
  { id: "list", label: "Prompts", icon: List },
  { id: "surface", label: "Surface", icon: Sparkles },
] as const;

/**
 * Covers the phases other than "ready", whose text depends on the transport instead. A new phase
 * needs an entry here, or the frame would have no status to show.
 */
const SILENT_STATUSES = {
  loading: "Loading",
  "no-models": "Loading",
  busy: "Busy",
  error: "Unavailable",
};

export function VorelPage() {
  // The only place in the page that connects to the controller. The components below work from the
  // adapter they are given.
  const { state, actions } = useController(VorelController);
  const { phase } = state;

  return (
    <InstrumentFrame
      icon={PRODUCT_AREA_ICONS.instruments}
      title="Vorel"
      modelName={vorelModelLabel(state.modelId)}
      status={phase === "ready" ? readyStatus(state) : SILENT_STATUSES[phase]}
    >
      <VorelPageView state={state} actions={actions} />
    </InstrumentFrame>
  );
}

function VorelPageView(adapter: VorelViewAdapter) {
  const { state, actions } = adapter;
  const isReady = state.phase === "ready";
  // The `||` works as a guard: while the session is locked the callback ends before it reaches
  // `toggleTransport`, matching the disabled play button in the footer.
  useSpaceKey("input, button", () => state.sessionLocked || actions.toggleTransport());

  // `inert` takes the workspace out of focus and pointer use while it stays mounted, so local
  // state in it survives a change of phase. The status overlay has to stay outside that element,
  // or its own controls would be dead exactly when the workspace is. The error line and the busy
  // note appear only in the ready phase.
  return (
    <>
      <div
        inert={!isReady}
        className="flex min-h-0 flex-1 flex-col bg-(image:--vorel-workspace-image) text-xs"
      >
        <HeaderBar {...adapter} />
        {isReady && state.error && (
          <p
            role="alert"
            className="flex items-center gap-2 border-amber-300/15 border-b bg-amber-400/10 px-4 py-2 text-amber-100"
          >
            <TriangleAlert className="size-3.5 shrink-0" />
            {state.error}
          </p>
        )}
        <div className="grid min-h-0 flex-1 grid-cols-[minmax(400px,1.08fr)_minmax(430px,0.92fr)] grid-rows-[minmax(0,1fr)]">
          <VorelMixer {...adapter} />
          <div className="flex flex-col gap-2.5 overflow-y-auto px-4 py-3">
            <SoundCards {...adapter} />
            <VorelBanksCard {...adapter} />
          </div>
        </div>
        <VorelFooter {...adapter} />
      </div>
      {isReady && state.busyAction && (
        <p
          role="status"
          className="-translate-x-1/2 pointer-events-none absolute bottom-35 left-1/2 flex animate-late items-center gap-2 rounded-full border bg-popover px-3.5 py-1.5 text-xs shadow-floating"
        >
          <Spinner className="size-3.5" />
          {state.busyAction}
        </p>
      )}
      <VorelStatusOverlay {...adapter} />
    </>
  );
}

function HeaderBar({ state, actions }: VorelViewAdapter) {
  const { modelId, locked } = state;
  const isReady = state.phase === "ready";
  // Before any models are listed, the current one stands in as the only option, so the selector
  // has an entry for its value.
  const modelIds = state.models.length > 0 ? state.models.map(({ id }) => id) : [modelId];
  return (
    <div className="flex h-14 shrink-0 items-center gap-2 border-b px-4">
      <ModeSwitch
        label="Mix mode"
        className="mr-auto bg-white/5 [--pressed-ink:var(--instrument-selected-foreground)] [--pressed-surface:var(--instrument-selected-background)]"
        modes={MIX_MODES}
        mode={state.settings.mixMode}
        disabled={locked}
        onChange={(mode) => actions.changeMixMode(mode)}
      />
      <Selector
        label="Vorel model"
        caption="Model"
        className="w-24"
        value={modelId}
        options={modelIds.map((id) => ({ value: id, text: vorelModelLabel(id) }))}
        disabled={locked}
        onChange={(id) => actions.selectModel(id)}
      />
      <ManageModelsButton onClick={() => actions.manageModels()} />
      <p className="flex h-7 w-21 items-center gap-2 rounded-full bg-white/5 px-3 font-medium">
        <span
          className={cn("size-1.5 rounded-full", isReady ? "bg-emerald-400" : "bg-neutral-500")}
        />
        {isReady ? readyStatus(state) : "Offline"}
      </p>
    </div>
  );
}

function SoundCards(adapter: VorelViewAdapter) {
  const { state, actions } = adapter;
  const { settings, locked } = state;

  // Makes the shared props of a switch whose setting is a plain boolean. The names are spelled out
  // so that a setting of another type cannot be passed.
  function toggle(name: "drumless" | "midiGateEnabled" | "autoStrumEnabled") {
    return {
      checked: settings[name],
      disabled: locked,
      // Sends just the one changed setting: `toggle("drumless")` switched on gives `{ drumless:
      // true }`.
      onChange: (checked: boolean) => actions.updateSettings({ [name]: checked }),
    };
  }

  // Solo does not use the helper because it is one of two modes, not a boolean: on sends "solo"
  // and off sends "jam".
  return (
    <>
      <RackCard icon={Gauge} title="Sampling">
        <VorelSliderRow setting="temperature" {...adapter} />
        <VorelSliderRow setting="topK" {...adapter} />
        <Toggle
          label="No drums"
          detail="Bias generation away from percussion"
          {...toggle("drumless")}
        />
      </RackCard>
      <RackCard icon={SlidersHorizontal} title="Performance">
        <VorelSliderRow setting="noteStrength" {...adapter} />
        <VorelSliderRow setting="drumStrength" {...adapter} />
        <div className="flex justify-between py-1">
          <Toggle
            label="Solo"
            checked={settings.mode === "solo"}
            disabled={locked}
            onChange={(solo) => actions.updateSettings({ mode: solo ? "solo" : "jam" })}
          />
          <Toggle label="MIDI Gate" {...toggle("midiGateEnabled")} />
          <Toggle label="Auto-Strum" {...toggle("autoStrumEnabled")} />
        </div>
      </RackCard>
    </>
  );
}

/**
 * A missing session reads as "Ready", the same as one that is not playing.
 */
function readyStatus({ session }: VorelState) {
  return session?.transport === "playing" ? "Playing" : "Ready";
}

/**
 * Any id other than the base model's is labelled "Small", so a third model would need its own case
 * here.
 */
function vorelModelLabel(modelId: LiveModelId) {
  return modelId === "magenta-realtime-2-base" ? "Base" : "Small";
}
