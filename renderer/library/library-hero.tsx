import type { Ref } from "react";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { GENERATED_AREAS } from "./library-areas";
import { AreaHeading, HeroPanel } from "./library-parts";

export interface LibraryHeroHandle {
  /** Puts a text into the composer's prompt field and leads the user there. */
  reusePrompt(prompt: string): void;
}

/** The top of a kind's library page. The prompt lives here, so that typing never draws the list. */
export function LibraryHero({
  kind,
}: {
  kind: GeneratedAudioProjectKind;
  ref?: Ref<LibraryHeroHandle>;
}) {
  return (
    <HeroPanel>
      <AreaHeading area={GENERATED_AREAS[kind]} />
    </HeroPanel>
  );
}
