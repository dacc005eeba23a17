import { useMemo } from "react";
import { GenerationWarnings, ModelsFailureNotice } from "./composer-notices";
import type { PromptedKind } from "./drafts";
import { EditorColumn, PromptRow } from "./editor-column";
import { generateLabel } from "./generate-button";
import { PresetPicker } from "./presets/preset-picker";
import { ModeAndModel, ParametersForm } from "./recipe-form";
import type { Composer, ComposerProps } from "./use-composer";

export function EditorLayout<K extends PromptedKind>({
  composer,
  projectId,
  prompt,
  promptRef,
  onPromptChange,
}: ComposerProps<K> & { composer: Composer<K> }) {
  const { form, presets } = composer;
  const { kind, busy } = form;
  const { projectKind } = kind;
  const canSave = composer.draft !== null;

  // The same elements as before are not drawn again, so a keystroke in the prompt costs only itself.
  const picker = useMemo(
    () => <PresetPicker presets={presets} disabled={busy} canSave={canSave} />,
    [presets, busy, canSave],
  );
  const modeAndModel = useMemo(() => <ModeAndModel form={form} />, [form]);
  const parameters = useMemo(() => <ParametersForm form={form} />, [form]);

  return (
    <EditorColumn
      projectKind={projectKind}
      picker={picker}
      warnings={<GenerationWarnings composer={composer} />}
      action={{ ...composer, busy, label: generateLabel(busy, projectId, kind.texts.generate) }}
    >
      {modeAndModel}
      <ModelsFailureNotice form={form} className="my-1.5" />
      <PromptRow
        projectKind={projectKind}
        label="Prompt"
        ref={promptRef}
        value={prompt}
        disabled={busy}
        onChange={onPromptChange}
      />
      {parameters}
    </EditorColumn>
  );
}
