import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../../../shared/guards";

/** The browser must keep nothing that is typed into a page, and offer nothing about it. */
const PREFERENCES = {
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
};

/** Where it has kept logins and form history, if it was ever allowed to. */
const STORES = ["Login Data", "Login Data For Account", "Web Data", "Account Web Data"];

/** Call while no browser runs on the profile. */
export function forbidRemembering(profile: string) {
  const folder = join(profile, "Default");
  const path = join(folder, "Preferences");
  const stored = readPreferences(path);
  // The browser makes empty stores at every start, and removing those would only slow the next.
  if (stored.credentials_enable_service === false) return;

  for (const name of STORES.flatMap((name) => [name, `${name}-journal`])) {
    rmSync(join(folder, name), { force: true });
  }
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(path, JSON.stringify({ ...stored, ...PREFERENCES }));
}

/** Nothing in them is precious: the browser, too, begins anew with a file that it can't read. */
function readPreferences(path: string) {
  try {
    const stored: unknown = JSON.parse(readFileSync(path, "utf8"));
    return isRecord(stored) ? stored : {};
  } catch {
    return {};
  }
}
