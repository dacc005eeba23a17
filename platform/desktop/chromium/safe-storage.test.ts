import { statSync } from "node:fs";
import { join } from "node:path";
import { expect, it } from "vitest";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { setPath } from "./locations";
import { stringEncryption } from "./safe-storage";

it("decrypts only unchanged text, and only with the private key of the same profile", () => {
  const profile = temporaryFolder();
  setPath("userData", profile);
  const encrypted = stringEncryption.encryptString("hf_secret ♯");

  expect(encrypted.includes("hf_secret")).toBe(false);
  expect(stringEncryption.decryptString(encrypted)).toBe("hf_secret ♯");
  expect(statSync(join(profile, "safe-storage.key")).mode & 0o777).toBe(0o600);

  const changed = Buffer.from(encrypted);
  changed.writeUInt8(changed.readUInt8(14) ^ 1, 14);
  expect(() => stringEncryption.decryptString(changed)).toThrow();
  setPath("userData", temporaryFolder());
  expect(() => stringEncryption.decryptString(encrypted)).toThrow();
});
