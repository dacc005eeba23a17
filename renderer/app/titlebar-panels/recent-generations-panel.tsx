/*
 * Shows the history of generation jobs with its notices, and the dialog that confirms a deletion.
 * The jobs, errors and actions live in a store made for this mount; the component holds only the
 * job waiting to be deleted. Rows call the store directly for their other actions, while a
 * deletion goes from the row to the dialog and then to the store.
 */
import { useEffect, useRef, useState } from "react";
import { DeleteAudioDialog } from "../../page-kit/delete-audio-dialog";
import { Button } from "../../ui/button";
import { Notice } from "../../ui/notice";
import { useStore } from "../../ui/store";
import { RecentJobRow } from "./recent-job-row";
import { jobDisplayTitle, type RecentJob } from "./recent-jobs";
import { RecentJobsStore } from "./recent-jobs-store";
import { focusPanelAround, PanelNote } from "./titlebar-panel";

export function RecentGenerationsPanel({ onProjectOpen }: { onProjectOpen(): void }) {
  // The initializer function makes the store once instead of at each render. Its open method
  // returns the function that closes it, which the effect below uses as its cleanup.
  const [store] = useState(() => new RecentJobsStore());
  useEffect(() => store.open(), [store]);
  const state = useStore(store.state);
  const [jobToDelete, setJobToDelete] = useState<RecentJob | null>(null);
  const list = useRef<HTMLUListElement>(null);
  // The ref is read when focus is needed and not during the render, as the list element doesn't
  // exist until the jobs have loaded.
  const focusPanel = () => focusPanelAround(list.current);

  const { jobs, statusError } = state;
  // A failed action takes precedence, so a failed poll can't cover what the user's own action met.
  const error = state.actionError ?? state.loadError;
  if (!jobs) return <PanelNote>Loading generation history…</PanelNote>;

  return (
    <>
      {statusError && (
        <Notice
          tone="warning"
          className="m-3"
          action={
            <Button
              variant="outline"
              size="sm"
              onClick={() => {
                // Focus leaves the button first, because the whole notice disappears once the
                // status error is cleared.
                focusPanel();
                void store.restartService();
              }}
            >
              Retry local inference
            </Button>
          }
        >
          {statusError}
        </Notice>
      )}
      {error && <Notice className="m-3">{error}</Notice>}
      {jobs.length === 0 && !state.loadError && <PanelNote>No generated audio yet.</PanelNote>}
      <ul ref={list} className="divide-y">
        {jobs.map((job) => (
          <RecentJobRow
            key={job.id}
            {...{ job, state, store, onProjectOpen }}
            onDelete={() => setJobToDelete(job)}
          />
        ))}
      </ul>
      <DeleteAudioDialog
        item={jobToDelete}
        describe={(job) => ({ title: jobDisplayTitle(job), noun: "generation" })}
        onConfirm={(job) => store.delete(job)}
        onClose={() => setJobToDelete(null)}
        focusAfterDeletion={focusPanel}
      />
    </>
  );
}
