/*
 * Drives two secondary windows of the launched app, each opened from its menu. The first test
 * points the app at a local feedback server, then follows one form through a failed send, a
 * successful one, a reset and closing. The second goes from About to the notices window and checks
 * the package list and search there. Both read results from the rendered pages, and the feedback
 * test also checks what the server received and what the app logged.
 */
import { expect, it, onTestFinished } from "vitest";
import { UpdateFeedServer } from "../../platform/update-feed/feed";
import { VERSION } from "../../scripts/build/locations.mjs";
import { launch } from "../rig/launch";
import { hasFocus, tabTo } from "../rig/pages";

it("takes feedback from the menu to the service, by keyboard and through a failure", async () => {
  const service = await UpdateFeedServer.start();
  onTestFinished(() => service.close());
  const { TOLMIRA_FEEDBACK_URL } = service.settings;
  const app = await launch({ env: { TOLMIRA_FEEDBACK_URL } });
  await app.chooseMenuItem("Help", "Send Feedback…");
  const page = await app.window("/feedback");
  const { keyboard } = page;
  const [email, comment] = [page.getByLabel("Email"), page.getByLabel("Comment")];

  await tabTo(email);
  await keyboard.type("ada@example.com");
  await tabTo(page.getByRole("combobox"));
  await keyboard.type("f");
  await tabTo(comment);
  await keyboard.type(" More cowbell ");
  await tabTo(page.getByRole("button", { name: "Send Feedback" }));

  // Only the first send is aborted, inside the page, so it never reaches the server. The route
  // then expires and the second Enter goes through.
  await page.route("**/api/feedback", (route) => route.abort(), { times: 1 });
  await keyboard.press("Enter");
  await page.getByRole("alert").getByText("Feedback could not be sent.").waitFor();
  // A failed send must leave the text as typed, outer spaces included, so that it can be sent
  // again.
  expect(await comment.inputValue()).toBe(" More cowbell ");

  await keyboard.press("Enter");
  await expect.poll(() => hasFocus(page.getByRole("heading", { name: /^Thanks/ }))).toBe(true);
  // The array must match in length too, so one entry shows that the aborted try left nothing
  // behind. " More cowbell " arrives without its outer spaces, and the typed "f" has become
  // "feature".
  expect(service.feedback).toMatchObject([
    { email: "ada@example.com", type: "feature", comment: "More cowbell" },
  ]);

  await page.getByRole("button", { name: "Send Another" }).press("Enter");
  await expect.poll(() => hasFocus(email)).toBe(true);
  expect([await email.inputValue(), await comment.inputValue()]).toEqual(["", ""]);
  await page.getByRole("combobox").press("b");
  await comment.fill("And less of it");
  await email.press("Enter");
  // The click is put off with a timer so that evaluate returns first. A direct click could close
  // the window while the call is still waiting for its result, and the call would then fail.
  await page
    .getByRole("button", { name: "Close" })
    .evaluate((close: HTMLElement) => void setTimeout(() => close.click()));
  await expect.poll(() => page.isClosed()).toBe(true);
  expect(app.log()).not.toMatch(/cowbell|ada@/);
});

it("leads from About to the notices of what this very build ships", async () => {
  const app = await launch();
  await app.chooseMenuItem("File", "About Tolmira");
  const about = await app.window("/about");
  await about.getByText(`Version ${VERSION}`, { exact: true }).waitFor();
  await about
    .getByRole("button", { name: "Open-source notices" })
    .evaluate((button: HTMLElement) => void setTimeout(() => button.click()));
  const page = await app.window("/licenses");
  await expect.poll(() => about.isClosed()).toBe(true);

  await page.getByText(/^ffmpeg version /).waitFor();
  await page.getByText(/^Stable Audio 3 Medium: /).waitFor();
  await page.getByRole("button", { name: "Node.js packages" }).click();
  const report = await page.locator("pre").textContent();
  // The leading line break and the closing "@" pin the whole name: "react" matches "Package:
  // react@" but not "Package: react-dom@".
  const listed = (name: string) => report?.includes(`\nPackage: ${name}@`);
  // By the host, the pages, a helper, a copy, a copy's dependency, a font file and a stylesheet.
  const shipped = ["express", "react", "mp4box", "@electric-sql/pglite", "pkg-prebuilds"];
  shipped.push("@fontsource-variable/geist", "tailwindcss");
  // Filtering keeps the order, so equality demands that all seven shipped names are listed and
  // that the last two are not.
  expect([...shipped, "vite", "@modelcontextprotocol/sdk"].filter(listed)).toEqual(shipped);

  await page.getByRole("searchbox").fill("package: ZOD@");
  const isInSight = () =>
    page.locator("mark").evaluate((mark) => mark.getBoundingClientRect().bottom < innerHeight);
  await expect.poll(isInSight).toBe(true);
});
