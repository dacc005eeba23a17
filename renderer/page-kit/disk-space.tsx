import {
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { type DiskSpaceStatus, diskSpaceBlocksGeneration } from "../../shared/disk-space";
import { apiErrorCode, apiGet, isApiError } from "../api/api-client";
import { poll, useAnswer } from "../api/polling";
import { formatBytes } from "../ui/format-bytes";
import { DiskSpaceDialog } from "./disk-space-dialog";

const DISK_SPACE_RECHECK_MS = 15_000;

interface DiskSpace {
  status: DiskSpaceStatus | null;
  /** Generating is turned off. */
  blocked: boolean;
  /** Await this before a generation request, and send nothing when it says no. */
  ensureDiskSpaceForGeneration(): Promise<boolean>;
  /** Gives null when the host can't say. */
  refresh(options?: { silent?: boolean }): Promise<DiskSpaceStatus | null>;
  /** True when the failure was for lack of room, and the dialog has taken care of it. */
  reportGenerationRefusal(error: unknown): boolean;
}

const DiskSpaceContext = createContext<DiskSpace>({
  status: null,
  blocked: false,
  ensureDiskSpaceForGeneration: async () => true,
  refresh: async () => null,
  reportGenerationRefusal: () => false,
});

export function useDiskSpace() {
  return useContext(DiskSpaceContext);
}

/** The line that a composer shows beside its button. */
export function diskSpaceWarningText(status: DiskSpaceStatus | null) {
  if (!status || status.tier === "ok") return null;
  const free = formatBytes(status.freeBytes);
  return status.tier === "critical"
    ? `Only ${free} of disk space is free. Free up space before generating.`
    : `${free} of disk space is free. Generating stops below ${formatBytes(status.criticalBytes)}.`;
}

export function DiskSpaceProvider({ children }: { children: ReactNode }) {
  const [status, setStatus, latest] = useAnswer<DiskSpaceStatus | null>(null);
  const [dialogOpen, setDialogOpen] = useAnswer(false);
  const [checking, setChecking] = useState(false);
  const lowDismissed = useRef(false);

  const actions = useMemo(() => {
    async function refresh({ silent = false } = {}) {
      if (!silent) setChecking(true);
      const answer = await apiGet<DiskSpaceStatus>("/api/system/disk-space").catch(() => null);
      if (!silent) setChecking(false);
      if (!answer) return null;
      setStatus(answer);
      if (answer.tier === "ok") setDialogOpen(false);
      else if (answer.tier === "critical" || !lowDismissed.current) setDialogOpen(true);
      return answer;
    }

    return {
      refresh,
      async ensureDiskSpaceForGeneration() {
        const blocked = diskSpaceBlocksGeneration((await refresh()) ?? latest.current);
        if (blocked) setDialogOpen(true);
        return !blocked;
      },
      reportGenerationRefusal(error: unknown) {
        if (!isDiskSpaceRefusal(error)) return false;
        setDialogOpen(true);
        void refresh();
        return true;
      },
    };
  }, [latest, setStatus, setDialogOpen]);

  useEffect(() => void actions.refresh(), [actions]);

  useEffect(() => {
    if (!status || status.tier === "ok") return;
    return poll(() => actions.refresh({ silent: true }), { everyMs: DISK_SPACE_RECHECK_MS });
  }, [status, actions]);

  function dismiss() {
    if (status?.tier === "low") lowDismissed.current = true;
    setDialogOpen(false);
  }

  const value = useMemo(
    () => ({ status, blocked: diskSpaceBlocksGeneration(status), ...actions }),
    [status, actions],
  );
  return (
    <DiskSpaceContext value={value}>
      {children}
      {dialogOpen && status && status.tier !== "ok" && (
        <DiskSpaceDialog
          status={status}
          checking={checking}
          onCheck={() => actions.refresh()}
          onDismiss={dismiss}
        />
      )}
    </DiskSpaceContext>
  );
}

function isDiskSpaceRefusal(error: unknown) {
  return (
    apiErrorCode(error) === "insufficient_disk_space" || (isApiError(error) && error.status === 507)
  );
}
