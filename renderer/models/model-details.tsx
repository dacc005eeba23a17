/*
 * Lays out the body of the model dialog: warnings that call for action, then key facts, then
 * lists, licence and storage, with compatibility notes last. Everything is derived from the model
 * and the gate passed in, and nothing is stored or fetched. Small helpers give the titled
 * sections, warning notices and marked lists one look. Optional parts drop out when their data
 * doesn't apply.
 */
import { Check, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import type { ModelView } from "../../shared/models";
import { OutsideLinkButton } from "../settings/cards/outside-links";
import { Notice } from "../ui/notice";
import { OutsideLink } from "../ui/outside-link";
import {
  type gateOf,
  needsReinstall,
  packageSizeLabel,
  REINSTALL_REQUIRED_LABEL,
} from "./catalog-entries";

/** All that the catalogue says about one model. */
export function ModelDetails({
  model,
  gate,
}: {
  model: ModelView;
  /**
   * Only "token" is handled here, because the dialog's footer explains "terms". `gateOf` is
   * imported as a type, purely to borrow its return type, so the value must be computed by the
   * caller.
   */
  gate: ReturnType<typeof gateOf>;
}) {
  // `compatibility.reasons` is listed only when `compatible` is false. The hardware reason has a
  // separate condition, so both can appear for one model.
  const { compatibility, hardwareRecommendation } = model;
  // The keys are the visible terms as well as the React keys. Object entries keep insertion order
  // for names like these, so reordering the lines reorders the tiles.
  const facts = {
    "Package size": packageSizeLabel(model),
    "Est. memory": `~${model.estimatedMemoryGb} GB`,
    Output: model.outputFormat,
    Parameters: model.parametersLabel,
  };
  // The reinstall notice and the token notice are tested separately and can stand together.
  // `staleReason` replaces the general sentence when there is one; null or undefined falls back to
  // it.
  return (
    <>
      {needsReinstall(model) && (
        <TitledNotice title={REINSTALL_REQUIRED_LABEL}>
          <p>
            {model.staleReason ??
              "This installed copy does not match the current verified model package."}
          </p>
          <p>
            Reinstall uses the normal verified download flow without deleting the existing model
            files first.
          </p>
        </TitledNotice>
      )}
      {gate === "token" && (
        <TitledNotice title="Hugging Face access required">
          <p>
            Save your token under Settings &gt; API Keys, then accept access on the model card page.
          </p>
          <OutsideLink href={model.modelCardUrl}>Open gated model page</OutsideLink>
        </TitledNotice>
      )}
      <dl className="grid grid-cols-2 gap-2 sm:grid-cols-4">
        {Object.entries(facts).map(([term, value]) => (
          <div key={term} className="rounded-card bg-wash px-3.5 py-3">
            <dt className="text-muted-foreground text-xs">{term}</dt>
            <dd className="mt-0.5 font-semibold tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      {hardwareRecommendation && (
        <Section title="Hardware fit">{hardwareRecommendation.reason}</Section>
      )}
      <div className="grid gap-x-8 gap-y-5 sm:grid-cols-2">
        <Section title="Capabilities">
          <MarkedList items={model.capabilities} mark={<Check className="text-success" />} />
        </Section>
        <Section title="Limitations">
          <MarkedList items={model.limitations} mark={<TriangleAlert className="text-warning" />} />
        </Section>
        <Section title="Package contents">
          <MarkedList items={model.packageContents} />
        </Section>
        <Section title="License & terms">
          <p>
            <OutsideLink href={model.licenseUrl}>{model.licenseName}</OutsideLink>
          </p>
          {model.gated && (
            <p className="help-text">
              Gated on Hugging Face. Accept the model terms in your browser, then store a
              fine-grained read token in Tolmira.
            </p>
          )}
          <p className="mt-1 flex gap-2">
            <OutsideLinkButton href={model.modelCardUrl}>Model card</OutsideLinkButton>
            <OutsideLinkButton href={model.sourceUrl}>Source</OutsideLinkButton>
          </p>
        </Section>
      </div>
      <Section title="Storage">
        <p>
          Installs to{" "}
          <code className="wrap-anywhere rounded-sm bg-wash px-1.5 py-0.5 text-xs">
            {model.storagePath}
          </code>
        </p>
      </Section>
      {!compatibility.compatible && (
        <TitledNotice title="Compatibility notes">
          <MarkedList items={compatibility.reasons} />
        </TitledNotice>
      )}
    </>
  );
}

/**
 * `min-w-0` lets a section shrink below the width of its content inside the grid, so a long word
 * can't widen its column.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex min-w-0 flex-col gap-2 text-[0.8125rem]/5">
      <h3 className="eyebrow text-muted-foreground">{title}</h3>
      {children}
    </section>
  );
}

/**
 * The title is a paragraph rather than a heading, so these notices don't enter the heading outline
 * that `Section` builds.
 */
function TitledNotice({ title, children }: { title: string; children: ReactNode }) {
  return (
    <Notice tone="warning">
      <p className="font-semibold">{title}</p>
      {children}
    </Notice>
  );
}

/**
 * Each string is also its key, so a list must not repeat an item. An empty list gives an empty
 * `ul`, and the section's heading stays.
 */
function MarkedList({ items, mark = "• " }: { items: readonly string[]; mark?: ReactNode }) {
  // The mark is hidden from screen readers, which would otherwise read a bullet before every item.
  // The `*:` classes size child elements only: they fit an icon to the text and leave the default
  // bullet, a bare string, alone.
  return (
    <ul className="flex flex-col gap-1.5">
      {items.map((item) => (
        <li key={item} className="flex gap-2">
          <span aria-hidden className="shrink-0 text-muted-foreground *:mt-0.75 *:size-3.5">
            {mark}
          </span>
          {item}
        </li>
      ))}
    </ul>
  );
}
