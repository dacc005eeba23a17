import { useEffect, useState } from "react";
import { useLocation } from "react-router";
import { GENERATED_AUDIO_LABELS } from "../../shared/generated-audio";
import { untitledGeneratedAudioTitle } from "../../shared/kinds/generated-audio-title";
import { defaultToneType } from "../../shared/kinds/tone-models";
import { toneTypeDefinition } from "../../shared/kinds/tone-types";
import type { ComposedKind } from "../composers/drafts";
import { LazyComposer, useOpenAcceptedTake } from "../composers/lazy-composer";
import {
  composerHandoffFromNavigationState,
  presetSessionFromNavigationState,
  promptFromNavigationState,
} from "../composers/navigation-state";
import { unsentPrompts } from "../composers/unsent-prompt";
import { KIND_PRODUCT_AREAS } from "../theme/area-classes";
import { ProductAreaGradientIcon } from "../theme/area-icons";
import { IconTile } from "../ui/icon-tile";
import { BackToLibrary } from "./back-to-library";
import { EditorFrame, EditorHeading } from "./editor-frame";
import { scheduleEditorPreload } from "./editor-loaders";

/** An editor without an item. The first accepted request makes one, and leads to its editor. */
export function GeneratedAudioCreatePage({ projectKind: kind }: { projectKind: ComposedKind }) {
  const [title] = useState(() => untitledGeneratedAudioTitle());
  useEffect(() => scheduleEditorPreload(kind), [kind]);
  return (
    <EditorFrame
      kind={kind}
      header={
        <>
          <BackToLibrary kind={kind} />
          <EditorHeading title={title}>No variations yet</EditorHeading>
        </>
      }
      asideLabel="Generate the first variation"
      aside={<FirstComposer kind={kind} />}
    >
      <div className="flex flex-1 flex-col items-center justify-center rounded-card border border-foreground/20 border-dashed p-4 text-center md:p-8">
        <IconTile className="mb-4 size-14 rounded-pill max-md:hidden">
          <ProductAreaGradientIcon area={KIND_PRODUCT_AREAS[kind]} className="size-6" />
        </IconTile>
        <h2 className="section-title">Empty {GENERATED_AUDIO_LABELS[kind]} editor</h2>
        <p className="mt-1.5 max-w-sm text-balance text-muted-foreground">
          Describe {PROMPT_TARGETS[kind]} to create the first variation. Its waveform and editing
          controls will appear here as soon as generation is accepted.
        </p>
      </div>
    </EditorFrame>
  );
}

const PROMPT_TARGETS: Record<ComposedKind, string> = {
  sample: "a musical sample",
  "sound-fx": "a sound effect",
  song: "a song",
  tone: `a ${toneTypeDefinition(defaultToneType()).label.toLowerCase()}`,
};

function FirstComposer({ kind }: { kind: ComposedKind }) {
  const { state } = useLocation();
  const handedOver = promptFromNavigationState(state);
  const [prompt, setPrompt] = useState(handedOver);
  const openTake = useOpenAcceptedTake(kind);
  return (
    <LazyComposer
      kind={kind}
      presentation="editor"
      prompt={prompt}
      onPromptChange={setPrompt}
      initialDraft={composerHandoffFromNavigationState(state, kind)}
      initialPresetSession={presetSessionFromNavigationState(state, kind)}
      onAccepted={(accepted) => {
        // The library's words have become this take, even if they were changed here.
        if (unsentPrompts.get(kind) === handedOver) unsentPrompts.delete(kind);
        return openTake(accepted);
      }}
    />
  );
}
