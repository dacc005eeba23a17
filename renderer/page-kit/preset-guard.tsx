/*
 * Shares one `LeaveGuard` with the pages below a provider and connects it to the router, the host
 * window and two dialogs. The router asks the guard about each navigation, and one that is held
 * goes back to the guard as a blocker to settle. Leave requests from the window go straight to the
 * guard. The dialogs read their questions from the guard's stores and send the user's answers back
 * to it.
 */
import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useRef,
  useState,
} from "react";
import { type Blocker, type BlockerFunction, useBlocker } from "react-router";
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from "../ui/alert-dialog";
import { Button } from "../ui/button";
import { Notice } from "../ui/notice";
import { useStore } from "../ui/store";
import { useLastShown } from "../ui/use-last-shown";
import { LeaveGuard } from "./leave-guard";
import { UnsavedWorkDialog } from "./unsaved-work-dialog";

/**
 * The part that pages may use. Settling navigations and answering questions is left to the hook
 * and the dialogs here, which get the whole guard.
 */
type PresetLeaveGuard = Pick<
  LeaveGuard,
  | "registerSession"
  | "registerRunningWork"
  | "requestReplacement"
  | "requestExternalLeave"
  | "runWithNavigationBlocked"
  | "watchUnsavedWork"
>;

/**
 * Without a provider nothing is held back: a replacement runs and reports true, a leave is
 * allowed, and work simply runs.
 */
const PresetGuardContext = createContext<PresetLeaveGuard>({
  registerSession: () => () => {},
  registerRunningWork: () => () => {},
  async requestReplacement(action) {
    await action();
    return true;
  },
  requestExternalLeave: async () => true,
  runWithNavigationBlocked: async (work) => work(),
  watchUnsavedWork: () => {},
});

export function usePresetLeaveGuard() {
  return useContext(PresetGuardContext);
}

/** The router asks only the blocker registered last, so no page may call `useBlocker` itself. */
export function GeneratedAudioPresetGuardProvider({ children }: { children: ReactNode }) {
  // The initializer keeps one guard for the provider's lifetime, so the context value doesn't
  // change between renders.
  const [guard] = useState(() => new LeaveGuard());
  useNavigationBlocker(guard);
  // What the bridge returns becomes the effect's cleanup; without a bridge there is none. The
  // method is handed over without its object, so it has to work without a `this` from the call.
  useEffect(
    () => window.electronAPI?.onMainWindowLeaveRequested?.(guard.requestExternalLeave),
    [guard],
  );
  return (
    <PresetGuardContext value={guard}>
      {children}
      <LeaveDialog guard={guard} />
      <UnsavedWorkDialog guard={guard} />
    </PresetGuardContext>
  );
}

function useNavigationBlocker(guard: LeaveGuard) {
  // The callback stays the same while the guard does, so a render alone doesn't register a new
  // blocker function. "POP" covers back and forward, which the guard judges differently from new
  // navigations.
  const blocker = useBlocker(
    useCallback<BlockerFunction>(
      ({ nextLocation, historyAction }) =>
        guard.blocksNavigation(nextLocation.state, { fromHistory: historyAction === "POP" }),
      [guard],
    ),
  );

  // The blocker handed over last, so that an effect that runs twice for the same one settles it
  // once.
  const settled = useRef<Blocker>(null);
  useEffect(() => {
    // A held navigation ends up here when it is reset or when another one goes through, and its
    // question must close. It is also the state at the start, so `dropNavigation` has to accept
    // that there is nothing to drop.
    if (blocker.state === "unblocked") guard.dropNavigation();
    if (blocker.state !== "blocked" || settled.current === blocker) return;
    settled.current = blocker;
    guard.settleNavigation(blocker);
  }, [blocker, guard]);
}

/**
 * Has no `onOpenChange`, so Escape leaves the question open and the user has to choose a button.
 */
function LeaveDialog({ guard }: { guard: LeaveGuard }) {
  const { question } = useStore(guard.state);
  // `question` decides whether the dialog is open, while `shown` supplies its texts, so they don't
  // vanish when the question becomes null.
  const shown = useLastShown(question);
  if (!shown) return null;

  const { presetName, saving, error } = shown;
  return (
    <AlertDialog open={question !== null}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle className="wrap-anywhere">
            Save changes to “{presetName}”?
          </AlertDialogTitle>
          <AlertDialogDescription>
            This preset has unsaved changes. Save them before leaving, or discard them and keep the
            stored preset unchanged.
          </AlertDialogDescription>
        </AlertDialogHeader>
        {error && <Notice>{error}</Notice>}
        <AlertDialogFooter>
          <AlertDialogCancel asChild>
            <Button variant="outline" disabled={saving} onClick={() => guard.answer("cancel")}>
              Cancel
            </Button>
          </AlertDialogCancel>
          <Button variant="discard" disabled={saving} onClick={() => guard.answer("discard")}>
            Discard
          </Button>
          <Button busy={saving} onClick={() => guard.answer("save")}>
            {saving ? "Saving…" : "Save"}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  );
}
