import type { HuggingFaceIdentity } from "../../../shared/models";
import type { PlannedArtifact } from "../lock-format";
import { DownloadError, throwIfCancelled } from "./download-error";
import { modelHubUrl } from "./hub-address";

const HUB_METADATA_TIMEOUT_MS = 10_000;

export interface HubAccess {
  accessToken: string | undefined;
  /** Every request to the Hub goes through it. */
  fetch: typeof fetch;
}

export interface HubFile {
  size: number;
  /** Asks for the bytes from `offset` to the end. */
  readFrom(offset: number): AsyncIterable<Uint8Array>;
}

/** The Hub would not send the rest of a file, only all of it. */
export class RangeIgnoredError extends DownloadError {
  constructor(path: string) {
    super(`The Hub could not resume ${path}. Start the download again.`, "hub");
  }
}

/** Null when the commit has no such file. */
export async function openHubFile(
  { repo, revision, path }: PlannedArtifact,
  { accessToken, fetch }: HubAccess,
  signal: AbortSignal,
): Promise<HubFile | null> {
  // The client asks twice: for the size, then for the bytes. It turns a failure of the second
  // request into a bare string, and appends a whole file where a part was asked for. So each answer
  // is judged here, before the client sees it.
  let judge: (response: Response) => Promise<Response> | Response = judgeSizeAnswer;
  let failure: unknown;
  const judgedFetch: typeof fetch = (input, init) =>
    fetch(input, init)
      .then(judge, (error) => {
        throw connectionFailure(error);
      })
      .catch((error) => {
        failure = error;
        throw error;
      });

  const { downloadFile } = await import("@huggingface/hub");
  const blob = await downloadFile({
    repo,
    revision,
    path,
    accessToken,
    hubUrl: await modelHubUrl(),
    fetch: judgedFetch,
    // Xet fetches pieces in parallel, holds up to 256 MB, and its byte counts aren't the file's.
    xet: false,
  });
  if (!blob) return null;

  return {
    size: blob.size,
    async *readFrom(offset) {
      judge = async (response) => {
        if (isFromHub(response) && (offset === 0 || response.status === 206)) return response;
        await response.body?.cancel();
        throw isFromHub(response) ? new RangeIgnoredError(path) : refusal(response);
      };
      try {
        // Only a pipe lets the signal end a read that is waiting for a silent Hub.
        yield* blob.slice(offset).stream().pipeThrough(new TransformStream(), { signal });
      } catch (error) {
        throwIfCancelled(signal);
        throw failure ?? connectionFailure(error);
      }
    },
  };
}

/** Fails when the Hub refuses the token or doesn't answer in time. */
export async function askHubIdentity(accessToken: string): Promise<HuggingFaceIdentity> {
  const hubUrl = await modelHubUrl();
  const { whoAmI } = await import("@huggingface/hub");
  const account = await whoAmI({ accessToken, hubUrl, fetch: boundedHubFetch() });
  const { name } = account;
  return account.type === "user" ? { name, fullname: account.fullname } : { name };
}

/** A request function whose wait for an answer ends with `signal`. Bodies are the reader's affair. */
export function abortableFetch(signal: AbortSignal, baseFetch = fetch): typeof fetch {
  return async (input, init) => {
    throwIfCancelled(signal);
    const request = new AbortController();
    const abort = () => request.abort();
    const causes = [signal, init?.signal];
    if (init?.signal?.aborted) abort();
    for (const cause of causes) cause?.addEventListener("abort", abort);
    try {
      return await baseFetch(input, { ...init, signal: request.signal });
    } finally {
      for (const cause of causes) cause?.removeEventListener("abort", abort);
    }
  };
}

export function boundedHubFetch(
  timeoutMs = HUB_METADATA_TIMEOUT_MS,
  baseFetch = fetch,
): typeof fetch {
  return (input, init) => abortableFetch(AbortSignal.timeout(timeoutMs), baseFetch)(input, init);
}

async function judgeSizeAnswer(response: Response) {
  // The client reads only its headers, and would leave the connection hanging on the body.
  await response.body?.cancel();
  if (isFromHub(response) || response.headers.get("X-Error-Code") === "EntryNotFound") {
    return response;
  }
  throw refusal(response);
}

/** A network that wants a login first answers every request with its own page. */
function isFromHub({ ok, headers }: Response) {
  return ok && !headers.get("Content-Type")?.startsWith("text/html");
}

function refusal({ ok, status, url }: Response) {
  if (status === 401 || status === 403) {
    return new DownloadError(
      "Hugging Face denied model access. Check repository access and your saved token, then retry.",
      "auth",
    );
  }
  // The query of a download address is its signature, and this text goes to the log.
  const cause = new Error(`The Hub answered ${status} for ${url.split("?")[0]}`);
  const explained = (message: string) => new DownloadError(message, "hub", { cause });
  if (ok) return explained("Your network wants you to sign in. Do that in a browser, then retry.");
  if (status === 429) {
    return explained("Hugging Face has had too many requests. Wait a few minutes, then retry.");
  }
  if (status >= 500) {
    return explained("Hugging Face isn’t working at the moment. Wait a few minutes, then retry.");
  }
  return cause;
}

function connectionFailure(cause: unknown) {
  if (cause instanceof DownloadError) return cause;
  const message = "Hugging Face can’t be reached. Check your connection, then retry.";
  return new DownloadError(message, "hub", { cause });
}
