/*
 * Renders the left half of the workspace: a count of prompts, the buttons that add text or audio,
 * the mix itself and the prompt strength slider. The mix is drawn either as a list or as a
 * surface, depending on the settings. Both get the same adapter and the same colour function, so a
 * prompt keeps its colour when the view changes.
 */
import { FileMusic, Plus } from "lucide-react";
import type { CSSProperties } from "react";
import { MAX_LIVE_PROMPTS } from "../../../shared/instruments/live-prompts";
import { useAppThemeId, useIsDarkTheme } from "../../theme/theme-context";
import { InstrumentButton } from "../controls/buttons";
import { promptColorAt } from "../controls/prompt-text";
import type { VorelViewAdapter } from "./vorel-controller";
import { type MixProps, VorelPromptList } from "./vorel-prompt-list";
import { VorelPromptSurface } from "./vorel-prompt-surface";
import { RACK_UNIT_CLASSES, VorelSliderRow } from "./vorel-rack";

/**
 * Nodes refer to these by `colorIndex`, so changing the order recolours prompts that already
 * exist.
 */
const VOREL_PROMPT_COLORS = [
  "#67e8f9",
  "#fb7185",
  "#facc15",
  "#2dd4bf",
  "#c4b5fd",
  "#818cf8",
  "#f472b6",
  "#38bdf8",
];

export function VorelMixer(adapter: VorelViewAdapter) {
  const { state, actions } = adapter;
  // Both add buttons stop at the limit or while the roster is locked. Adding audio also needs a
  // session.
  const cannotAdd = state.rosterLocked || state.nodes.length >= MAX_LIVE_PROMPTS;
  return (
    <section className="flex min-h-0 flex-col gap-2.5 py-3 pl-4">
      <div className="flex items-center gap-2">
        <div className="mr-auto">
          <h2 className="eyebrow text-(--instrument-content-75)">Prompt mix</h2>
          <p className="text-(--instrument-content-55) tabular-nums">
            {state.nodes.length} of {MAX_LIVE_PROMPTS} text or audio sources
          </p>
        </div>
        <InstrumentButton
          variant="outline"
          size="sm"
          disabled={cannotAdd}
          onClick={() => actions.addTextPrompt()}
        >
          <Plus />
          Add text
        </InstrumentButton>
        <InstrumentButton
          variant="outline"
          size="sm"
          disabled={cannotAdd || !state.session}
          onClick={() => actions.addAudioPrompt()}
        >
          <FileMusic />
          Add audio
        </InstrumentButton>
      </div>
      <Mix {...adapter} />
      <div className={`${RACK_UNIT_CLASSES} px-4 py-2.5`}>
        <VorelSliderRow setting="promptStrength" {...adapter} />
      </div>
    </section>
  );
}

function Mix(adapter: VorelViewAdapter) {
  const [theme, dark] = [useAppThemeId(), useIsDarkTheme()];
  // The cast is needed because `CSSProperties` does not know custom properties such as `--node`.
  // Elements inside the styled one then read the colour from that variable.
  const colored: MixProps["colored"] = ({ colorIndex }) =>
    ({ "--node": promptColorAt(theme, VOREL_PROMPT_COLORS, colorIndex, dark) }) as CSSProperties;
  // Any mode other than "list" gives the surface. Switching mounts a different component, so local
  // state such as an unfinished text draft in the list is dropped.
  const Kind = adapter.state.settings.mixMode === "list" ? VorelPromptList : VorelPromptSurface;
  return <Kind colored={colored} {...adapter} />;
}
