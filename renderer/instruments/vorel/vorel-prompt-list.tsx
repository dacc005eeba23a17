/*
 * Shows the mix as a column of cards, each with a weight slider and either an editable text or an
 * audio file's name and status. The nodes come from the controller's live surface through a
 * subscription, while locks and audio statuses come from the rendered state. Edits go back through
 * `updateSurface`, marked "weights" for a slider and "semantic" for a changed or removed text. A
 * text edit stays a local draft until the field loses focus.
 */
import { FileMusic, X } from "lucide-react";
import {
  type CSSProperties,
  type KeyboardEvent,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import { normalizeRealtimePromptText } from "../../../shared/instruments/live-prompts";
import { Badge } from "../../ui/badge";
import { InstrumentButton } from "../controls/buttons";
import { Range } from "../controls/fields";
import { nodeName, withNodeChanged, withoutNode } from "../mix/mix-surface";
import { percentOf } from "../mix/stage-geometry";
import type { VorelViewAdapter } from "./vorel-controller";
import type { VorelNode } from "./vorel-nodes";
import { RACK_UNIT_CLASSES } from "./vorel-rack";

export interface MixProps extends VorelViewAdapter {
  /** Sets `--node` to the node's colour. */
  colored(node: Pick<VorelNode, "colorIndex">): CSSProperties;
}

/**
 * Keyed by audio status, so a new status needs a badge here before a card can show it.
 */
const AUDIO_BADGES = {
  ready: { label: "Audio", className: "" },
  processing: { label: "Processing", className: "bg-amber-400/15 text-amber-200" },
  error: { label: "Failed", className: "bg-red-400/15 text-red-300" },
};

/** Follows the weights by itself, so that a slider draws nothing else again. */
export function VorelPromptList(mix: MixProps) {
  const { actions } = mix;
  // React compares snapshots by identity, so `actions.surface` has to stay the same object until
  // something changes. A getter that built a new one on each read would make this render without
  // end.
  const { nodes } = useSyncExternalStore(actions.session.subscribe, () => actions.surface);
  if (nodes.length === 0) {
    return (
      <div className="flex flex-1 flex-col items-center justify-center gap-1.5 rounded-xl border border-(--instrument-content-24) border-dashed bg-(--instrument-empty-background) p-8 text-center">
        <p className="font-semibold text-sm">Start with a text prompt</p>
        <p className="max-w-80 text-pretty text-(--instrument-content-60)">
          Add the first text prompt to start the realtime engine. Audio prompt slots become
          available once Vorel is running.
        </p>
      </div>
    );
  }
  // Keyed by node id, so a draft being typed stays with its own prompt when another card is
  // removed.
  return (
    <ul className="flex min-h-0 flex-1 flex-col gap-1.5 overflow-y-auto">
      {nodes.map((node) => (
        <PromptCard key={node.id} node={node} {...mix} />
      ))}
    </ul>
  );
}

function PromptCard({ node, colored, state, actions }: MixProps & { node: VorelNode }) {
  const name = nodeName(node);
  // A node with no recorded status counts as ready, which also covers text prompts.
  const status = state.audioStatuses[node.id] ?? "ready";
  // The last prompt cannot be removed. A failed audio prompt is the exception, because removing it
  // is the way out that the card offers.
  const isNeeded = state.nodes.length === 1 && status !== "error";
  const percent = `${percentOf(node.weight)}%`;

  // Audio prompts are removed by an action of their own, whereas a text prompt is simply taken out
  // of the surface. The surface is read at the time of the click, so weights changed since the
  // last render are kept.
  function remove() {
    if (node.kind === "audio") void actions.removeAudioPrompt(node.id);
    else actions.updateSurface(withoutNode(actions.surface, node.id), "semantic");
  }

  return (
    <li style={colored(node)} className={`${RACK_UNIT_CLASSES} group py-1.5 pr-2 pl-3.5`}>
      <div className="flex items-start gap-2">
        <span className="mt-2.25 size-2.5 shrink-0 rounded-full bg-(--node) shadow-[0_0_10px_-1px_var(--node)]" />
        {node.kind === "text" ? (
          <VorelPromptTextField node={node} state={state} actions={actions} />
        ) : (
          <span className="flex h-7 min-w-0 flex-1 items-center gap-2 px-1.5 font-medium text-[13px]">
            <FileMusic className="size-4 shrink-0 text-(--node)" />
            <span className="truncate">{name}</span>
            <Badge className={AUDIO_BADGES[status].className}>{AUDIO_BADGES[status].label}</Badge>
          </span>
        )}
        <span className="opacity-0 transition-opacity focus-within:opacity-100 group-hover:opacity-100">
          <InstrumentButton
            size="icon-sm"
            aria-label={`Remove ${name}`}
            disabled={state.rosterLocked || isNeeded}
            onClick={remove}
          >
            <X />
          </InstrumentButton>
        </span>
      </div>
      {status === "error" && (
        <p role="alert" className="pl-6 text-[11px] text-red-300">
          Audio prompt processing failed. Remove it and choose another file.
        </p>
      )}
      <div className="flex items-center gap-3 pr-2 pl-6 [--range-color:var(--node)]">
        <Range
          label={`${name} weight`}
          value={node.weight}
          formattedValue={percent}
          min={0}
          max={1}
          step={0.01}
          disabled={state.locked}
          onChange={(weight) =>
            actions.updateSurface(withNodeChanged(actions.surface, node.id, { weight }), "weights")
          }
        />
        <span className="w-9 shrink-0 text-right text-(--instrument-content-68) tabular-nums">
          {percent}
        </span>
      </div>
    </li>
  );
}

function VorelPromptTextField({
  node,
  state,
  actions,
}: VorelViewAdapter & { node: VorelNode & { kind: "text" } }) {
  /** Null while the field shows the node's own text. */
  const [draft, setDraft] = useState<string | null>(null);
  const [wasRefused, setWasRefused] = useState(false);
  // A ref and not state, because `blur()` runs `leave` before React renders again, and a state
  // value would still be the old one there.
  const isCancelled = useRef(false);

  // Keeps the controller's copy of the draft in step with the field. Null ends the draft on both
  // sides, and either way an earlier refusal is cleared.
  function type(text: string | null) {
    setDraft(text);
    setWasRefused(false);
    actions.setActiveTextDraft(text === null ? null : { nodeId: node.id, text });
  }

  function leave() {
    // Escape ignores the draft and leaving without typing has none, so both fall back to the
    // node's own text. An emptied field is the draft "", which `??` keeps, so it is judged as
    // typed.
    const text = normalizeRealtimePromptText((isCancelled.current ? null : draft) ?? node.text);
    // Reset for the next edit, which would otherwise be thrown away as well.
    isCancelled.current = false;
    // Has to come before the refusal is set, since `type` clears that flag. A refused text is
    // dropped, and the field shows the node's text again beside the message.
    type(null);
    if (text === null) setWasRefused(true);
    else if (text !== node.text) {
      actions.updateSurface(withNodeChanged(actions.surface, node.id, { text }), "semantic");
    }
  }

  function leaveByKey(event: KeyboardEvent<HTMLInputElement>) {
    // While an input method is composing, Enter confirms the characters being composed and must
    // not end the edit.
    if (event.nativeEvent.isComposing || !["Enter", "Escape"].includes(event.key)) return;
    event.preventDefault();
    isCancelled.current = event.key === "Escape";
    // Both keys finish through the blur handler, so `leave` is the one place that decides what
    // happens to a draft.
    event.currentTarget.blur();
  }

  return (
    <div className="min-w-0 flex-1">
      <input
        aria-label={`Prompt ${node.order + 1}`}
        aria-invalid={wasRefused}
        aria-disabled={state.rosterLocked || undefined}
        readOnly={state.rosterLocked}
        maxLength={2000}
        value={draft ?? node.text}
        className="-outline-offset-1 h-7 w-full text-ellipsis rounded-md px-1.5 font-medium text-[13px] hover:bg-wash focus:bg-black/40 aria-disabled:animate-dim"
        onChange={(event) => type(event.target.value)}
        onKeyDown={leaveByKey}
        onBlur={leave}
      />
      {wasRefused && (
        <p role="alert" className="pl-1.5 text-[11px] text-red-300">
          Use 1 to 1,000 characters without control characters.
        </p>
      )}
    </div>
  );
}
