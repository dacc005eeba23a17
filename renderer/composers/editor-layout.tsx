import { Sparkles } from "lucide-react";
import { useMemo } from "react";
import { KIND_THEME_AREA_CLASSES, OWNER_ACTION_CLASSES } from "../theme/area-classes";
import { cn } from "../ui/class-names";
import { GenerationWarnings, ModelsFailureNotice, StatusLine } from "./composer-notices";
import type { ComposedKind } from "./drafts";
import { ComposerFieldLabel } from "./fields/field-label";
import { COMPOSER_CONTROL_CLASSES, COMPOSER_FIELD_ROW_CLASSES } from "./fields/field-looks";
import { GenerateButton, generateLabel } from "./generate-button";
import { PresetPicker } from "./presets/preset-picker";
import { ModeAndModel, ParametersForm } from "./recipe-form";
import type { Composer, ComposerProps } from "./use-composer";

/** One narrow column: every field in a list that scrolls under the pinned Generate button. */
export function EditorLayout<K extends ComposedKind>({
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
    <div
      className={cn(
        "@container isolate flex min-h-0 w-full flex-1 flex-col",
        KIND_THEME_AREA_CLASSES[projectKind],
      )}
    >
      {/* The rows take their width from the column, so a scroll bar moves none of them. */}
      <div className="grid min-h-0 flex-1 scroll-pt-4 scroll-pb-28 auto-rows-max grid-cols-[calc(100cqw-2rem)] overflow-y-auto overflow-x-hidden pt-2.5 pb-24 pl-4 [&::-webkit-scrollbar-track]:mt-3 [&::-webkit-scrollbar-track]:mb-24">
        {picker}
        <hr className="-mx-4 my-2.5" />
        {modeAndModel}
        <ModelsFailureNotice form={form} className="my-1.5" />
        <div className={COMPOSER_FIELD_ROW_CLASSES.editor}>
          <label htmlFor={`${projectKind}-prompt`}>
            <ComposerFieldLabel label="Prompt" projectKind={projectKind} />
          </label>
          <textarea
            id={`${projectKind}-prompt`}
            ref={promptRef}
            rows={3}
            placeholder="Prompt"
            value={prompt}
            disabled={busy}
            onChange={({ target }) => onPromptChange(target.value)}
            className={PROMPT_CLASSES}
          />
        </div>
        {parameters}
      </div>

      {/* It lies over the room that the list keeps free, and takes more when it has more to say. */}
      <div
        data-slot="composer-actions"
        className="pointer-events-none relative z-10 -mt-24 flex min-h-24 flex-col justify-end bg-[linear-gradient(transparent,var(--background)_1.5rem)] p-4 pt-6"
      >
        <div className="pointer-events-auto">
          <div className="not-empty:mb-2 flex flex-col gap-2">
            <GenerationWarnings composer={composer} />
          </div>
          <GenerateButton composer={composer} className={OWNER_ACTION_CLASSES}>
            {!busy && <Sparkles />}
            {generateLabel(busy, projectId, kind.texts.generate)}
          </GenerateButton>
          <StatusLine message={composer.statusMessage} />
        </div>
      </div>
    </div>
  );
}

const PROMPT_CLASSES = cn(
  COMPOSER_CONTROL_CLASSES.editor,
  "field-sizing-content h-auto max-h-56 min-h-19 resize-none py-[7px] font-normal",
);
