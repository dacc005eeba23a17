// What inputs, text areas and select triggers have in common.

export const FIELD_CLASSES =
  "rounded-lg border transition-colors placeholder:text-muted-foreground focus-visible:outline-offset-0 disabled:opacity-50 aria-invalid:border-destructive aria-invalid:ring-3 aria-invalid:ring-destructive/20 [--editor-field-background:var(--select-editor-background)] [--editor-field-border:var(--select-editor-border)] [--editor-field-focus-border:var(--select-editor-focus-border)] [--editor-field-focus:var(--select-editor-focus)] [--editor-field-hover:var(--select-editor-hover)]";

export const TEXT_FIELD_CLASSES =
  "w-full min-w-0 border-(color:--field-border) bg-(color:--field-background-mode) px-2.5 text-sm focus-visible:border-(color:--field-focus-border) focus-visible:ring-4 focus-visible:ring-ring/20 disabled:pointer-events-none disabled:bg-(color:--field-disabled-background-mode)";
