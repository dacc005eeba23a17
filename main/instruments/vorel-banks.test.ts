import {
  chmodSync,
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { beforeEach, expect, it, vi } from "vitest";
import { useTestDatabase } from "../db/testing/test-database";
import { deferred } from "../frame/waiting";
import { A, SMALL } from "../inference/live/testing/requests";
import { migrateLegacyVorelBanksAtStartup } from "./vorel-bank-folders";
import { listVorelBanks, loadVorelBank, saveVorelBank } from "./vorel-banks";
import { registerVorelRuntimeAdapter, type VorelRuntimeAdapter } from "./vorel-runtime";

const root = join(homedir(), "Tolmira");
const folder = join(root, "Instruments/vorel/banks", SMALL);
const legacy = join(root, "Library/instruments/vorel/banks", SMALL);
const BANK = "bank-2.safetensors";

const helper = {
  saveBank: vi.fn<VorelRuntimeAdapter["saveBank"]>(async ({ destinationPath }) =>
    writeFileSync(destinationPath, "new"),
  ),
  loadBank: vi.fn(),
  factoryReset: vi.fn(),
  prefill: vi.fn(),
};

useTestDatabase();
beforeEach(() => {
  rmSync(root, { recursive: true, force: true });
  registerVorelRuntimeAdapter(helper);
});

function lay(path: string, content: string) {
  mkdirSync(dirname(path), { recursive: true, mode: 0o755 });
  writeFileSync(path, content, { mode: 0o600 });
}

const contentsOf = (path: string) =>
  Object.fromEntries(
    readdirSync(path).map((name) => [name, readFileSync(join(path, name), "utf8")]),
  );

it("saves a bank privately, and loads only one that is there", async () => {
  await expect(loadVorelBank(A, "1")).rejects.toMatchObject({
    status: 404,
    message: "Vorel Bank 2 is empty",
  });
  const { bank } = await saveVorelBank(A.toUpperCase(), "1");
  expect(bank).toMatchObject({ slot: 1, occupied: true, byteSize: 3 });
  expect([folder, join(folder, BANK)].map((path) => statSync(path).mode & 0o777)).toEqual([
    0o700, 0o600,
  ]);
  expect((await listVorelBanks()).banks).toMatchObject([
    { occupied: false, invalid: false },
    bank,
    { occupied: false },
  ]);

  await loadVorelBank(A, "1");
  expect(helper.loadBank.mock.calls).toMatchObject([
    [
      {
        sessionId: A,
        source: { absolutePath: join(folder, BANK), identity: { expectedSize: "3" } },
      },
    ],
  ]);
});

it.each<[string, (path: string) => unknown]>([
  ["fails halfway", (path) => Promise.reject(writeFileSync(path, "ne"))],
  ["writes an empty file", (path) => writeFileSync(path, "")],
  ["leaves a link", (path) => symlinkSync(BANK, path)],
])("keeps the old bank, and nothing else, when the helper %s", async (_, write) => {
  lay(join(folder, BANK), "old");
  helper.saveBank.mockImplementationOnce(
    async ({ destinationPath }) => void (await write(destinationPath)),
  );
  expect(await Promise.allSettled([saveVorelBank(A, "1")])).toMatchObject([{ status: "rejected" }]);
  expect(contentsOf(folder)).toEqual({ [BANK]: "old" });
});

it("says that the disk is full, wherever the save runs out of room", async () => {
  const full = Object.assign(new Error("write"), { code: "ENOSPC" });
  helper.saveBank.mockRejectedValueOnce(full);
  await expect(saveVorelBank(A, "1")).rejects.toMatchObject({
    status: 507,
    message: expect.stringContaining("free disk space"),
  });
});

it("sweeps the partial of an aborted save, but not that of the running one", async () => {
  const [written, finish] = [deferred(), deferred()];
  helper.saveBank.mockImplementationOnce(({ destinationPath }) => {
    written.resolve(writeFileSync(destinationPath, "slow"));
    return finish.promise;
  });
  const saving = saveVorelBank(A, "1");
  await written.promise;
  lay(join(folder, `.bank-1.${A}.partial.safetensors`), "left behind");
  await listVorelBanks();
  expect(Object.values(contentsOf(folder))).toEqual(["slow"]);
  finish.resolve();
  await saving;
  expect(contentsOf(folder)).toEqual({ [BANK]: "slow" });
});

it.each<[string, (path: string) => void]>([
  ["others may read", (path) => chmodSync(path, 0o644)],
  ["has a second name", (path) => linkSync(path, `${path}.twin`)],
])("lists a bank that %s as invalid, and doesn't load it", async (_, spoil) => {
  lay(join(folder, BANK), "old");
  spoil(join(folder, BANK));
  expect((await listVorelBanks()).banks[1]).toMatchObject({ occupied: false, invalid: true });
  await expect(loadVorelBank(A, "1")).rejects.toMatchObject({ status: 409, code: "bank_invalid" });
});

it("makes the data folder private under any umask, and says why it refuses an open one", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const umask = process.umask(0o002);
  migrateLegacyVorelBanksAtStartup();
  process.umask(umask);
  await listVorelBanks();

  chmodSync(root, 0o775);
  migrateLegacyVorelBanksAtStartup();
  await expect(listVorelBanks()).rejects.toThrow(
    "The Tolmira data directory is not a safe owned directory",
  );
  expect(warn.mock.calls.flat()).toEqual([
    expect.stringContaining(`${root} can be written by its group`),
    expect.stringContaining("migration deferred"),
  ]);
  warn.mockRestore();
});

it("moves older banks out of the library, and never replaces a file", () => {
  lay(join(legacy, BANK), "first");
  migrateLegacyVorelBanksAtStartup();
  expect([contentsOf(folder), readdirSync(join(root, "Library"))]).toEqual([
    { [BANK]: "first" },
    [],
  ]);

  lay(join(legacy, BANK), "second");
  migrateLegacyVorelBanksAtStartup();
  expect(existsSync(legacy)).toBe(false);
  lay(join(legacy, BANK), "third");
  migrateLegacyVorelBanksAtStartup();
  expect(contentsOf(folder)).toEqual({ [BANK]: "first", [`${BANK}.legacy`]: "second" });
  expect(contentsOf(legacy)).toEqual({ [BANK]: "third" });
});
