import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { LicensesPage } from "./licenses-page";

function search(value: string) {
  fireEvent.change(screen.getByLabelText("Search selected notices"), { target: { value } });
  return [screen.getByRole("status").textContent, document.querySelectorAll("mark").length];
}

it("searches the collection that is shown, and keeps the query for the other", () => {
  render(<LicensesPage />);
  expect(screen.getByRole("link").getAttribute("href")).toBe("https://fonts.example/inter");
  expect(search("  ")).toEqual(["Runtimes, models, and adapted components", 0]);
  expect(search("tolmira")).toEqual(["1 match", 0]);
  expect(search("inter")).toEqual(["2 matches", 2]);

  fireEvent.click(
    screen.getByRole("button", { name: /— 2 packaged dependencies/, pressed: false }),
  );
  expect(screen.getByRole("status").textContent).toBe("No matches for “inter”");
  expect(screen.queryByRole("link")).toBeNull();
  expect(search("ab")).toEqual(["500 matches", 500]);
  expect(search("a")).toEqual([
    expect.stringMatching(/^50\d matches · refine search to highlight$/),
    0,
  ]);
});
