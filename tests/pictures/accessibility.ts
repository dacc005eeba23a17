import axe from "axe-core";
import type { Page } from "playwright-core";

/** One line for each element that breaks a rule of `axe-core`, as the page looks right now. */
export async function accessibilityFindings(page: Page): Promise<string[]> {
  if (!(await page.evaluate(() => "axe" in window))) await page.evaluate(axe.source);
  const { violations } = await page.evaluate(() =>
    (window as unknown as { axe: typeof axe }).axe.run({
      resultTypes: ["violations"],
      rules: { "label-content-name-mismatch": { enabled: true } },
    }),
  );
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, any }) => {
      const element = html.replace(/ class="[^"]*"/g, "").slice(0, 110);
      const { fgColor, bgColor, contrastRatio } = any[0]?.data ?? {};
      const colours = contrastRatio ? ` (${fgColor} on ${bgColor}: ${contrastRatio})` : "";
      return `${id}${colours} ${element}`;
    }),
  );
}
