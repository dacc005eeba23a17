/*
 * Checks when the theme providers show their children and which theme those children read. A small
 * page prints the theme id and the appearance from context, and a stubbed bridge lets each test
 * choose when the first answer, a failure or a change arrives.
 */
import { act, render, screen } from "@testing-library/react";
import { afterEach, expect, it, vi } from "vitest";
import type { AppThemeId } from "../../shared/app-theme";
import { useAppThemeId, useIsDarkTheme } from "../theme/theme-context";
import { InstrumentThemeProvider, ThemeProvider } from "./theme-provider";

const root = document.documentElement;

// The providers write to the html element, which outlives the rendered tree, so its class and data
// attribute have to be cleared here or they would leak into the next test.
afterEach(() => {
  vi.unstubAllGlobals();
  root.className = "";
  delete root.dataset.appTheme;
});

function Page() {
  return <p>{`${useAppThemeId()} ${useIsDarkTheme() ? "dark" : "light"}`}</p>;
}

function renderThemed() {
  // The empty functions are replaced during the render: getTheme copies its promise's resolve and
  // reject into host, and the subscription stores its callback there. Tests must therefore call
  // them through host and not take them out beforehand.
  const host = { answer(_theme: AppThemeId) {}, fail() {}, change(_theme: AppThemeId) {} };
  vi.stubGlobal("tolmiraTheme", {
    getTheme: () => new Promise((answer, fail) => Object.assign(host, { answer, fail })),
    onThemeChanged(change: typeof host.change) {
      host.change = change;
      return () => {};
    },
  });
  render(
    <ThemeProvider>
      <Page />
    </ThemeProvider>,
  );
  return host;
}

it("shows nothing until the theme is known", async () => {
  const host = renderThemed();
  expect(document.body.textContent).toBe("");
  expect(root.dataset.appTheme).toBeUndefined();

  await act(async () => host.answer("candy"));
  screen.getByText("candy light");
  expect(root.dataset.appTheme).toBe("candy");
});

// The late "candy" must not replace "stability", and a late rejection must not bring up the
// failure view.
it.each(["answer", "fail"] as const)("keeps a change that overtook the first %s", async (end) => {
  const host = renderThemed();
  await act(async () => host.change("stability"));
  await act(async () => host[end]("candy"));
  screen.getByText("stability light");
});

it("says when the theme can't be had, until a change arrives", async () => {
  const host = renderThemed();
  await act(async () => host.fail());
  expect(screen.getByRole("alert").textContent).toContain("Could not load the application theme.");

  await act(async () => host.change("candy"));
  screen.getByText("candy light");
});

// No bridge is stubbed, so the printed id can only come from the instrument theme's constant.
it("makes an instrument window dark without asking anyone", () => {
  render(
    <InstrumentThemeProvider>
      <Page />
    </InstrumentThemeProvider>,
  );
  screen.getByText("tolmira dark");
  expect(root.className).toBe("dark");
});
