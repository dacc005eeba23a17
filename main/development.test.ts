/*
 * Checks which addresses are accepted as the development page server, and that the origin comes
 * back without a trailing slash.
 */
import { expect, it } from "vitest";
import { developmentRendererUrl } from "./development";

it.each(["http://127.0.0.1:5173", "http://127.0.0.1:5173/"])("takes pages from %s", (address) => {
  expect(developmentRendererUrl(address)).toBe("http://127.0.0.1:5173");
});

// Each address breaks one rule. Even localhost is refused, since the host is compared as text and
// not resolved.
it.each([
  ["", "identity is missing"],
  ["http://localhost:5173/", "URL is invalid"],
  ["http://127.0.0.1:80/", "URL is invalid"],
  ["https://127.0.0.1:5173/", "URL is invalid"],
  ["http://127.0.0.1:5173/pages", "URL is invalid"],
  ["http://127.0.0.1:5173/?a", "URL is invalid"],
  ["http://127.0.0.1:5173/#a", "URL is invalid"],
])("takes none from '%s'", (address, reason) => {
  expect(() => developmentRendererUrl(address)).toThrow(`Tolmira development renderer ${reason}`);
});
