// An update of 200 MB, against a bare pipe from the socket to a file with the same digest.
import { fork } from "node:child_process";
import { createHash, randomBytes } from "node:crypto";
import { once } from "node:events";
import { createWriteStream, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { get } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { configuredUpdateFeed } from "../../main/services/maker-services";
import { createFeedDriver } from "../../main/services/updates/feed-driver";
import { UpdateFeedServer } from "../../platform/update-feed/feed";
import { MIB } from "../../shared/byte-units";
import { compare, printRatio } from "./support/measure";

const [archiveToServe] = process.argv.slice(2);
await (archiveToServe ? serve(archiveToServe) : measure());

async function serve(archivePath: string) {
  writeFileSync(archivePath, randomBytes(200 * MIB));
  const server = await UpdateFeedServer.start();
  await server.publish("2.0.0", archivePath);
  process.on("disconnect", () => server.close()).send?.(server.settings);
}

async function measure() {
  const folder = mkdtempSync(join(tmpdir(), "tolmira-bench-"));
  const server = fork(process.argv[1] ?? "", [join(folder, "release.zip")]);
  Object.assign(process.env, ...(await once(server, "message")));
  const feed = configuredUpdateFeed();
  if (!feed) throw new Error("The feed's settings were refused.");
  const driver = createFeedDriver({
    feed,
    version: "1.0.0",
    archivePath: join(folder, "updates/update.zip"),
    installArchive: () => Promise.reject(new Error("Only downloads are measured.")),
  });
  await driver.check();
  const download = (progress = (_percent: number) => {}) =>
    driver.download(new AbortController().signal, progress);

  const { ours, bare } = await compare(
    {
      ours: () => download(),
      async bare() {
        const [answer] = await once(
          get(new URL("Tolmira-2.0.0-arm64.zip", feed.baseUrl)),
          "response",
        );
        const hash = createHash("sha512");
        await pipeline(
          answer.on("data", (chunk: Buffer) => hash.update(chunk)),
          createWriteStream(join(folder, "bare.zip")),
        );
      },
    },
    5,
  );
  printRatio("Downloading 200 MB", ours, bare, 1.5);

  const held = [heldMegabytes()];
  await download((percent) => percent > 10 * held.length && held.push(heldMegabytes()));
  printRatio("Buffers held meanwhile", Math.max(...held) - (held[0] ?? 0), 16, 1, "MB");
  server.disconnect();
  rmSync(folder, { recursive: true });
}

function heldMegabytes() {
  // Twice, for buffers are freed one collection after they are found.
  gc?.();
  gc?.();
  return process.memoryUsage().arrayBuffers / MIB;
}
