import { Ellipsis, Trash2 } from "lucide-react";
import { useRef, useState } from "react";
import { Link, useNavigate } from "react-router";
import type { TolmiraProject } from "../../../shared/projects";
import { errorText } from "../../api/api-client";
import {
  createProjectRequest,
  listProjectsRequest,
  placeProjectFirst,
} from "../../api/projects-client";
import { useLoaded } from "../../api/use-loaded";
import { ListSection } from "../../library/library-parts";
import { notify } from "../../page-kit/notify";
import { PRODUCT_AREA_ICONS, ProductAreaGradientIcon } from "../../theme/area-icons";
import { Button } from "../../ui/button";
import { CollectionHeader } from "../../ui/collection-header";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from "../../ui/dropdown-menu";
import { IconTile } from "../../ui/icon-tile";
import { counted } from "../counted";
import { DeleteProjectDialog } from "./delete-project-dialog";
import { ProjectCover } from "./project-cover";
import { ProjectDialog, type ProjectDraft } from "./project-dialog";
import { DashedBox, LoadFailure, Loading, ProjectsFrame } from "./project-page-parts";

const loadProjects = async () => (await listProjectsRequest()).projects;
const projectPath = ({ id }: TolmiraProject) => `/projects/${encodeURIComponent(id)}`;

export function ProjectsPage() {
  const { state, reload, update } = useLoaded(loadProjects);
  const [createOpen, setCreateOpen] = useState(false);
  const [pendingDelete, setPendingDelete] = useState<TolmiraProject | null>(null);
  const heading = useRef<HTMLHeadingElement>(null);
  const navigate = useNavigate();
  const projects = state.status === "ready" ? state.value : [];

  async function create({ name, description, cover }: ProjectDraft) {
    const { project, coverGeneration } = await createProjectRequest({
      name,
      ...(description !== "" && { description }),
      ...(cover.kind === "chosen" && { imageSelectionToken: cover.selectionToken }),
      ...(cover.kind === "generated" && { generateCoverWithStability: true }),
    });
    update((listed) => placeProjectFirst(listed, project));
    if (coverGeneration?.status === "failed") notify.warning(coverGeneration.message);
    // A cover takes a while, and the application menu may have led elsewhere meanwhile.
    if (heading.current) void navigate(projectPath(project));
  }

  return (
    <ProjectsFrame>
      <CollectionHeader
        area="projects"
        icon={PRODUCT_AREA_ICONS.projects}
        label="Projects"
        title="Bring the pieces together."
        description="Organize Songs, Samples, Sound FX, and Tones into creative workspaces."
        actionLabel="Create project"
        onCreate={() => setCreateOpen(true)}
      >
        <div className="absolute inset-0 hidden bg-linear-to-r from-[28rem] from-orange-700/80 via-[36rem] via-orange-700/70 to-orange-700/0 in-data-[app-theme=tolmira]:block" />
      </CollectionHeader>

      <ListSection
        heading="Your Projects"
        headingRef={heading}
        tools={
          state.status !== "loading" && (
            <p className="help-text tabular-nums">{counted(projects.length, "project")}</p>
          )
        }
      >
        {state.status === "loading" && <Loading>Loading Projects…</Loading>}
        {state.status === "failed" && (
          <LoadFailure
            message={errorText(state.failure, "Couldn’t load Projects.")}
            onRetry={reload}
          />
        )}
        {state.status === "ready" && projects.length === 0 && <NoProjects />}
        {projects.length > 0 && (
          <ul className="grid grid-cols-1 gap-4 sm:grid-cols-2 md:grid-cols-3 xl:grid-cols-4">
            {projects.map((project) => (
              <ProjectCard key={project.id} project={project} onDelete={setPendingDelete} />
            ))}
          </ul>
        )}
      </ListSection>

      <ProjectDialog open={createOpen} onSubmit={create} onClose={() => setCreateOpen(false)} />
      <DeleteProjectDialog
        project={pendingDelete}
        onDeleted={(gone) => update((listed) => listed.filter(({ id }) => id !== gone.id))}
        onClose={() => setPendingDelete(null)}
      />
    </ProjectsFrame>
  );
}

function ProjectCard({
  project,
  onDelete,
}: {
  project: TolmiraProject;
  onDelete(project: TolmiraProject): void;
}) {
  const { name } = project;
  return (
    <li className="group surface flex flex-col p-1.5 transition-[border-color,box-shadow] duration-200 hover:border-foreground/25 hover:shadow-floating">
      <Link
        to={projectPath(project)}
        aria-label={`Open ${name}`}
        className="overflow-hidden rounded-[max(0px,var(--stat-card-radius)-0.375rem)]"
      >
        <ProjectCover
          project={project}
          className="aspect-[1.65] transition-transform duration-500 ease-out group-hover:scale-104"
        />
      </Link>
      <div className="flex items-center gap-2 pt-2.5 pr-1 pb-1 pl-2.5">
        <h3 title={name} className="mr-auto flex min-w-0 font-semibold tracking-[-0.005em]">
          {/* The cover is the keyboard's way to the same page. */}
          <Link to={projectPath(project)} tabIndex={-1} className="truncate">
            {name}
          </Link>
        </h3>
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <Button
              variant="ghost"
              size="icon-sm"
              aria-label={`Open options for ${name}`}
              className="text-muted-foreground hover:text-foreground"
            >
              <Ellipsis />
            </Button>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end" className="w-44">
            <DropdownMenuItem variant="destructive" onSelect={() => onDelete(project)}>
              <Trash2 />
              Delete Project
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      </div>
    </li>
  );
}

function NoProjects() {
  return (
    <DashedBox>
      <IconTile className="size-11 rounded-pill">
        <ProductAreaGradientIcon area="projects" />
      </IconTile>
      <div>
        <p className="font-semibold text-base">No Projects yet</p>
        <p className="help-text mt-1">Create one to start organizing your audio.</p>
      </div>
    </DashedBox>
  );
}
