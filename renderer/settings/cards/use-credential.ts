import { useCallback, useEffect, useState } from "react";
import type { ProviderKeyStatus } from "../../../shared/settings";
import { apiDelete, apiGet, apiPut, errorText } from "../../api/api-client";

export interface CredentialRoute {
  path: string;
  /** The member of the request body that carries the secret. */
  field: string;
  failures: Record<"load" | "save" | "remove", string>;
}

export type Credential<Status extends ProviderKeyStatus = ProviderKeyStatus> = ReturnType<
  typeof useCredential<Status>
>;

/**
 * A token or key that the host keeps. What is typed lives only in `draft`: it goes once the host
 * has it, and stays when saving fails. `route` and `onAnswer` must keep their identity.
 */
export function useCredential<Status extends ProviderKeyStatus>(
  route: CredentialRoute,
  onAnswer?: () => Promise<unknown>,
) {
  const [status, setStatus] = useState<Status | null>(null);
  const [draft, setDraft] = useState("");
  const [activity, setActivity] = useState<keyof CredentialRoute["failures"] | null>("load");
  const [error, setError] = useState<string | null>(null);

  const ask = useCallback(
    async (kind: keyof CredentialRoute["failures"], send: () => Promise<Status>) => {
      setActivity(kind);
      setError(null);
      try {
        setStatus(await send());
        if (kind !== "load") setDraft("");
        await onAnswer?.();
      } catch (failure) {
        setError(errorText(failure, route.failures[kind]));
      } finally {
        setActivity(null);
      }
    },
    [route, onAnswer],
  );

  const refresh = useCallback(() => ask("load", () => apiGet(route.path)), [ask, route]);
  useEffect(() => void refresh(), [refresh]);

  const typed = draft.trim();
  return {
    status,
    draft,
    setDraft,
    hasDraft: typed !== "",
    activity,
    loading: activity === "load",
    busy: activity === "save" || activity === "remove",
    error,
    refresh,
    async save() {
      if (typed) await ask("save", () => apiPut(route.path, { [route.field]: typed }));
    },
    remove: () => ask("remove", () => apiDelete(route.path)),
  };
}
