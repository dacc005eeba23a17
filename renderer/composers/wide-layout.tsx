import { useMemo } from "react";
import { GenerationWarnings, ModelsFailureNotice } from "./composer-notices";
import type { PromptedKind } from "./drafts";
import { generateLabel } from "./generate-button";
import { composerHandoffState } from "./navigation-state";
import { ParametersForm } from "./recipe-form";
import type { Composer, ComposerProps } from "./use-composer";
import { WideFrame } from "./wide-frame";

type LayoutProps<K extends PromptedKind> = ComposerProps<K> & { composer: Composer<K> };

export function WideLayout<K extends PromptedKind>(props: LayoutProps<K>) {
  const { composer, projectId, prompt, footer } = props;
  const { form } = composer;
  const { kind, recipe, busy } = form;
  const { projectKind, texts } = kind;
  const isNewItem = projectId === undefined;
  // The same element as before is not drawn again, so typing leaves the rows alone.
  const parameters = useMemo(() => <ParametersForm form={form} />, [form]);
  return (
    <WideFrame
      projectKind={projectKind}
      hero={form.variant === "hero"}
      heading={props.heading}
      title={isNewItem ? texts.title(recipe) : "Create another variation"}
      prompt={{
        ref: props.promptRef,
        label: texts.promptLabel,
        placeholder: isNewItem ? texts.promptPlaceholder(recipe) : texts.variationPlaceholder,
        value: prompt,
        onChange: props.onPromptChange,
      }}
      ideas={kind.ideas(recipe)}
      onIdea={composer.applyIdea}
      badge={badgeOf(composer)}
      modelId={composer.hasModel ? recipe.modelId : null}
      action={{ ...composer, busy, label: generateLabel(busy, projectId, "Generate") }}
      footer={
        typeof footer === "function"
          ? footer(composerHandoffState(projectKind, prompt, composer.draft))
          : footer
      }
    >
      {parameters}
      <ModelsFailureNotice form={form} />
      <GenerationWarnings composer={composer} />
    </WideFrame>
  );
}

function badgeOf<K extends PromptedKind>({ form, generating, hasModel }: Composer<K>) {
  if (generating) return "Accepting";
  if (form.busy) return "Generating";
  if (form.models === "loading") return "Loading";
  const { badges } = form.kind.texts;
  if (hasModel || !badges) return "Ready";
  return form.models === "failed" ? badges.failed : badges.withoutModel;
}
