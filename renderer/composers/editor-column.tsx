import { Sparkles } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { KIND_THEME_AREA_CLASSES, OWNER_ACTION_CLASSES } from "../theme/area-classes";
import { cn } from "../ui/class-names";
import { StatusLine } from "./composer-notices";
import type { ComposedKind } from "./drafts";
import { ComposerFieldLabel } from "./fields/field-label";
import { COMPOSER_CONTROL_CLASSES, COMPOSER_FIELD_ROW_CLASSES } from "./fields/field-looks";
import { type GenerateAction, GenerateButton } from "./generate-button";

interface EditorColumnProps {
  projectKind: ComposedKind;
  picker: ReactNode;
  children: ReactNode;
  /** Above the button. */
  warnings: ReactNode;
  action: GenerateAction;
  /** Below the status line. */
  remedy?: ReactNode;
}

/** One narrow column: every field in a list that scrolls under the pinned Generate button. */
export function EditorColumn({
  projectKind,
  picker,
  children,
  warnings,
  action,
  remedy,
}: EditorColumnProps) {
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
        {children}
      </div>

      {/* It lies over the room that the list keeps free, and takes more when it has more to say. */}
      <div
        data-slot="composer-actions"
        className="pointer-events-none relative z-10 -mt-24 flex min-h-24 flex-col justify-end bg-[linear-gradient(transparent,var(--background)_1.5rem)] p-4 pt-6"
      >
        <div className="pointer-events-auto">
          <div className="not-empty:mb-2 flex flex-col gap-2">{warnings}</div>
          <GenerateButton action={action} className={OWNER_ACTION_CLASSES}>
            {!action.busy && <Sparkles />}
            {action.label}
          </GenerateButton>
          <StatusLine message={action.statusMessage} />
          {remedy}
        </div>
      </div>
    </div>
  );
}

interface PromptRowProps extends Omit<ComponentProps<"textarea">, "onChange"> {
  projectKind: ComposedKind;
  label: "Prompt" | "Direction";
  onChange(text: string): void;
}

export function PromptRow({ projectKind, label, onChange, ...field }: PromptRowProps) {
  return (
    <div className={COMPOSER_FIELD_ROW_CLASSES.editor}>
      <label htmlFor={`${projectKind}-prompt`}>
        <ComposerFieldLabel label={label} projectKind={projectKind} />
      </label>
      <textarea
        id={`${projectKind}-prompt`}
        rows={3}
        placeholder={label}
        onChange={({ target }) => onChange(target.value)}
        className={PROMPT_CLASSES}
        {...field}
      />
    </div>
  );
}

const PROMPT_CLASSES = cn(
  COMPOSER_CONTROL_CLASSES.editor,
  "field-sizing-content h-auto max-h-56 min-h-19 resize-none py-[7px] font-normal",
);
