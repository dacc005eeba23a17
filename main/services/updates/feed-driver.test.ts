/*
 * Runs the real feed driver and the real bundle swap against a local feed server, in temporary
 * folders. `offered` installs an "old" application, publishes a zip holding a "new" one, and
 * returns the handles that the tests use. A test then spoils the metadata, the next answer or the
 * archive, and looks at what `check`, `download` or `install` makes of it. `check` has to come
 * before the other two, because the driver keeps the offer between the calls.
 */
import {
  appendFileSync,
  createWriteStream,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { afterEach, expect, it, onTestFinished, vi } from "vitest";
import { ZipFile } from "yazl";
import { type Misbehaviour, UpdateFeedServer } from "../../../platform/update-feed/feed";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { configuredUpdateFeed } from "../maker-services";
import { removeUpdateLeftovers, replaceBundle } from "./bundle-swap";
import { createFeedDriver, type FeedDriverOptions } from "./feed-driver";

const EXECUTABLE = "Tolmira.app/Contents/MacOS/Tolmira";
/**
 * The mode holds the file type as well: 0o100000 marks a regular file, 0o755 are its permissions.
 */
const NEW_APPLICATION = { [EXECUTABLE]: 0o100755 };

// `offered` points the environment at a server that is closed after its test, so no stub may
// outlive it.
afterEach(() => void vi.unstubAllEnvs());

/** Version 1.9.0 is installed, and the feed offers 1.10.0 with files of these modes, or these links. */
async function offered(
  files: Record<string, number | string> = NEW_APPLICATION,
  limits: Partial<FeedDriverOptions> = {},
) {
  // The application has a folder to itself, so that `installed` can count what an update leaves
  // beside it.
  const [applications, data] = [temporaryFolder(), temporaryFolder()];
  mkdirSync(dirname(join(applications, EXECUTABLE)), { recursive: true });
  writeFileSync(join(applications, EXECUTABLE), "old");
  const zip = new ZipFile();
  for (const [name, file] of Object.entries(files)) {
    // A zip keeps a link as an entry whose content is the target and whose mode has the type
    // 0o120000.
    if (typeof file === "string") zip.addBuffer(Buffer.from(file), name, { mode: 0o120755 });
    else zip.addBuffer(Buffer.from("new"), name, { mode: file });
  }
  zip.end();
  // Waits for the whole file, which is published and read back below.
  await pipeline(zip.outputStream, createWriteStream(join(data, "release.zip")));

  const server = await UpdateFeedServer.start();
  onTestFinished(() => server.close());
  await server.publish("1.10.0", join(data, "release.zip"), "Better");
  // Must come before `configuredUpdateFeed`, which depends on these variables.
  for (const [name, value] of Object.entries(server.settings)) vi.stubEnv(name, value);
  const feed = configuredUpdateFeed();
  if (!feed) throw new Error("The feed's settings were refused.");

  const bundle = join(applications, "Tolmira.app");
  // A folder of its own, since a failed download deletes the archive's whole folder. `release.zip`
  // lies outside it.
  const archivePath = join(data, "updates/update.zip");
  const driver = createFeedDriver({
    feed,
    version: "1.9.0",
    archivePath,
    installArchive: (path) => replaceBundle(bundle, path),
    ...limits,
  });
  return {
    server,
    driver,
    bundle,
    archivePath,
    bytes: readFileSync(join(data, "release.zip")),
    download: () => driver.download(new AbortController().signal, () => {}),
    // `["old", 1]` means an untouched application with no staging folder next to it.
    installed: () => [
      readFileSync(join(applications, EXECUTABLE), "utf8"),
      readdirSync(applications).length,
    ],
  };
}

it("replaces the application by a newer one, and tidies up at the next start", async () => {
  const { driver, download, bundle, bytes, installed } = await offered({
    ...NEW_APPLICATION,
    "Tolmira.app/Contents/Current": "MacOS",
  });
  // As text "1.10.0" would sort before "1.9.0", so this also shows that the parts are compared as
  // numbers.
  expect(await driver.check()).toEqual({ version: "1.10.0", notes: "Better", bytes: bytes.length });
  await download();
  await driver.install();
  // Until this call the folder has two entries: the swap leaves the old application in its staging
  // folder.
  await removeUpdateLeftovers(bundle);
  expect(installed()).toEqual(["new", 1]);
  // The path goes through the link `Current`, so it proves that the link works and that the
  // permissions were kept.
  expect(statSync(join(bundle, "Contents/Current/Tolmira")).mode & 0o777).toBe(0o755);
});

// Each function gets the one good file entry and returns the fields to replace. The digest of 86
// letters has the right form, and the 3.0.0 entry has the name that its version demands, so both
// get as far as the signature, which covers version and digest.
it.each<[string, (file: object) => object]>([
  ["Invalid stable update version", () => ({ version: 1.4 })],
  ["Invalid stable update version", () => ({ version: "2.0.0-beta" })],
  [
    "archive metadata",
    (file) => ({ files: [{ ...file, url: "https://elsewhere.example/a.zip" }] }),
  ],
  ["archive metadata", (file) => ({ files: [{ ...file, size: "12" }] })],
  ["exactly one archive", (file) => ({ files: [file, {}] })],
  ["signature", () => ({ signature: undefined })],
  ["signature", (file) => ({ files: [{ ...file, sha512: `${"A".repeat(86)}==` }] })],
  [
    "signature",
    (file) => ({ version: "3.0.0", files: [{ ...file, url: "Tolmira-3.0.0-arm64.zip" }] }),
  ],
])("offers nothing of metadata that fails with: %s", async (message, change) => {
  const { server, driver } = await offered();
  const [file = {}] = (server.metadata?.files ?? []) as object[];
  server.metadata = { ...server.metadata, ...change(file) };
  await expect(driver.check()).rejects.toThrow(message);
});

it.each(["1.9.0", "1.8.10"])("takes %s for nothing new", async (version) => {
  const { server, driver } = await offered();
  // A version alone is enough: the driver answers null before it looks at files or signature.
  server.metadata = { version };
  expect(await driver.check()).toBeNull();
});

// The web page arrives with status 200 and fails only later: as YAML it is a mere string, without
// a version.
it.each<[string, Misbehaviour]>([
  ["is silent", () => {}],
  ["is huge", (response) => response.write("#".repeat(2 ** 20 + 1))],
  ["is a web page", (response) => response.end("<html>Moved</html>")],
  ["redirects", (response) => response.writeHead(302, { Location: "latest-mac.yml" }).end()],
])("fails a check when the feed %s", async (what, misbehave) => {
  // With the default limit the silent case would take 15 seconds.
  const { server, driver } = await offered(
    NEW_APPLICATION,
    what === "is silent" ? { checkLimitMs: 50 } : {},
  );
  server.next.metadata = misbehave;
  await expect(driver.check()).rejects.toThrow();
});

// The wrong byte keeps the length, so only the digest can tell. The short archive ends one byte
// early. The last two never end their answer: one is stopped for sending too much, the other by
// the silence limit.
it.each<[string, (bytes: Buffer) => Misbehaviour]>([
  ["has a wrong byte", (bytes) => (response) => response.end(Buffer.from(bytes).fill(1, 40, 41))],
  ["is short", (bytes) => (response) => response.end(bytes.subarray(1))],
  ["never ends", (bytes) => (response) => response.write(Buffer.concat([bytes, bytes]))],
  ["falls silent", (bytes) => (response) => response.write(bytes.subarray(1))],
])("keeps nothing of a download that %s, and can try again", async (what, misbehave) => {
  const { server, driver, download, archivePath, bytes } = await offered(
    NEW_APPLICATION,
    what === "falls silent" ? { silenceLimitMs: 3000 } : {},
  );
  await driver.check();
  server.next.archive = misbehave(bytes);
  await expect(download()).rejects.toThrow();
  // The folder goes too, not just the archive.
  expect(existsSync(dirname(archivePath))).toBe(false);
  // No second `check` is needed, for a failed download keeps the offer.
  await download();
});

// In the case of two links, `up` leads to `Contents`, so `up/../..` ends one level above the
// bundle, though by its text alone it would stay in `Contents/a`. The link out and back in finds
// no `Tolmira.app`, because the archive is unpacked under a random name.
it.each([
  { archive: "changed on the disk", files: NEW_APPLICATION, isChanged: true },
  { archive: "holds a link to nowhere", files: { ...NEW_APPLICATION, "Tolmira.app/a": "b" } },
  {
    archive: "holds a link that leads out by way of another",
    files: {
      ...NEW_APPLICATION,
      "Tolmira.app/Contents/a/b/up": "../..",
      "Tolmira.app/Contents/a/b/out": "up/../..",
    },
  },
  {
    archive: "holds a link that leads out and back in",
    files: { ...NEW_APPLICATION, "Tolmira.app/Contents/a": "../../Tolmira.app/Contents/MacOS" },
  },
  { archive: "holds no application", files: { "Tolmira.app/README": 0o100644 } },
])("leaves the old application whole when the archive $archive", async ({ files, isChanged }) => {
  const { driver, download, archivePath, installed } = await offered(
    files as Record<string, number | string>,
  );
  await driver.check();
  await download();
  // One byte more than was offered, added after the download had passed, so that `install` itself
  // must notice.
  if (isChanged) appendFileSync(archivePath, "!");
  await expect(driver.install()).rejects.toThrow();
  expect(installed()).toEqual(["old", 1]);
});

it.each([
  ["TOLMIRA_UPDATE_FEED_URL", "http://updates.example"],
  ["TOLMIRA_UPDATE_PUBLIC_KEY", "no key"],
])("has no feed when %s is %s", async (name, value) => {
  // Sets every variable to a good value first, so that the null comes from the one changed below.
  await offered();
  vi.stubEnv(name, value);
  expect(configuredUpdateFeed()).toBeNull();
});
