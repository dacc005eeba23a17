/*
 * Renders the nodes and the listener, and turns pointer and keyboard gestures into calls to the
 * stage or to the controller's actions. A gesture starts with `grab`, goes on with `follow`, and
 * ends in a throw, a deletion or neither; `endDrag` then clears both the stage's drag and the one
 * in React's state. Selection, editing and dragging are kept here by node id, so they survive new
 * node objects. Text being edited lives in its own field, which reports each draft to the
 * controller and closes only once the text is accepted or given up.
 */
import { AudioLines, Plus, Trash2 } from "lucide-react";
import {
  type CSSProperties,
  type KeyboardEvent,
  type PointerEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useAppThemeId, useIsDarkTheme } from "../../theme/theme-context";
import { promptColorAt } from "../controls/prompt-text";
import { LISTENER } from "../mix/mix-surface";
import { ARROW_DIRECTIONS } from "../mix/stage-geometry";
import type { ColliderState, ColliderViewProps } from "./collider-controller";
import { isFinalTextNode } from "./collider-nodes";
import { ColliderStage } from "./collider-stage";

type StageNode = ColliderState["nodes"][number];

const COLLIDER_NODE_COLORS = [
  "#60a5fa",
  "#fb7185",
  "#facc15",
  "#2dd4bf",
  "#c4b5fd",
  "#818cf8",
  "#f472b6",
  "#38bdf8",
];

/** Makes the stage's elements and hears its gestures. `ColliderStage` moves them, without a render. */
export function ColliderPromptSpace({ state, actions }: ColliderViewProps) {
  const { nodes, settings } = state;
  const disabled = state.busyAction !== null || state.session?.status === "failed";
  const [theme, dark] = [useAppThemeId(), useIsDarkTheme()];
  // One stage for the component's whole life. It gets the actions of the first render only, so
  // these must stay the same object.
  const [stage] = useState(() => new ColliderStage(actions));
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const [editedId, setEditedId] = useState<string | null>(null);
  const [draggedKey, setDraggedKey] = useState<string | null>(null);
  const [isOverTrash, setIsOverTrash] = useState(false);
  const trash = useRef<HTMLDivElement>(null);
  const listener = useRef<HTMLButtonElement>(null);
  // Asks for the node, not just the id: an id left behind by a deleted node would otherwise block
  // every later drag.
  const isEditing = nodes.some(({ id }) => id === editedId);

  // Has no dependency list on purpose: it runs after every render, before the browser paints, so
  // the stage never works with old settings.
  useLayoutEffect(() => stage.update({ ...settings, disabled }));

  // A new text node is selected and opened for typing at once. A new audio node has no text to
  // edit and leaves the selection alone. When all nodes are replaced, motion stops, and selection
  // and editing are cleared.
  useNewcomers(nodes, (newcomer) => {
    if (newcomer === "all") stage.stopAll();
    else if (newcomer.kind === "audio") return;
    const id = newcomer === "all" ? null : newcomer.id;
    setSelectedId(id);
    setEditedId(id);
  });

  // A node that goes while it is dragged can't tell that it has lost the pointer.
  const isDraggedGone = ![null, LISTENER, ...nodes.map(({ id }) => id)].includes(draggedKey);
  useEffect(() => {
    if (isDraggedGone) endDrag();
  });

  // Serves each end of a drag. The browser releases the capture after pointer up and then fires
  // `lostpointercapture`, so that handler asks the stage whether the drag is still on.
  function endDrag() {
    stage.drop();
    setDraggedKey(null);
    setIsOverTrash(false);
  }

  function wouldTrash(key: string, { clientX, clientY }: PointerEvent) {
    // Measured afresh, in the same window coordinates as the pointer. The box includes the
    // enlargement by a tenth while a node is over it, so the target is a little easier to stay on
    // than to reach. The listener can't be trashed.
    const box = trash.current?.getBoundingClientRect();
    if (!box || key === LISTENER) return false;
    return (
      clientX >= box.left && clientX <= box.right && clientY >= box.top && clientY <= box.bottom
    );
  }

  /** What a node and the listener have in common. */
  function bodyProps(key: string, node?: StageNode) {
    return {
      type: "button" as const,
      "data-collider-surface-control": node ? "prompt" : "listener",
      "data-dragged": key === draggedKey || undefined,
      "aria-disabled": disabled || undefined,
      onPointerDown(event: PointerEvent<HTMLElement>) {
        // One drag at a time: a second finger, another mouse button or an open text field starts
        // none.
        if (disabled || event.button !== 0 || isEditing || draggedKey) return;
        event.preventDefault();
        // Focus is given by hand and without scrolling, so that the arrow keys work on the body
        // just grabbed.
        event.currentTarget.focus({ preventScroll: true });
        // On the body itself: a double-click goes to whoever has captured the pointer.
        event.currentTarget.setPointerCapture(event.pointerId);
        stage.grab(key, event);
        // Grabbing the listener clears the selection, since only nodes can be selected.
        setSelectedId(node ? key : null);
        setDraggedKey(key);
      },
      onPointerMove(event: PointerEvent) {
        if (!stage.isDraggedBy(event) || disabled) return;
        stage.follow(event);
        setIsOverTrash(wouldTrash(key, event));
      },
      onPointerUp(event: PointerEvent) {
        // If the controls are disabled in the middle of a drag, the release neither throws nor
        // deletes. The loss of the capture that follows still ends the drag.
        if (!stage.isDraggedBy(event) || disabled) return;
        stage.follow(event);
        // Tests the release point itself, as `isOverTrash` is from the last move and may lag
        // behind.
        if (wouldTrash(key, event)) actions.deleteNode(key);
        else stage.throw();
        endDrag();
      },
      // Also catches a drag that the system cancels, which ends without a throw.
      onLostPointerCapture(event: PointerEvent) {
        if (stage.isDraggedBy(event)) endDrag();
      },
      // Keys that do nothing here return before `preventDefault` and keep their usual effect,
      // Space among them. Enter is prevented, or it would also click the button. Enter and the
      // delete keys work on nodes only, the arrows on the listener too.
      onKeyDown(event: KeyboardEvent) {
        const direction = ARROW_DIRECTIONS[event.key];
        const step = event.shiftKey ? 20 : 5;
        if (disabled) return;
        if (event.key === "Escape") return setSelectedId(null);
        if (direction) stage.nudge(key, { x: direction.x * step, y: direction.y * step });
        else if (node && event.key === "Enter") openEdit(node);
        else if (node && ["Delete", "Backspace"].includes(event.key)) deleteByKey(node);
        else return;
        event.preventDefault();
      },
    };
  }

  /** The focus would go with the node, so the listener takes it. */
  function deleteByKey({ id }: StageNode) {
    // The final text node can't be deleted, so it keeps the focus, and the status line tells why.
    if (!isFinalTextNode(nodes, id)) listener.current?.focus({ preventScroll: true });
    actions.deleteNode(id);
  }

  // Enter and both double-clicks come through here, so this one check keeps audio nodes and
  // disabled controls from opening a field.
  function openEdit({ id, kind }: StageNode) {
    if (!disabled && kind === "text") setEditedId(id);
  }

  // Set on the node's line and on its holder alike, so that all parts of a node take their colour
  // from one variable.
  function colored({ colorIndex }: StageNode) {
    return {
      "--node": promptColorAt(theme, COLLIDER_NODE_COLORS, colorIndex, dark),
    } as CSSProperties;
  }

  // Lines, rings, wedges and percentages are rendered without coordinates, sizes or text, marked
  // by `data-body` and `data-part`. Filling them in is left to the stage, so that movement needs
  // no render; keep the markers when the markup changes.
  return (
    <section
      ref={stage.attach}
      aria-label="Collider prompt space"
      className="collider-sky group/stage relative flex-1 touch-none overflow-clip"
      data-dragging={draggedKey !== null || undefined}
      onPointerDown={({ target, currentTarget }) => target === currentTarget && setSelectedId(null)}
      onDoubleClick={(event) => {
        // Double-clicks on nodes and labels bubble up to here as well, and must not add a prompt.
        // The hint and the lines let the pointer through, so they count as sky.
        const isOnEmptySky = event.target === event.currentTarget;
        if (isOnEmptySky && !disabled) actions.addTextNode(stage.pointUnder(event));
      }}
    >
      <svg
        aria-hidden
        className="pointer-events-none absolute inset-0 size-full will-change-transform"
      >
        {nodes.map((node) => (
          <g key={node.id} data-body={node.id} style={colored(node)}>
            <line data-part="line" className="stroke-(--node)" strokeDasharray="5 7" />
          </g>
        ))}
      </svg>
      <p className="pointer-events-none absolute inset-x-0 bottom-18 flex items-center justify-center gap-1.5 text-(--instrument-content-52) text-[11px]">
        <Plus className="size-3" />
        Double-click empty space to add a prompt
      </p>
      <div
        ref={trash}
        aria-hidden
        data-shown={(draggedKey !== null && draggedKey !== LISTENER) || undefined}
        data-over={isOverTrash || undefined}
        className="-translate-x-full pointer-events-none absolute top-[calc(50%-2rem)] left-0 flex size-16 items-center justify-center rounded-r-2xl border border-(--trash-border-10) bg-(--trash-background-72) text-(--trash-foreground-60) transition duration-200 data-shown:translate-x-0 data-over:scale-110 data-over:border-red-400 data-over:bg-red-500/40 data-over:text-white"
      >
        <Trash2 className="size-5" />
      </div>

      {nodes.map((node) => (
        <div key={node.id} data-body={node.id} style={colored(node)}>
          <div
            data-part="holder"
            className="collider-holder"
            data-edited={node.id === editedId || undefined}
          >
            <span data-part="glow" className="collider-glow" />
            <svg
              aria-hidden
              viewBox="-100 -100 200 200"
              className="-translate-1/2 pointer-events-none absolute size-50"
            >
              <circle data-part="ring" className="fill-none stroke-(--node) stroke-[1.5]" />
            </svg>
            <button
              data-part="button"
              aria-pressed={node.id === selectedId}
              className="collider-node aria-disabled:animate-dim"
              onDoubleClick={() => openEdit(node)}
              {...bodyProps(node.id, node)}
            >
              <svg aria-hidden viewBox="-21 -21 42 42" className="absolute inset-0">
                <circle r={19} className="fill-(--collider-node-surface)" />
                <path data-part="wedge" className="fill-(--node)" opacity={0.46} />
              </svg>
              {node.kind === "audio" ? (
                <AudioLines className="relative size-4.5" />
              ) : (
                <span data-part="percent" className="relative" />
              )}
            </button>
            <div data-part="label" className="absolute top-0 left-0 w-max">
              {node.id === editedId ? (
                <PromptEdit node={node} actions={actions} onClose={() => setEditedId(null)} />
              ) : (
                // biome-ignore lint/a11y/noStaticElementInteractions: Enter on the node does the same
                <div
                  className="collider-label max-w-(--room) truncate group-data-dragging/stage:not-data-selected:opacity-45"
                  data-selected={node.id === selectedId || undefined}
                  onDoubleClick={() => openEdit(node)}
                >
                  {node.name}
                </div>
              )}
            </div>
          </div>
        </div>
      ))}

      <div data-body={LISTENER} data-part="holder" className="collider-holder">
        <button
          ref={listener}
          aria-label="Blend listener. Use arrow keys to move."
          className="collider-listener aria-disabled:animate-dim"
          {...bodyProps(LISTENER)}
        />
      </div>
      <p role="status" className="sr-only">
        {isFinalTextNode(nodes, selectedId) && "The final text prompt cannot be deleted."}
      </p>
    </section>
  );
}

/**
 * Starts from the node's name and keeps its own text from then on: a name that changes meanwhile
 * doesn't overwrite what is being typed.
 */
function PromptEdit({
  node: { id: nodeId, name },
  actions,
  onClose,
}: Pick<ColliderViewProps, "actions"> & { node: StageNode; onClose(): void }) {
  const [text, setText] = useState(name);
  const field = useRef<HTMLInputElement>(null);
  // A ref, not state, because moving the focus fires the blur at once, before any render. Without
  // it, Escape would save the text it should discard, and Enter would save twice.
  const isClosed = useRef(false);

  useEffect(() => {
    field.current?.focus({ preventScroll: true });
    field.current?.select();
  }, []);

  // Each keystroke clears the old draft and sets the new one. The cleanup also runs when the field
  // goes, so no draft outlives it.
  useEffect(() => {
    actions.setActiveTextDraft({ nodeId, text });
    return () => actions.setActiveTextDraft(null);
  }, [actions, nodeId, text]);

  function endByKey({ key, nativeEvent, currentTarget }: KeyboardEvent) {
    // While an input method is composing, Enter and Escape belong to it and must not close the
    // field.
    if (nativeEvent.isComposing || (key !== "Enter" && key !== "Escape")) return;
    // Or the Enter would go on to press the node.
    nativeEvent.preventDefault();
    // If the text is refused, the field stays open with it. Escape skips the update and so drops
    // the edit.
    if (key === "Enter" && !actions.updateNodeText(nodeId, text)) return;
    isClosed.current = true;
    // The nearest `data-body` is the node's own wrapper, and its only button is the node, so the
    // keyboard stays where it was.
    currentTarget.closest("[data-body]")?.querySelector("button")?.focus();
    onClose();
  }

  return (
    <input
      ref={field}
      aria-label="Edit Collider text prompt"
      className="collider-label field-sizing-content min-w-40 max-w-90 border-(--node) bg-black outline-none"
      value={text}
      onChange={(event) => setText(event.target.value)}
      onKeyDown={endByKey}
      onBlur={() => !isClosed.current && actions.updateNodeText(nodeId, text) && onClose()}
    />
  );
}

/** Tells of the first node that wasn't there before, or that none of the old ones is left. */
function useNewcomers(nodes: StageNode[], onNewcomer: (newcomer: StageNode | "all") => void) {
  // Starts with the nodes of the first render, so those are never reported as new.
  const known = useRef(nodes);
  // Lets the effect call the newest callback without running again whenever that changes.
  const tell = useEffectEvent(onNewcomer);
  useEffect(() => {
    const before = known.current;
    known.current = nodes;
    const newcomers = nodes.filter((node) => !before.some(({ id }) => id === node.id));
    // From a and b to a, b and c, it tells of c; from a and b to c and d, of "all". The first node
    // on an empty stage counts as "all" too. Deletions tell nothing, and of several newcomers
    // beside old nodes only the first is told.
    if (newcomers[0]) tell(newcomers.length === nodes.length ? "all" : newcomers[0]);
  }, [nodes]);
}
