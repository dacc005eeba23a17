import { expect, it, onTestFinished, vi } from "vitest";
import { shell } from "#desktop";
import { getDb } from "../db/database";
import { notifications } from "../db/schema";
import { useTestDatabase } from "../db/testing/test-database";
import { notificationsRouter } from "./notifications";
import { serveRouter } from "./testing/serve-router";

const notice = { level: "info", title: "Ready", message: "Your loop is ready." } as const;
const serve = () => serveRouter("/api/notifications", notificationsRouter);

useTestDatabase();

it("stores a notice trimmed, lists the newest fifty, and clears them all", async () => {
  const api = await serve();
  const older = Array.from({ length: 59 }, (_, ms) => ({ ...notice, createdAt: new Date(ms) }));
  await getDb().insert(notifications).values(older);

  const title = "t".repeat(120);
  const created = await api.post("", { ...notice, title: ` ${title} `, id: "ignored" });
  expect(created).toMatchObject({ status: 201, body: { ...notice, title } });

  const listed = (await api.get()).body.notifications;
  expect([listed.length, listed[0], listed[49].createdAt]).toEqual([
    50,
    created.body,
    "1970-01-01T00:00:00.010Z",
  ]);
  expect((await api.delete()).body).toEqual({ cleared: 60 });
});

it("refuses a notice by its first wrong field", async () => {
  const api = await serve();

  for (const [change, error] of [
    [{ level: "warn", title: "" }, "level must be info, warning, or error"],
    [{ title: " \ufeff", message: 1 }, "title must be a non-empty string"],
    [{ title: "🎵".repeat(61) }, "title must be at most 120 characters"],
    [{ message: "a\0b" }, "message must not contain U+0000"],
    [{ message: "m".repeat(2001) }, "message must be at most 2000 characters"],
  ] as const) {
    expect(await api.post("", { ...notice, ...change })).toEqual({ status: 400, body: { error } });
  }
  expect((await api.get()).body).toEqual({ notifications: [] });
});

it("says that the system's settings were opened only when they were", async () => {
  const api = await serve();
  const open = vi.spyOn(shell, "openExternal").mockRejectedValue(new Error("Not a Mac"));
  onTestFinished(() => open.mockRestore());
  expect((await api.post("/settings")).status).toBe(500);

  open.mockResolvedValue();
  expect((await api.post("/settings")).body).toEqual({ opened: true });
  expect(open.mock.lastCall?.[0]).toMatch(/^x-apple\.systempreferences:.*\?id=.+\.development$/);
});
