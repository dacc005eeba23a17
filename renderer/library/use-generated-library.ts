/*
 * Polls the host for the projects of one kind, turns them into card items and lets the user delete
 * one. Polling and deletion overlap and meet in two refs: `latest` holds the newest library, and
 * `removedIds` the ids that a refresh must leave out. A deletion adds its id before it asks the
 * host and takes it out again on failure, so the next successful refresh can bring the card back.
 */
import { useContext, useEffect, useRef, useState } from "react";
import type { GeneratedAudioProjectKind } from "../../shared/generated-audio";
import { errorText } from "../api/api-client";
import { generatedAudioProjectApi } from "../api/generated-audio-api";
import { getGeneratedAudioOwner } from "../api/generated-audio-owner";
import type { ProjectSummary } from "../api/generated-audio-views";
import { poll, useAnswer } from "../api/polling";
import { reconcileListById } from "../api/structural-reuse";
import { PersistentPreviewContext } from "../playback/player/persistent-preview";
import { deleteLibraryItem } from "./item-actions";
import { type LibraryCardItem, libraryCardItemsFromProjects } from "./library-card-items";

interface Library {
  items: LibraryCardItem[];
  /** No answer, good or bad, has come yet. */
  loading: boolean;
  /** Why the last refresh failed. The next good one clears it. */
  error: string | null;
}

const REFRESH_PAUSE_MS = 2000;
/** Long enough to read two sentences, which the time to the next refresh is not. */
const DELETION_ERROR_MS = 10_000;

/** The user's items of one kind, kept fresh. A refresh that brings nothing new renders nothing. */
export function useGeneratedLibrary(kind: GeneratedAudioProjectKind) {
  const [library, accept, latest] = useAnswer<Library>({ items: [], loading: true, error: null });
  const [deletingId, setDeletingId] = useState<string | null>(null);
  const [deletionError, setDeletionError] = useState<string | null>(null);
  /** Keeps a refresh that overlaps a deletion from bringing the item back. */
  const removedIds = useRef(new Set<string>());
  const player = useContext(PersistentPreviewContext);
  const { noun, plural } = getGeneratedAudioOwner(kind);

  useEffect(() => {
    const { listProjects } = generatedAudioProjectApi(kind);
    // The last answer and its cards. When the same array comes back, the cards are not rebuilt;
    // otherwise unchanged ones are reused by id.
    let known = { projects: [] as readonly ProjectSummary[], cards: [] as LibraryCardItem[] };
    let left = false;
    async function refresh() {
      try {
        const projects = await listProjects();
        // An answer for the previous kind, or for a page that is gone, is dropped.
        if (left) return;
        if (projects !== known.projects) {
          const cards = libraryCardItemsFromProjects(projects);
          known = { projects, cards: reconcileListById(known.cards, cards, ({ id }) => id) };
        }
        // Done on every refresh, since `removedIds` may have changed although the projects have
        // not.
        const items = known.cards.filter(({ id }) => !removedIds.current.has(id));
        accept({ items, loading: false, error: null });
      } catch (failure) {
        if (left) return;
        const error = errorText(failure, `Failed to load generated ${plural}.`);
        accept({ ...latest.current, loading: false, error });
      }
    }
    const stop = poll(refresh, { everyMs: REFRESH_PAUSE_MS, atOnce: true });
    return () => {
      left = true;
      stop();
    };
  }, [kind, plural, accept, latest]);

  useEffect(() => {
    if (deletionError === null) return;
    // The third argument is passed to the setter, which clears the message. A new message cancels
    // the old timer.
    const timer = setTimeout(setDeletionError, DELETION_ERROR_MS, null);
    return () => clearTimeout(timer);
  }, [deletionError]);

  async function deleteItem(deleted: LibraryCardItem) {
    const { id } = deleted;
    // Only one deletion runs at a time; a further call meanwhile does nothing.
    if (deletingId !== null) return;
    removedIds.current.add(id);
    setDeletingId(id);
    setDeletionError(null);
    try {
      await deleteLibraryItem(deleted, player);
      // Reads `latest` because refreshes may have replaced the list during the wait. The id stays
      // in `removedIds`, so a refresh that began earlier cannot restore the item.
      accept({ ...latest.current, items: latest.current.items.filter((item) => item.id !== id) });
    } catch (failure) {
      removedIds.current.delete(id);
      setDeletionError(errorText(failure, `Failed to delete ${noun}.`));
    } finally {
      setDeletingId(null);
    }
  }

  return { ...library, error: deletionError ?? library.error, deletingId, deleteItem };
}
