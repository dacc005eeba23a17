/*
 * Draws the top of a kind's library page: a panel with the area's heading and a lazily loaded
 * prompt composer. The prompt is kept in state and copied to the unsent prompts, from which a
 * newly mounted page picks it up. The page can push a prompt in through the ref handle, and the
 * footer link carries the composer's handoff to the full editor.
 */
import { ArrowRight } from "lucide-react";
import { type Ref, useEffect, useImperativeHandle, useRef, useState } from "react";
import { Link } from "react-router";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { generatedAudioCreatePath } from "../api/generated-audio-owner";
import { LazyComposer, useOpenAcceptedTake } from "../composers/lazy-composer";
import { unsentPrompts } from "../composers/unsent-prompt";
import { loadCreateModule } from "../editor/create-page-loader";
import { scheduleEditorPreload } from "../editor/editor-loaders";
import { preload } from "../page-kit/lazy-component";
import { prefersReducedMotion } from "../ui/reduced-motion";
import { GENERATED_AREAS } from "./library-areas";
import { AreaHeading, HeroPanel } from "./library-parts";

export interface LibraryHeroHandle {
  /** Puts a text into the composer's prompt field and leads the user there. */
  reusePrompt(prompt: string): void;
}

interface HeroProps {
  kind: GeneratedAudioProjectKind;
  ref?: Ref<LibraryHeroHandle>;
}

/** The top of a kind's library page. */
export function LibraryHero({ kind, ref }: HeroProps) {
  return (
    <HeroPanel>
      <HeroComposer kind={kind} ref={ref} />
    </HeroPanel>
  );
}

/** The prompt lives here, so that typing never draws the list. */
function HeroComposer({ kind, ref }: HeroProps) {
  // The stored text seeds the first render; from then on the state leads, and changePrompt writes
  // to both.
  const [prompt, setPrompt] = useState(unsentPrompts.get(kind) ?? "");
  const promptField = useRef<HTMLTextAreaElement>(null);
  // What scheduleEditorPreload returns becomes the effect's cleanup, and another kind schedules
  // anew.
  useEffect(() => scheduleEditorPreload(kind), [kind]);

  function changePrompt(changed: string) {
    setPrompt(changed);
    unsentPrompts.set(kind, changed);
  }

  // Built anew on each render, as it has no dependency list, so reusePrompt writes under the
  // current kind.
  useImperativeHandle(ref, () => ({
    reusePrompt(reused) {
      // Replaces whatever stands in the field, even a text that wasn't sent yet.
      changePrompt(reused);
      // Waits a frame, so that React can put the new text into the field before it is focused and
      // scrolled to.
      requestAnimationFrame(() => {
        const still = prefersReducedMotion();
        // Focusing would by itself jump to the field and spoil the smooth scroll. If the field
        // isn't mounted, focus and scroll are skipped and the prompt is set all the same.
        promptField.current?.focus({ preventScroll: true });
        promptField.current?.scrollIntoView({
          block: "center",
          behavior: still ? "instant" : "smooth",
        });
      });
    },
  }));

  // Shared with the fallback, so that the heading is there while the composer loads.
  const heading = <AreaHeading area={GENERATED_AREAS[kind]} />;
  const createPath = generatedAudioCreatePath(kind);
  // useOpenAcceptedTake is a hook although it stands among the props, so it must not move into a
  // condition or a callback.
  return (
    <LazyComposer
      kind={kind}
      presentation="hero"
      heading={heading}
      fallback={<div className="min-h-76">{heading}</div>}
      prompt={prompt}
      onPromptChange={changePrompt}
      promptRef={promptField}
      onAccepted={useOpenAcceptedTake(kind)}
      footer={(handoff) => (
        <Link
          to={createPath}
          state={handoff}
          onPointerEnter={() => preload(loadCreateModule)}
          onFocus={() => preload(loadCreateModule)}
          className="control-text group flex items-center gap-1.5 rounded-xs font-medium text-xs underline-offset-3 hover:underline"
        >
          Open full editor
          <ArrowRight className="size-3.5 transition-transform group-hover:translate-x-0.5" />
        </Link>
      )}
    />
  );
}
