/*
 * Lists the projects as checkable menu items and puts one item into them or takes it out. Two
 * wrappers, a submenu and a button with its own menu, show the same list. The list's hook loads
 * the memberships and sends each change to the host. After a confirmed change it corrects the
 * loaded list in place and tells the owner, so no second load is needed.
 */
import { ChevronDown, RefreshCw } from "lucide-react";
import { useCallback, useState } from "react";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { apiErrorMessage } from "../api/api-client";
import { getProjectMemberships, setProjectMembership } from "../api/projects-client";
import { useLoaded } from "../api/use-loaded";
import { PRODUCT_AREA_ICONS } from "../theme/area-icons";
import { Button } from "../ui/button";
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from "../ui/dropdown-menu";
import { Spinner } from "../ui/spinner";

/**
 * Kind and id together name the item whose memberships are shown. The `projectId` in the callback
 * is the project that it was added to or removed from.
 */
interface Member {
  projectKind: GeneratedAudioProjectKind;
  /** The item's id. */
  generatedProjectId: string;
  /** Called for each change that the host confirms, even if the menu has closed by then. */
  onMembershipChange?(projectId: string, assigned: boolean): void;
}

/** "Add to project", for the menu of a card. */
export function ProjectMembershipSubmenu(member: Member) {
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>
        <PRODUCT_AREA_ICONS.projects />
        Add to project
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent className="w-56">
        <ProjectMembershipItems {...member} />
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  );
}

/** The same list behind a button of its own. */
export function ProjectMembershipMenu({ label, ...member }: Member & { label: string }) {
  // The button shows icons alone, so `label` is its accessible name. The rest of the props go to
  // the list untouched.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="outline" size="icon-sm" aria-label={label} className="w-auto gap-1 px-2">
          <PRODUCT_AREA_ICONS.projects />
          <ChevronDown className="size-3 text-muted-foreground" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent className="w-56">
        <ProjectMembershipItems {...member} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** Exists only while its menu is open, so every opening loads afresh and a closed one asks nothing. */
function ProjectMembershipItems(member: Member) {
  const { state, reload, changing, changeError, toggle } = useProjectMemberships(member);

  // The three early returns leave a loaded list with at least one project for the code below.
  // Loading and empty use disabled items, as there is nothing to select.
  if (state.status === "loading") {
    return (
      <DropdownMenuItem disabled>
        <Spinner />
        Loading Projects…
      </DropdownMenuItem>
    );
  }
  // Retry keeps the menu open: closing it would unmount this list, and the user wouldn't see how
  // the new attempt ends.
  if (state.status === "failed") {
    return (
      <>
        <Problem>{apiErrorMessage(state.failure) ?? "Couldn’t load Projects."}</Problem>
        <DropdownMenuItem onSelect={keepingOpen(reload)}>
          <RefreshCw />
          Retry
        </DropdownMenuItem>
      </>
    );
  }
  if (state.value.length === 0)
    return <DropdownMenuItem disabled>No projects yet</DropdownMenuItem>;
  // A check mark shows what the host has confirmed, not what was just clicked, so it doesn't have
  // to jump back after a failure. `aria-disabled` only announces that a change is running;
  // `toggle` is what ignores the click.
  return (
    <>
      {changeError && <Problem>{changeError}</Problem>}
      {state.value.map(({ id, name, assigned }) => (
        <DropdownMenuCheckboxItem
          key={id}
          checked={assigned}
          // Not `disabled`: the arrow keys would have nowhere to go while a change runs.
          aria-disabled={changing}
          title={name}
          onSelect={keepingOpen(() => toggle(id, !assigned))}
        >
          <span className="truncate">{name}</span>
        </DropdownMenuCheckboxItem>
      ))}
    </>
  );
}

function useProjectMemberships({ projectKind, generatedProjectId, onMembershipChange }: Member) {
  // The loader changes only with the item's kind or id, so a render for another reason doesn't
  // hand `useLoaded` a new one.
  const { state, reload, update } = useLoaded(
    useCallback(
      async () => (await getProjectMemberships(projectKind, generatedProjectId)).projects,
      [projectKind, generatedProjectId],
    ),
  );
  const [changing, setChanging] = useState(false);
  const [changeError, setChangeError] = useState<string | null>(null);

  // `assigned` is the state to reach, not the present one: selecting an unchecked project "a"
  // calls `toggle("a", true)`.
  async function toggle(projectId: string, assigned: boolean) {
    // One change at a time for the whole list, not for each project. A click in the meantime is
    // dropped, not queued.
    if (changing) return;
    setChanging(true);
    // The message of an earlier failure goes away as soon as a new change starts.
    setChangeError(null);
    try {
      // Comes before the update and the callback, so a rejected request leaves both the list and
      // the owner as they were.
      await setProjectMembership(projectId, projectKind, generatedProjectId, assigned);
      // Copies only the entry that changed, and keeps the order and the other projects.
      update((list) => list.map((one) => (one.id === projectId ? { ...one, assigned } : one)));
      onMembershipChange?.(projectId, assigned);
    } catch (error) {
      setChangeError(apiErrorMessage(error) ?? "Couldn’t update Project membership.");
    } finally {
      // Runs after a failure too; otherwise the list would ignore every later click until the menu
      // was opened again.
      setChanging(false);
    }
  }

  return { state, reload, changing, changeError, toggle };
}

/**
 * The alert role has the message read out when it appears, although the focus stays on a menu
 * item.
 */
function Problem({ children }: { children: string }) {
  return (
    <p role="alert" className="px-2 py-1.5 text-destructive text-xs">
      {children}
    </p>
  );
}

/**
 * A menu closes on select unless the event's default is prevented while it is being handled, so
 * that comes before the action. The action's result isn't awaited.
 */
function keepingOpen(action: () => unknown) {
  return (event: Event) => {
    event.preventDefault();
    action();
  };
}
