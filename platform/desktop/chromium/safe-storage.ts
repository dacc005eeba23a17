import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { SafeStorage } from "../shell";
import { keyFile, systemKeyStore } from "./encryption-keys";

const CIPHER = "aes-256-gcm";
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** A ciphertext begins with its key's index here, so one store may come or go without the other. */
const KEY_SOURCES = [systemKeyStore, keyFile];

export const stringEncryption: SafeStorage = {
  isEncryptionAvailable: () => preferredKey() !== undefined,

  encryptString(plainText) {
    const preferred = preferredKey();
    if (!preferred) throw new Error("Encryption is not available.");
    const nonce = randomBytes(NONCE_BYTES);
    const cipher = createCipheriv(CIPHER, preferred.key, nonce);
    const body = Buffer.concat([cipher.update(plainText, "utf8"), cipher.final()]);
    return Buffer.concat([Buffer.of(preferred.index), nonce, body, cipher.getAuthTag()]);
  },

  decryptString(encrypted) {
    const key = KEY_SOURCES[encrypted.readUInt8(0)]?.();
    if (!key) throw new Error("The key of this text is not available.");
    const nonce = encrypted.subarray(1, 1 + NONCE_BYTES);
    const decipher = createDecipheriv(CIPHER, key, nonce, { authTagLength: TAG_BYTES });
    decipher.setAuthTag(encrypted.subarray(-TAG_BYTES));
    const body = encrypted.subarray(1 + NONCE_BYTES, -TAG_BYTES);
    return Buffer.concat([decipher.update(body), decipher.final()]).toString("utf8");
  },
};

function preferredKey() {
  for (const [index, source] of KEY_SOURCES.entries()) {
    const key = source();
    if (key) return { index, key };
  }
  return undefined;
}
