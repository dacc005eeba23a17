/** Carries the access token of this launch on every request to the local API. */
export const API_AUTH_HEADER = "X-Tolmira-Auth";

/** What a page needs to call the local API. Only the bridge hands it out. */
export interface ApiSession {
  baseUrl: string;
  authToken: string;
}

/** The body of every error answer. A router may add fields of its own. */
export interface ApiErrorBody {
  /** Fit to show to the user. */
  error: string;
  code?: string;
  /** The id under which an unexpected failure stands in the log. */
  diagnosticId?: string;
}
