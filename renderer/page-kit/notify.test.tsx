/*
 * Checks both sides of a notice: what is posted to the host, cut to its lengths, and what the
 * message region shows.
 */
import { render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { fakeHost } from "../api/testing/fake-host";
import { MessageRegion, notify } from "./notify";

it("stores a notice within the host's limits", async () => {
  const host = fakeHost({ "POST /api/notifications": {} });
  notify.success("Saved");
  notify.error("x".repeat(3000));
  await expect
    .poll(() => host.sentTo("POST /api/notifications"))
    .toEqual([
      { level: "info", title: "Saved", message: "Saved" },
      { level: "error", title: "x".repeat(120), message: "x".repeat(2000) },
    ]);
});

it("shows a repeated message once, also when the host won't store it", async () => {
  fakeHost();
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  render(<MessageRegion />);
  notify.warning("The drive is away");
  notify.warning("The drive is away");
  // A repeat is still posted, and each refused post warns once. Waiting for both warnings means
  // that both calls were dealt with before the visible messages are counted.
  await expect.poll(() => warn).toHaveBeenCalledTimes(2);
  expect(await screen.findAllByText("The drive is away")).toHaveLength(1);
});
