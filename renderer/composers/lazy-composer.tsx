import type { ComponentType, ReactNode } from "react";
import { useNavigate } from "react-router";
import { generatedAudioEditorPath } from "../api/generated-audio-owner";
import { useAppSettings } from "../page-kit/app-settings";
import { lazyComponent } from "../page-kit/lazy-component";
import { COMPOSER_LOADERS } from "./composer-loaders";
import type { ComposedKind, Draft } from "./drafts";
import { composerNavigationState } from "./navigation-state";
import type { AcceptedGeneration, ComposerProps } from "./use-composer";

type LazyProps<K extends ComposedKind> = ComposerProps<K> & { fallback?: ReactNode };

/** A kind's composer as a page hosts it: loaded on first use, and told of the cloud setting. */
export function LazyComposer<K extends ComposedKind>({
  kind,
  ...props
}: Omit<LazyProps<K>, "cloudGenerationEnabled"> & { kind: K }) {
  const { settings, loading } = useAppSettings();
  // Begun on the default settings, it would drop a draft's cloud model and ask for models twice.
  if (loading) return props.fallback;
  const Composer: ComponentType<LazyProps<K>> = LAZY_COMPOSERS[kind];
  return <Composer {...props} cloudGenerationEnabled={settings.cloudGenerationEnabled} />;
}

/** Goes to the take that a composer has started, and takes its form and its preset along. */
export function useOpenAcceptedTake<K extends ComposedKind>(kind: K) {
  const navigate = useNavigate();
  return ({ project, variationId, draft, presetSession }: AcceptedGeneration<K>) => {
    draftsByTake.set(variationId, draft);
    return navigate(generatedAudioEditorPath(kind, project.id, variationId), {
      state: composerNavigationState(kind, project.id, draft, presetSession),
    });
  };
}

/** What each take was made from, by its id, since the page was loaded. */
export const draftsByTake = new Map<string | undefined, Draft<ComposedKind>>();

const LAZY_COMPOSERS: { [K in ComposedKind]: ComponentType<LazyProps<K>> } = {
  sample: lazyComponent(COMPOSER_LOADERS.sample, (m) => m.SampleComposer),
  "sound-fx": lazyComponent(COMPOSER_LOADERS["sound-fx"], (m) => m.SoundFxComposer),
  tone: lazyComponent(COMPOSER_LOADERS.tone, (m) => m.ToneComposer),
  song: lazyComponent(COMPOSER_LOADERS.song, (m) => m.PresentedSongComposer),
};
