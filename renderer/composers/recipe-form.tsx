import { type ReactNode, useMemo } from "react";
import { GENERATED_AUDIO_LABELS } from "../../shared/generated-audio";
import type { RowsProps } from "./composer-kind";
import { ComposerNotice } from "./composer-notices";
import type { PromptedKind } from "./drafts";
import { FieldContext, ModeRow, SelectRow } from "./fields/field-rows";
import { isModelListed } from "./model-offer";
import type { RecipeForm } from "./use-composer";

interface FormProps<K extends PromptedKind> {
  form: RecipeForm<K>;
}

/** The kind's own rows, or what to do while there is no model to show them for. */
export function ParametersForm<K extends PromptedKind>({ form }: FormProps<K>) {
  const { kind, variant, recipe, offer, dispatch } = form;
  const loading = form.models === "loading";
  const wide = variant !== "editor";
  const rows: RowsProps<K> = {
    recipe,
    modelId: (recipe.modelId ?? kind.modelIds[0]) as RowsProps<K>["modelId"],
    offer,
    wide,
    modelRow: <ModelRow form={form} />,
    change: (change) => dispatch({ type: "edit", change }),
  };
  return (
    <Fields form={form} loading={loading}>
      <div
        aria-busy={loading}
        {...(loading && { role: "status", "aria-label": kind.texts.loadingParameters })}
        className={wide ? "flex flex-col gap-2" : undefined}
      >
        {wide && <kind.LeadingRow {...rows} />}
        {recipe.modelId !== null || loading ? <kind.Rows {...rows} /> : <NoModel form={form} />}
      </div>
    </Fields>
  );
}

/** The rows that stand above the prompt in the editor. */
export function ModeAndModel<K extends PromptedKind>({ form }: FormProps<K>) {
  const { recipe, dispatch } = form;
  return (
    <>
      <Fields form={form} loading={false}>
        <ModeRow
          value={recipe.mode}
          onChange={(mode) => dispatch({ type: "edit", change: (old) => ({ ...old, mode }) })}
        />
      </Fields>
      <Fields form={form} loading={form.models === "loading"}>
        <ModelRow form={form} />
      </Fields>
    </>
  );
}

function Fields<K extends PromptedKind>({
  form: { kind, variant, busy },
  loading,
  children,
}: FormProps<K> & { loading: boolean; children: ReactNode }) {
  const context = useMemo(
    () => ({ projectKind: kind.projectKind, variant, disabled: busy, loading }),
    [kind, variant, busy, loading],
  );
  return <FieldContext value={context}>{children}</FieldContext>;
}

function ModelRow<K extends PromptedKind>({ form }: FormProps<K>) {
  const { kind, recipe, offer, dispatch } = form;
  const options = kind.modelIds
    .filter((id) => isModelListed(id, offer, recipe.modelId))
    .map((id) => {
      const { shortName } = kind.modelParameters(id);
      const disabled = !offer.modelIds.includes(id);
      return { id, label: disabled ? `${shortName} (Unavailable)` : shortName, disabled };
    });
  return (
    <SelectRow
      label="Model"
      value={options.find(({ id }) => id === recipe.modelId)?.id ?? null}
      options={options}
      whenEmpty={
        form.models === "failed"
          ? "Models unavailable"
          : `No ${GENERATED_AUDIO_LABELS[kind.projectKind]} models installed`
      }
      onChange={(modelId) => dispatch({ type: "model", modelId })}
    />
  );
}

function NoModel<K extends PromptedKind>({ form }: FormProps<K>) {
  const { texts } = form.kind;
  const inEditor = form.variant === "editor";
  const failed = form.models === "failed" && (!inEditor || texts.editorExplainsFailedLoad);
  return (
    <ComposerNotice tone="info" className={inEditor ? "my-1.5" : undefined}>
      {failed
        ? "Tolmira couldn't load your installed models."
        : texts.installModel(form.offer.cloudGenerationEnabled)}
    </ComposerNotice>
  );
}
