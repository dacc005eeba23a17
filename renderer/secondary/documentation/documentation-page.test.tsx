import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { isOneOf } from "../../../shared/guards";
import { GENERATION_MODES } from "../../../shared/kinds/generated-audio-recipes";
import { DocumentationPage } from "./documentation-page";

const OTHER_SOURCES = ["main", "renderer", "shared"]
  .flatMap((wing) => readdirSync(wing, { recursive: true }).map((path) => join(wing, `${path}`)))
  .filter((path) => /\.tsx?$/.test(path) && !/\.test\.|\/documentation\//.test(path))
  .map((path) => readFileSync(path, "utf8"))
  .join("\n");

/** Turns the pages from the first to the last, and answers what `read` finds on each. */
function readThrough<Finding>(read: (article: HTMLElement) => Finding[]) {
  render(<DocumentationPage />);
  const findings: Finding[] = [];
  for (;;) {
    findings.push(...read(screen.getByRole("article")));
    const next = screen.queryByText(/ →$/);
    if (!next) return findings;
    fireEvent.click(next);
  }
}

const textsOf = (parent: ParentNode, selector: string) =>
  [...parent.querySelectorAll(selector)].map((element) => element.textContent);

it("leads through the sections in the order of the list, each from its top", () => {
  const titles = readThrough((article) => {
    const main = screen.getByRole("main");
    expect(main.scrollTop).toBe(0);
    main.scrollTop = 300;
    expect(textsOf(document, "[aria-current=page]")).toEqual(textsOf(article, "h1:has(+ .lead)"));
    return textsOf(article, "h1");
  });
  expect(titles).toEqual(textsOf(document, "[aria-controls=documentation-content]"));

  fireEvent.click(screen.getByText("Keyboard Shortcuts", { selector: "button" }));
  expect(screen.getByRole("main").scrollTop).toBe(300);
  fireEvent.click(screen.getByText("← Data, Privacy & Troubleshooting"));
  screen.getByRole("main", { name: "Data, Privacy & Troubleshooting documentation" });
});

it("names only labels that the application has", () => {
  const labels = new Set(readThrough((article) => textsOf(article, "em")));
  const isWrittenAlone = (label: string) =>
    new RegExp(`["\`>]\\s*${label.replace(/[().]/g, "\\$&")}\\s*["\`<{]`).test(OTHER_SOURCES);
  // The modes get their capitals from the stylesheet.
  const isMode = (label: string) => isOneOf(label.toLowerCase(), GENERATION_MODES);
  expect(labels.size).toBeGreaterThan(100);
  expect([...labels].filter((label) => !isWrittenAlone(label) && !isMode(label))).toEqual([]);
});
