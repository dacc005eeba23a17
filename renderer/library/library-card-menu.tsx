/*
 * Draws the options menu of a library card, from the editor link to deletion. Copying a prompt
 * calls the list's handler at once, while reusing a prompt and deleting wait until the menu has
 * closed. For those two, selecting the entry stores the handler in a ref and the menu's closing
 * runs it. The export props pass through untouched to the export entries.
 */
import { Copy, Ellipsis, Pencil, Repeat2, Trash2 } from "lucide-react";
import { useRef } from "react";
import { Link } from "react-router";
import { getGeneratedAudioOwner } from "../api/generated-audio-owner";
import { ProjectMembershipSubmenu } from "../page-kit/project-membership";
import { Button } from "../ui/button";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "../ui/dropdown-menu";
import { type LibraryCardExportActions, LibraryCardExportItems } from "./library-card-exports";
import type { LibraryCardItem } from "./library-card-items";

/** The menu offers only what its list can do. */
export interface LibraryCardActions extends LibraryCardExportActions {
  /**
   * Disables the delete entry and changes its label to "Deleting…".
   */
  deleting?: boolean;
  /**
   * Leaving out this or onReusePrompt removes its entry, and a kind without prompt actions shows
   * neither.
   */
  onCopyPrompt?(item: LibraryCardItem): void;
  onReusePrompt?(item: LibraryCardItem): void;
  onDelete?(item: LibraryCardItem): void;
  /**
   * The menu puts the item in front of the two values that the membership submenu reports.
   */
  onMembershipChange?(item: LibraryCardItem, projectId: string, assigned: boolean): void;
}

export function LibraryCardMenu({
  item,
  editorPath,
  deleting,
  onCopyPrompt,
  onReusePrompt,
  onDelete,
  onMembershipChange,
  ...exports
}: LibraryCardActions & { item: LibraryCardItem; editorPath: string }) {
  const { noun, hasPromptActions } = getGeneratedAudioOwner(item.projectKind);
  const trigger = useRef<HTMLButtonElement>(null);
  // A ref, since storing the handler needs no new render and runChosen must find the latest value
  // when the menu closes. onReusePrompt has the same shape as onDelete, so one type serves both.
  const chosen = useRef<LibraryCardActions["onDelete"]>(undefined);

  /** For an action that moves the focus: a menu that is still closing would take it back. */
  const onceClosed = (action: LibraryCardActions["onDelete"]) => () => {
    // Stores the handler without calling it; runChosen does that.
    chosen.current = action;
  };

  // Runs when the closing menu is about to give the focus back. With nothing stored, after Escape
  // for example, it returns early and the menu's own focus handling goes on.
  function runChosen(event: Event) {
    const action = chosen.current;
    if (!action) return;
    // Cleared before the call, so that a later closing doesn't repeat the action, which could be a
    // deletion.
    chosen.current = undefined;
    // Stops the menu's own return of the focus. The next line does it by hand, so that it is over
    // before the action moves the focus on.
    event.preventDefault();
    trigger.current?.focus();
    action(item);
  }

  // The prompt entries are disabled for an item without a prompt, and their separator appears when
  // at least one of them is there.
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          ref={trigger}
          variant="ghost"
          size="icon-sm"
          aria-label={`Open options for ${item.title}`}
          className="-mr-1.5 text-muted-foreground hover:text-foreground"
        >
          <Ellipsis />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="w-48" onCloseAutoFocus={runChosen}>
        <DropdownMenuItem asChild>
          <Link to={editorPath}>
            <Pencil />
            Edit {noun}
          </Link>
        </DropdownMenuItem>
        <DropdownMenuSeparator />
        <ProjectMembershipSubmenu
          projectKind={item.projectKind}
          generatedProjectId={item.projectId}
          onMembershipChange={(...change) => onMembershipChange?.(item, ...change)}
        />
        <LibraryCardExportItems item={item} {...exports} />
        {hasPromptActions && (onCopyPrompt || onReusePrompt) && (
          <>
            <DropdownMenuSeparator />
            {onCopyPrompt && (
              <DropdownMenuItem disabled={!item.prompt} onSelect={() => onCopyPrompt(item)}>
                <Copy />
                Copy prompt
              </DropdownMenuItem>
            )}
            {onReusePrompt && (
              <DropdownMenuItem disabled={!item.prompt} onSelect={onceClosed(onReusePrompt)}>
                <Repeat2 />
                Reuse prompt
              </DropdownMenuItem>
            )}
          </>
        )}
        {onDelete && (
          <>
            <DropdownMenuSeparator />
            <DropdownMenuItem
              variant="destructive"
              disabled={deleting}
              onSelect={onceClosed(onDelete)}
            >
              <Trash2 />
              {deleting ? "Deleting…" : "Delete"}
            </DropdownMenuItem>
          </>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
