import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import { type UpdateState, updateCanCheck } from "../../shared/updates";
import { apiErrorMessage, apiGet, apiPost } from "../api/api-client";
import { poll, useAnswer } from "../api/polling";
import { type UpdateAction, UpdatesDialog } from "./updates-dialog";

const UPDATE_POLL_BUSY_MS = 500;
const UPDATE_POLL_IDLE_MS = 5000;

// The host's counter lives as long as the window, so what the page has seen must outlive a reload.
const SEEN_DIALOG_REQUEST_KEY = "tolmira.updates.seenDialogRequest";

interface AppUpdates {
  /** Null until the first answer. */
  state: UpdateState | null;
  open(checkNow?: boolean): Promise<void>;
  act(action: UpdateAction): Promise<void>;
}

const AppUpdatesContext = createContext<AppUpdates | null>(null);

export function useAppUpdates() {
  const value = useContext(AppUpdatesContext);
  if (!value) throw new Error("useAppUpdates must be used inside AppUpdatesProvider");
  return value;
}

export function AppUpdatesProvider({ children }: { children: ReactNode }) {
  const [state, setState, latest] = useAnswer<UpdateState | null>(null);
  const [dialogOpen, setDialogOpen] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const newestRequest = useRef(0);

  const { load, open, act } = useMemo(() => {
    async function ask(send: () => Promise<UpdateState>) {
      const request = ++newestRequest.current;
      const answer = await send();
      if (request === newestRequest.current) {
        if (takeDialogRequest(latest.current, answer)) setDialogOpen(true);
        setState(answer);
      }
      return answer;
    }

    const load = () => ask(() => apiGet("/api/updates")).catch(() => null);

    async function act(action: UpdateAction) {
      setError(null);
      // The host is about to ask about unsaved changes, in a dialog that this one must not cover.
      if (action === "install") flushSync(() => setDialogOpen(false));
      try {
        await ask(() => apiPost(`/api/updates/${action}`));
      } catch (failure) {
        if (action === "install") setDialogOpen(true);
        setError(
          apiErrorMessage(failure) ?? "The update request could not be completed. Try again.",
        );
      }
    }

    async function open(checkNow = false) {
      setError(null);
      setDialogOpen(true);
      if (checkNow && latest.current && updateCanCheck(latest.current)) return act("check");
      const loaded = await load();
      if (!loaded) setError("Update status is unavailable. Close this dialog and try again.");
      else if (checkNow && updateCanCheck(loaded)) await act("check");
    }

    return { load, open, act };
  }, [latest, setState]);

  // Begun anew when the pace changes, or a cancel would go unseen for the rest of an idle pause.
  const everyMs = isBusy(state) ? UPDATE_POLL_BUSY_MS : UPDATE_POLL_IDLE_MS;
  useEffect(() => poll(load, { everyMs }), [load, everyMs]);

  useEffect(() => {
    void load();
    // The host starts the check itself.
    const leaveMenu = window.electronAPI?.onMenuAction?.((action) => {
      if (action === "check-for-updates") void open();
    });
    window.addEventListener("focus", load);
    return () => {
      leaveMenu?.();
      window.removeEventListener("focus", load);
    };
  }, [load, open]);

  const value = useMemo(() => ({ state, open, act }), [state, open, act]);
  return (
    <AppUpdatesContext value={value}>
      {children}
      <UpdatesDialog
        state={state}
        open={dialogOpen}
        onOpenChange={setDialogOpen}
        act={act}
        error={error}
      />
    </AppUpdatesContext>
  );
}

/** Whether an answer opens the dialog: the menu asked anew, or a restart did not happen. */
function takeDialogRequest(previous: UpdateState | null, answer: UpdateState) {
  const askedAnew = answer.dialogRequest > Number(sessionStorage.getItem(SEEN_DIALOG_REQUEST_KEY));
  const restartRefused = previous?.status === "installing" && answer.status === "downloaded";
  if (!askedAnew && !restartRefused) return false;
  sessionStorage.setItem(SEEN_DIALOG_REQUEST_KEY, String(answer.dialogRequest));
  return true;
}

function isBusy(state: UpdateState | null) {
  return state !== null && ["checking", "downloading", "installing"].includes(state.status);
}
