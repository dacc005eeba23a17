/*
 * Drives a lazy component whose import fails the first time and succeeds after that, once through
 * the Try again button and once by leaving and visiting again. It renders in StrictMode, which
 * runs a mount's effects twice in development, so the import counts also show that a load under
 * way is shared.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { StrictMode } from "react";
import { expect, it, vi } from "vitest";
import { fakeHost } from "../api/testing/fake-host";
import { cachedModuleLoad, lazyComponent } from "./lazy-component";

function failingOnce() {
  const module = { Greeting: ({ name }: { name: string }) => <p>Hello, {name}</p> };
  const importModule = vi.fn(async () => module).mockRejectedValueOnce(new Error("Gone"));
  const Greeting = lazyComponent(cachedModuleLoad(importModule), (it) => it.Greeting);
  const show = () => render(<Greeting name="Mira" fallback="Waiting" />, { wrapper: StrictMode });
  return { importModule, show };
}

it("stops after a failure, reports it, and loads anew on Try again", async () => {
  const reportRendererError = vi.fn();
  fakeHost({}, { reportRendererError });
  const { importModule, show } = failingOnce();
  show();
  screen.getByText("Waiting");

  const retry = await screen.findByRole("button", { name: "Try again" });
  expect(importModule).toHaveBeenCalledTimes(1);
  expect(reportRendererError).toHaveBeenCalledWith(expect.objectContaining({ message: "Gone" }));
  await userEvent.click(retry);
  await screen.findByText("Hello, Mira");
});

it("loads anew on the next visit, and is there at once from then on", async () => {
  const { importModule, show } = failingOnce();
  for (const text of ["Try again", "Hello, Mira"]) {
    const visit = show();
    await screen.findByText(text);
    visit.unmount();
  }
  show();
  // This query doesn't wait: the kept module must be drawn in the first render, without the
  // fallback. The two imports are the failed one and the one that succeeded.
  screen.getByText("Hello, Mira");
  expect(importModule).toHaveBeenCalledTimes(2);
});
