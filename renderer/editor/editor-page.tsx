import { CircleAlert, RotateCw, SearchX } from "lucide-react";
import { useEffect, useMemo, useState } from "react";
import { Link, useLocation, useNavigate, useParams, useSearchParams } from "react-router";
import { generatedAudioEditorPath, getGeneratedAudioOwner } from "../api/generated-audio-owner";
import { generatedAudioProjectApi } from "../api/project-api";
import type { ProjectView, VariationView } from "../api/project-views";
import type { ComposedKind } from "../composers/drafts";
import { LazyComposer, useOpenAcceptedTake } from "../composers/lazy-composer";
import {
  composerDraftFromNavigationState,
  presetSessionFromNavigationState,
} from "../composers/navigation-state";
import { useDiskSpace } from "../page-kit/disk-space";
import { BYPASS_PRESET_GUARD_STATE } from "../page-kit/leave-guard";
import { PlainView } from "../page-kit/plain-views";
import { Button } from "../ui/button";
import { Notice } from "../ui/notice";
import { Spinner } from "../ui/spinner";
import { BackToLibrary } from "./back-to-library";
import { EditorFrame } from "./editor-frame";
import { selectedVariationOf } from "./editor-view";
import { projectHasActiveWork } from "./project-loader";
import { ProjectTitle } from "./project-title";
import { useGeneratedAudioProject } from "./use-generated-audio-project";
import { useProjectMutation } from "./use-project-mutation";
import { GeneratedAudioVariationList, type VariationActions } from "./variation-list";

/** One item with all its takes, beside the composer that adds another. */
export function GeneratedAudioEditorPage({ projectKind }: { projectKind: ComposedKind }) {
  const projectId = useParams()[getGeneratedAudioOwner(projectKind).projectIdParameter] ?? "";
  // Nothing of one item's page, not even a late answer, reaches that of the next.
  return <ItemPage key={`${projectKind}/${projectId}`} kind={projectKind} projectId={projectId} />;
}

type Loader = ReturnType<typeof useGeneratedAudioProject<ComposedKind>>;

function ItemPage({ kind, projectId }: { kind: ComposedKind; projectId: string }) {
  const loader = useGeneratedAudioProject(projectId, kind);
  const { label, noun, plural, libraryPath } = getGeneratedAudioOwner(kind);
  if (loader.project) return <Editor project={loader.project} loader={loader} />;

  if (loader.loading) {
    return (
      <p
        role="status"
        className="m-auto flex animate-late items-center gap-2 text-muted-foreground"
      >
        <Spinner />
        Loading {noun}…
      </p>
    );
  }
  if (loader.error) {
    return (
      <div role="alert" className="flex flex-1">
        <PlainView icon={CircleAlert} title={loader.error}>
          <RetryLoad loader={loader} />
        </PlainView>
      </div>
    );
  }
  return (
    <PlainView icon={SearchX} title={`${label} not found`}>
      <Button asChild>
        <Link to={libraryPath}>Back to {plural}</Link>
      </Button>
    </PlainView>
  );
}

interface EditorProps {
  project: ProjectView<ComposedKind>;
  loader: Loader;
}

function Editor({ project, loader }: EditorProps) {
  const { id: projectId, projectKind: kind } = project;
  const navigate = useNavigate();
  const selected = useSelectedVariation(project);
  const { ensureDiskSpaceForGeneration } = useDiskSpace();
  const api = useMemo(() => generatedAudioProjectApi(kind), [kind]);
  const { mutationBusy, actionError, runProjectMutation } = useProjectMutation(
    getGeneratedAudioOwner(kind).noun,
    loader.refreshFresh,
  );

  const actions = useMemo<VariationActions>(
    () => ({
      select: (id) => navigate(generatedAudioEditorPath(kind, projectId, id)),
      stop: (id) => runProjectMutation(() => api.cancelVariation(projectId, id)),
      retry: (id) =>
        runProjectMutation(async () => {
          if (await ensureDiskSpaceForGeneration()) await api.retryVariation(projectId, id);
        }),
    }),
    [kind, projectId, api, navigate, runProjectMutation, ensureDiskSpaceForGeneration],
  );

  const rename = (title: string) =>
    runProjectMutation(() => api.renameProject(projectId, title).then(loader.acceptProject), {
      refresh: false,
    });

  return (
    <EditorFrame
      kind={kind}
      busy={loader.busy || mutationBusy}
      header={
        <>
          <BackToLibrary kind={kind} />
          <ProjectTitle project={project} busy={mutationBusy} onRename={rename} />
        </>
      }
      asideLabel="Generate a variation"
      aside={<VariationComposer project={project} loader={loader} selected={selected} />}
    >
      {loader.error && <Notice action={<RetryLoad loader={loader} />}>{loader.error}</Notice>}
      <GeneratedAudioVariationList
        project={project}
        selectedVariationId={selected?.id}
        disabled={mutationBusy}
        actions={actions}
      />
      {actionError && (
        <div className="sticky bottom-0 bg-background">
          <Notice>{actionError}</Notice>
        </div>
      )}
    </EditorFrame>
  );
}

/** The address names the selected take. One that names none, or one that is gone, is corrected. */
function useSelectedVariation(project: ProjectView<ComposedKind>) {
  const navigate = useNavigate();
  const wantedId = useSearchParams()[0].get("variation");
  const selected = selectedVariationOf<VariationView<ComposedKind>>(project, wantedId);
  const correctedPath =
    selected && selected.id !== wantedId
      ? generatedAudioEditorPath(project.projectKind, project.id, selected.id)
      : null;
  useEffect(() => {
    if (!correctedPath) return;
    void navigate(correctedPath, { replace: true, state: BYPASS_PRESET_GUARD_STATE });
  }, [correctedPath, navigate]);
  return selected;
}

/** The prompt lives here, so that typing never draws the takes. */
function VariationComposer({
  project,
  loader,
  selected,
}: EditorProps & { selected: VariationView<ComposedKind> | undefined }) {
  const { id: projectId, projectKind: kind } = project;
  const { state } = useLocation();
  const draft = composerDraftFromNavigationState(state, kind, projectId);
  const [prompt, setPrompt] = useState(draft?.prompt ?? "");
  const openTake = useOpenAcceptedTake(kind);
  return (
    <LazyComposer
      kind={kind}
      presentation="editor"
      projectId={projectId}
      prompt={prompt}
      onPromptChange={setPrompt}
      initialDraft={draft}
      initialPresetSession={presetSessionFromNavigationState(state, kind)}
      resolvedVariation={selected}
      generationActive={projectHasActiveWork(project)}
      onAccepted={async (accepted) => {
        loader.acceptProject(accepted.project);
        await openTake(accepted);
        await loader.refreshFresh();
      }}
    />
  );
}

function RetryLoad({ loader }: { loader: Loader }) {
  return (
    <Button variant="outline" busy={loader.busy} onClick={loader.refresh}>
      {!loader.busy && <RotateCw className="size-3.5" />}
      Retry
    </Button>
  );
}
