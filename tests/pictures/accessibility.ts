import axe from "axe-core";
import type { Page } from "playwright-core";

/**
 * One line for each element that breaks a rule of `axe-core`, as the page looks right now. Of the
 * elements that share a pair of colours, the first stands for all.
 */
export async function accessibilityFindings(page: Page): Promise<string[]> {
  if (!(await page.evaluate(() => "axe" in window))) await page.evaluate(axe.source);
  const { violations } = await page.evaluate(() =>
    (window as unknown as { axe: typeof axe }).axe.run({
      resultTypes: ["violations"],
      rules: { "label-content-name-mismatch": { enabled: true } },
    }),
  );
  const seenColours = new Set<string>();
  return violations.flatMap(({ id, nodes }) =>
    nodes.flatMap(({ html, any }) => {
      const element = html.replace(/ class="[^"]*"/g, "").slice(0, 110);
      const { fgColor, bgColor, contrastRatio } = any[0]?.data ?? {};
      const colours = contrastRatio ? ` (${fgColor} on ${bgColor}: ${contrastRatio})` : "";
      if (colours && seenColours.has(colours)) return [];
      seenColours.add(colours);
      return `${id}${colours} ${element}`;
    }),
  );
}
