import { API_AUTH_HEADER, type ApiSession } from "../../shared/api";
import { isRecord } from "../../shared/guards";
import { visibleText } from "../../shared/text";

export class ApiError extends Error {
  override name = "ApiError";

  constructor(
    readonly status: number,
    /** The answer's body: parsed where it is JSON, else its text. */
    readonly response: unknown,
  ) {
    super(`API error ${status}`);
  }
}

/** A request got no answer at all. The message is meant for the user. */
export class NoAnswerError extends Error {
  override name = "NoAnswerError";

  constructor(options?: ErrorOptions) {
    super("Tolmira isn’t responding right now.", options);
  }
}

export function apiGet<Answer>(path: string, init?: RequestInit) {
  return apiJsonRequest<Answer>(path, { ...init, method: "GET" });
}

export const apiPost = requestWithBody("POST");
export const apiPut = requestWithBody("PUT");
export const apiPatch = requestWithBody("PATCH");
export const apiDelete = requestWithBody("DELETE");

/**
 * For a body that a person has typed or pasted: every text in it as they see it. The host refuses
 * a zero-width space, and nobody could find out why.
 */
export function asSeen<Body>(body: Body): Body {
  return JSON.parse(JSON.stringify(body), (_name, value) =>
    typeof value === "string" ? visibleText(value) : value,
  );
}

export async function apiJsonRequest<Answer>(input: RequestInfo | URL, init: RequestInit = {}) {
  const headers = new Headers(init.headers);
  if (!headers.has("Content-Type")) headers.set("Content-Type", "application/json");
  const response = await apiFetch(input, { ...init, headers });
  if (!response.ok) throw await readApiError(response);
  return (await response.json().catch(explainSilence)) as Answer;
}

/** For binary bodies. The answer comes back whatever its status: see `readApiError`. */
export async function apiFetch(input: RequestInfo | URL, init: RequestInit = {}) {
  const { baseUrl, authToken } = await getCachedApiSession();
  const target = resolveLocalApiUrl(input, baseUrl);
  const headers = new Headers(target instanceof Request ? target.headers : undefined);
  for (const [name, value] of new Headers(init.headers)) headers.set(name, value);
  headers.set(API_AUTH_HEADER, authToken);
  return fetch(target, { ...init, headers }).catch(explainSilence);
}

export async function readApiError(response: Response) {
  const text = await response.text();
  try {
    return new ApiError(response.status, JSON.parse(text));
  } catch {
    return new ApiError(response.status, text);
  }
}

export function isApiError(error: unknown): error is ApiError {
  return error instanceof ApiError;
}

export function isAbortError(error: unknown) {
  return error instanceof DOMException && error.name === "AbortError";
}

export function apiErrorCode(error: unknown) {
  const code = errorBody(error)?.code;
  return typeof code === "string" ? code : null;
}

/** The host's own sentence about a failure if it sent one, or that it didn't answer. */
export function apiErrorMessage(error: unknown) {
  if (error instanceof NoAnswerError) return error.message;
  const message = errorBody(error)?.error;
  return typeof message === "string" && message !== "" ? message : null;
}

/** The host's sentence, else the error's message, else the fallback. */
export function errorText(error: unknown, fallback: string) {
  const message = errorBody(error)?.error;
  if (message !== undefined && message !== null) return String(message);
  return error instanceof Error ? error.message : fallback;
}

export function describeFailure(error: unknown) {
  return errorText(error, String(error));
}

let heldSession: Promise<ApiSession> | undefined;

async function getCachedApiSession() {
  heldSession ??= window.electronAPI?.getApiSession?.().catch((error) => {
    heldSession = undefined;
    throw error;
  });
  if (!heldSession) {
    throw new Error(
      "The API session is unavailable. Is this page running outside Tolmira’s desktop shell?",
    );
  }
  return heldSession;
}

function resolveLocalApiUrl(input: RequestInfo | URL, baseUrl: string) {
  const url = new URL(input instanceof Request ? input.url : input, baseUrl);
  if (url.origin !== new URL(baseUrl).origin) {
    throw new Error("Refusing to send API credentials outside the local API");
  }
  return input instanceof Request ? input : url;
}

function requestWithBody(method: string) {
  return <Answer>(path: string, body?: unknown) =>
    apiJsonRequest<Answer>(path, { method, body: JSON.stringify(body) });
}

/** A TypeError is how `fetch` says that no answer came, in words that are a browser's. */
function explainSilence(cause: unknown): never {
  throw cause instanceof TypeError ? new NoAnswerError({ cause }) : cause;
}

function errorBody(error: unknown) {
  return isApiError(error) && isRecord(error.response) ? error.response : undefined;
}
