import type { ComposerKind } from "./composer-kind";
import type { PromptedKind } from "./drafts";
import { EditorLayout } from "./editor-layout";
import { type ComposerProps, useComposer } from "./use-composer";
import { WideLayout } from "./wide-layout";

/** The form in which a sound of this kind is described, and its generation started. */
export function createComposer<K extends PromptedKind>(kind: ComposerKind<K>) {
  return function Composer(props: ComposerProps<K>) {
    const composer = useComposer(kind, props);
    const Layout = props.presentation === "editor" ? EditorLayout : WideLayout;
    return <Layout {...props} composer={composer} />;
  };
}
