import { createHash } from "node:crypto";
import type { HuggingFaceIdentity, HuggingFaceStatus } from "../../../shared/models";
import {
  deleteApiKey,
  getApiKey,
  isApiKeyEncryptionAvailable,
  setApiKey,
} from "../../storage/api-keys";
import { askHubIdentity } from "./hub-client";

const HUGGING_FACE_STATUS_TTL_MS = 60_000;

/** The user's stored Hugging Face token, and whose it is. */
export class HuggingFaceAccount {
  readonly #now: () => number;
  /** A question to the Hub, open or answered, which everybody who asks shares. */
  #lookup: {
    tokenDigest: string;
    expiresAt: number;
    identity: Promise<HuggingFaceIdentity | null>;
  } | null = null;

  constructor({ now = Date.now } = {}) {
    this.#now = now;
  }

  accessToken() {
    return getApiKey("huggingface") || undefined;
  }

  /** Never fails. An answer is kept for a minute, a failure too: offline, only one read waits. */
  async status({ refresh = false } = {}): Promise<HuggingFaceStatus> {
    const token = this.accessToken();
    return token ? statusOf(true, await this.#identityOf(token, refresh)) : statusOf(false, null);
  }

  /** Stores the token only when the Hub knows it. */
  async saveToken(token: string): Promise<HuggingFaceStatus> {
    const identity = await askHubIdentity(token);
    setApiKey("huggingface", token);
    this.#lookup = null;
    return statusOf(true, identity);
  }

  removeToken(): HuggingFaceStatus {
    deleteApiKey("huggingface");
    this.#lookup = null;
    return statusOf(false, null);
  }

  async #identityOf(token: string, refresh: boolean) {
    const tokenDigest = createHash("sha256").update(token).digest("hex");
    const known = this.#lookup;
    const isCurrent = known?.tokenDigest === tokenDigest && known.expiresAt > this.#now();
    if (isCurrent && !refresh) return known.identity;

    const identity = askHubIdentity(token).catch(() => null);
    const lookup = { tokenDigest, identity, expiresAt: this.#now() + HUGGING_FACE_STATUS_TTL_MS };
    if (isCurrent) {
      // Offline, a refresh takes ten seconds. Until then the others get what is already known.
      await identity;
      if (this.#lookup !== known) return identity;
    }
    this.#lookup = lookup;
    return identity;
  }
}

export const huggingFaceAccount = new HuggingFaceAccount();

function statusOf(configured: boolean, identity: HuggingFaceIdentity | null): HuggingFaceStatus {
  return {
    encryptionAvailable: isApiKeyEncryptionAvailable(),
    configured,
    identity,
    gatedAccess: null,
    error: configured && !identity ? "Hugging Face token validation failed." : null,
  };
}
