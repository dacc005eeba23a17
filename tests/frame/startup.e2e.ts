/*
 * Drives the real application from outside and judges its starts by exit status, log, message
 * boxes and the files left behind. A start after a kill has to keep the rows that were answered,
 * or finish a half-made cluster. A second launch with the same home has to hand over to the first.
 * The failing cases install a home, damage it before the process is spawned, and then read the
 * box. The last cases pass an MCP argument, which has to end the process before any user data is
 * made.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { describe, expect, it } from "vitest";
import { openDurableDatabase } from "../../main/db/durable/open-durable-database";
import { MCP_EXECUTABLE } from "../../scripts/build/locations.mjs";
import type { Application } from "../rig/application";
import { HostProcess } from "../rig/host-process";
import { install, launch } from "../rig/launch";

async function tagNames(app: Application) {
  const { tags } = await app.api.get<{ tags: { name: string }[] }>("/api/tags");
  return tags.map(({ name }) => name);
}

describe("after the plug was pulled", () => {
  it("has every row that was answered as saved", async () => {
    const app = await launch();
    const acknowledged: string[] = [];
    // Each writer loops until a request fails, which happens once the application is killed. A
    // name is pushed only after its answer, so the list never claims a row that was still on its
    // way.
    const writers = ["a", "b", "c", "d"].map(async (writer) => {
      for (let count = 0; ; count += 1) {
        const name = `${writer}-${count}`;
        await app.api.post("/api/tags", { name });
        acknowledged.push(name);
      }
    });
    // Collected before the kill, so that the writers' rejections are already handled when they
    // come. Awaiting it later also means that the list has stopped growing before it is compared.
    const ended = Promise.allSettled(writers);
    await app.process.until("many commits", () => acknowledged.length >= 200);
    await app.kill();
    await ended;

    await app.start();
    // Extra rows are allowed: a row can be committed although the kill swallowed its answer.
    expect(await tagNames(app)).toEqual(expect.arrayContaining(acknowledged));
  });

  it("finishes a first creation that was cut short", async () => {
    const app = await install({ home: "fresh" });
    const staging = join(app.userData, ".pglite.initializing");
    // Set on the app so that the wait below watches this very process.
    app.process = new HostProcess(app.home);
    await app.process.until("a half-made cluster", () => existsSync(join(staging, "base")));
    await app.kill();
    // Shows that the kill came in time. Had the final folder been there already, the rest would
    // pass without anything having been cut short.
    expect(existsSync(join(app.userData, "pglite"))).toBe(false);

    await app.start();
    await app.api.post("/api/tags", { name: "first" });
    expect(await tagNames(app)).toContain("first");
    expect(existsSync(staging)).toBe(false);
  });
});

it("ends a second launch, and brings the first to the front", async () => {
  const app = await launch();
  // The menu follows the focus, and only the main page can make a sample. A real click into the
  // menu would itself move the focus.
  async function mainWindowHasFocus() {
    const popup = app.mainWindow.locator("application-menu");
    const item = popup.getByRole("menuitem", { name: "New Sample" });
    // The items exist only while the menu is open, so the first call opens it with dispatched
    // events and later polls merely read the item again.
    if ((await item.count()) === 0) {
      await popup.locator("button").dispatchEvent("click");
      await popup.getByRole("menuitem", { name: "File" }).dispatchEvent("pointermove");
    }
    return item.isEnabled();
  }
  await expect.poll(mainWindowHasFocus).toBe(true);
  await app.mainWindow.evaluate("electronAPI.openLicenseNotices()");
  await expect.poll(mainWindowHasFocus).toBe(false);

  // The second process shares the home of the first, and ends by itself with status 0.
  expect(await new HostProcess(app.home).exited).toBe(0);
  await expect.poll(mainWindowHasFocus).toBe(true);
  expect(app.log().match(/\[app\] starting/g)).toHaveLength(1);
});

describe("a start that fails", () => {
  const filesIn = (folder: string) =>
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name));

  // Each cause runs on an installed home before the application is spawned, and each sentence is
  // what the box must then say.
  it.each([
    {
      damage: "a cluster without its version file",
      cause: (userData: string) => rmSync(join(userData, "pglite/PG_VERSION")),
      sentence: /PGlite .*pglite/,
    },
    {
      damage: "a cluster with a ruined control file",
      cause: (userData: string) => writeFileSync(join(userData, "pglite/global/pg_control"), "?"),
      sentence: /PGlite could not open the database in /,
    },
    {
      damage: "a changed migration",
      async cause(userData: string) {
        // The engine is closed when this function ends, so the database is free again before the
        // application opens it.
        await using engine = await openDurableDatabase(join(userData, "pglite"));
        await engine.exec("UPDATE _migrations SET checksum = 'other' WHERE id LIKE '015%'");
      },
      sentence: /015_app_theme/,
    },
    {
      damage: "a ruined table",
      async cause(userData: string) {
        const engine = await openDurableDatabase(join(userData, "pglite"));
        const { rows } = await engine.query<{ path: string }>(
          "SELECT pg_relation_filepath('app_preferences') AS path",
        );
        // Closed by hand and not with "await using", which would close only after the write below
        // and could let the engine store its own pages over the damage.
        await engine.close();
        writeFileSync(join(userData, "pglite", rows[0]?.path ?? ""), "?".repeat(8192));
      },
      sentence: /The table app_preferences of the database in \S*pglite/,
    },
    {
      damage: "a file in the library's place",
      cause(userData: string) {
        // The folder has to go first, as a file can't be written where a folder lies.
        rmSync(join(userData, "../Tolmira/Library"), { recursive: true, force: true });
        writeFileSync(join(userData, "../Tolmira/Library"), "");
      },
      sentence: /A file lies where Tolmira needs its folder \S*Tolmira\/Library/,
    },
    {
      damage: "a link among the generated audio",
      cause(userData: string) {
        const generations = join(userData, "../Tolmira/Library/generations");
        mkdirSync(generations, { recursive: true });
        symlinkSync("/", join(generations, "stray"));
      },
      sentence: /Remove the link \S*generations\/stray/,
    },
  ])("for $damage says why, and removes nothing", async ({ cause, sentence }) => {
    const app = await install();
    await cause(app.userData);
    // PostgreSQL names a table's main file with a number, so a path such as base/5/1259 is kept,
    // while PG_VERSION and 1259_fsm are not. The list is taken after the damage, so it holds only
    // what the application itself could remove.
    const tables = filesIn(join(app.userData, "pglite/base")).filter((path) => /\d$/.test(path));

    await app.spawn();
    expect(await app.answerBox("Quit")).toMatch(sentence);
    expect(await app.process.exited).toBe(1);
    expect(app.log()).toContain("Tolmira startup failed");
    // Compares the missing paths and not a count, so a failure names the files that went.
    expect(tables.filter((path) => !existsSync(path))).toEqual([]);
  });

  // Stays out of the table above, which lists pglite/base under the user data; nothing can lie
  // beneath a plain file.
  it("for a file in the data folder's place has its box too", async () => {
    const app = await install({ home: "fresh" });
    writeFileSync(app.userData, "");
    await app.spawn();
    expect(await app.answerBox("Quit")).toContain(`needs its folder ${app.userData}.`);
    expect(await app.process.exited).toBe(1);
  });

  it("for a settings file that doesn't parse keeps the file, and ends on a signal too", async () => {
    const app = await install();
    const path = join(app.userData, "tolmira-settings.json");
    // The JSON breaks off inside a string, so no parser accepts it.
    writeFileSync(path, '{"libraryStorageLocation": "/Volumes/Wor');

    await app.spawn();
    await (await app.panel("message")).getByText(path).waitFor();
    // The box is still unanswered here. Ending from outside must give the status of a failed
    // start, 1, and not the 0 of an ordinary quit.
    expect(await app.quit()).toBe(1);
    expect(readFileSync(path, "utf8")).toBe('{"libraryStorageLocation": "/Volumes/Wor');
  });
});

// The second case names no executable, so HostProcess falls back to its own choice.
it.each([
  {
    role: "helper ends quietly when its input has",
    executable: MCP_EXECUTABLE,
    status: 0,
    output: "",
  },
  {
    role: "application tells an MCP client what to start instead",
    status: 1,
    output: expect.stringMatching(/separate helper\. .* to: .*\/Helpers\/Tolmira MCP\.app\/.*\n$/),
  },
])("the $role", async ({ executable, status, output }) => {
  const { home, userData } = await install({ home: "fresh" });
  const process = new HostProcess(home, { executable, args: ["--mcp-stdio"] });
  // The array is evaluated from left to right, so the output is read only after the process has
  // ended.
  expect([await process.exited, process.output]).toEqual([status, output]);
  expect(existsSync(userData)).toBe(false);
});
