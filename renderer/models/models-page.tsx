/*
 * Presents the model catalog as a page with a refresh button, an environment summary, one section
 * per intent and the details dialog. A single hook owns the data and the selection, and its object
 * is handed down whole, so tiles and dialog act on the same state. Pressing a tile selects an id;
 * the dialog's model is looked up from that id on each render and therefore follows every reload.
 * Settings filter the models before they are grouped, counted or opened.
 */
import { RefreshCw } from "lucide-react";
import type { ReactNode } from "react";
import type { ModelCatalogResponse } from "../../shared/models";
import { useAppSettings } from "../page-kit/app-settings";
import { PageContent, PageScrollArea, SectionedPage } from "../page-kit/page-wrappers";
import { Badge } from "../ui/badge";
import { Button } from "../ui/button";
import { Notice } from "../ui/notice";
import { Spinner } from "../ui/spinner";
import { visibleModels } from "./catalog-entries";
import { EnvironmentStats } from "./local-environment";
import { ModelDetailsDialog } from "./model-details-dialog";
import { MODEL_INTENT_PRESENTATION } from "./model-looks";
import { ModelTile } from "./model-tile";
import { type ModelsCatalog, useModelsCatalog } from "./use-models-catalog";

/**
 * The id serves both the section and its entry in the section list, so the two must come from this
 * one constant.
 */
const ENVIRONMENT = { id: "local-environment", label: "Local environment" };

export function ModelsPage() {
  const catalog = useModelsCatalog();
  const { data, error, loading, refresh } = catalog;
  // Error, loading and data are tested one by one, not as alternatives. An error notice can
  // therefore stand above a catalog that is still shown.
  return (
    <PageScrollArea>
      <PageContent className="max-w-6xl gap-10 lg:px-10">
        <header className="flex items-start justify-between gap-6 pt-4">
          <div className="flex flex-col gap-1">
            <h1 className="page-title">Models</h1>
            <p className="text-pretty text-muted-foreground">
              Discover and install the local intelligence that powers Tolmira’s instruments,
              effects, and creative tools.
            </p>
          </div>
          <Button variant="outline" disabled={loading} onClick={refresh} className="mt-1">
            {loading ? <Spinner className="size-3.5" /> : <RefreshCw className="size-3.5" />}
            <span className="max-sm:sr-only">Refresh</span>
          </Button>
        </header>
        {error && <Notice className="-my-4">{error}</Notice>}
        {loading && (
          <p
            role="status"
            className="flex animate-late items-center justify-center gap-2 py-24 text-muted-foreground"
          >
            <Spinner />
            Loading model catalog…
          </p>
        )}
        {data && <Catalog data={data} catalog={catalog} />}
      </PageContent>
    </PageScrollArea>
  );
}

function Catalog({ data, catalog }: { data: ModelCatalogResponse; catalog: ModelsCatalog }) {
  // The count, the groups and the dialog all start from this filtered list, so a model hidden by
  // the settings can't stay open in the dialog.
  const shown = visibleModels(data.models, useAppSettings().settings);
  // Sections follow the order of `data.intents`, not that of the models. Empty groups are dropped
  // after the mapping, so their links disappear too. The intent "loops-and-sfx" gives the id
  // "models-loops-and-sfx".
  const groups = data.intents
    .map(({ id: intent, label }) => ({
      id: `models-${intent}`,
      label,
      description: MODEL_INTENT_PRESENTATION[intent].description,
      models: shown.filter((model) => model.intent === intent),
    }))
    .filter(({ models }) => models.length > 0);

  // The dialog is mounted once beside the sections, not once per tile. With no selection, or a
  // selected id that has left the list, it receives null and closes.
  return (
    <SectionedPage label="Models sections" sections={[ENVIRONMENT, ...groups]}>
      <Section
        id={ENVIRONMENT.id}
        eyebrow={ENVIRONMENT.label}
        title="Ready for local models"
        description="Hardware, storage, and access at a glance."
        count={<Badge className="h-6 px-2.5 text-xs">{shown.length} curated packages</Badge>}
      >
        <EnvironmentStats {...data} />
      </Section>
      {groups.map(({ id, label, description, models }) => (
        <Section
          key={id}
          id={id}
          title={label}
          description={description}
          count={`${models.length} ${models.length === 1 ? "model" : "models"}`}
        >
          <div className="grid @2xl:grid-cols-2 grid-cols-[minmax(0,1fr)] gap-3">
            {models.map((model) => (
              <ModelTile key={model.id} model={model} onOpen={() => catalog.openModel(model.id)} />
            ))}
          </div>
        </Section>
      ))}
      <ModelDetailsDialog
        model={shown.find(({ id }) => id === catalog.selectedId) ?? null}
        huggingFace={data.huggingFace}
        catalog={catalog}
      />
    </SectionedPage>
  );
}

interface SectionProps {
  /**
   * Must be unique on the page: it is the target of the section link, and the heading's id is
   * built from it.
   */
  id: string;
  eyebrow?: string;
  title: string;
  description: string;
  /**
   * A node rather than a string, because the environment passes a badge and the groups pass text
   * such as "1 model".
   */
  count: ReactNode;
  children: ReactNode;
}

function Section({ id, eyebrow, title, description, count, children }: SectionProps) {
  return (
    <section
      id={id}
      aria-labelledby={`${id}-heading`}
      tabIndex={-1}
      className="@container flex flex-col gap-4 outline-none"
    >
      <header className="flex items-end justify-between gap-4">
        <div>
          {eyebrow && <p className="eyebrow mt-1.5 mb-1 text-muted-foreground">{eyebrow}</p>}
          <h2 id={`${id}-heading`} className="section-title">
            {title}
          </h2>
          <p className="help-text">{description}</p>
        </div>
        <p className="help-text shrink-0 tabular-nums">{count}</p>
      </header>
      {children}
    </section>
  );
}
