import { execFile } from "node:child_process";
import { promisify } from "node:util";
import type { BaseWindow, MessageBoxOptions } from "../../shell";
import { NoBrowserError } from "../browser-process";
import { installation } from "../locations";
import { isUnattended } from "../switches";
import { html, Panel } from "./panel";

const CHARACTER_WIDTH = 6.5;
const LINE_HEIGHT = 20;

/** Answers the index of the button that was pressed. */
export async function askInMessageBox(options: MessageBoxOptions, parent?: BaseWindow) {
  const { type, title = installation.name, message, detail = "", textWidth = 420 } = options;
  const { buttons = ["OK"], defaultId = 0, cancelId = 0 } = options;
  if (isUnattended) {
    process.stderr.write(`${message}\n${detail}\n`);
    return cancelId;
  }

  const lineCount = `${message}\n${detail}`
    .split("\n")
    .reduce((sum, line) => sum + 1 + Math.floor((line.length * CHARACTER_WIDTH) / textWidth), 0);
  const height = Math.min(640, 150 + lineCount * LINE_HEIGHT);
  const size = { width: textWidth + 44, height };
  const panel = await Panel.open({ kind: "message", title, parent, ...size }).catch((error) =>
    alertWithoutBrowser(error, message, detail),
  );
  if (!panel) return cancelId;
  try {
    const answer = await panel.ask(html`
      <h1 class="${type}">${message}</h1>
      <p class="detail">${detail.split(/^(• .*)$/m).map(drawPart)}</p>
      <footer>${buttons.map(
        (label, index) => html`
          <button value="${index}" ${index === defaultId && html`class="default" autofocus`}>${label}</button>`,
      )}</footer>`);
    return answer ? Number(answer.action) : cancelId;
  } finally {
    panel.close();
  }
}

/** Whoever starts Tolmira from the Finder sees no terminal, but a Mac has an alert of its own. */
async function alertWithoutBrowser(error: unknown, message: string, detail: string) {
  if (process.platform !== "darwin" || !(error instanceof NoBrowserError)) throw error;
  const alert = "display alert (item 1 of argv) message (item 2 of argv) as critical";
  const script = ["on run argv", alert, "end run"].flatMap((line) => ["-e", line]);
  await promisify(execFile)("osascript", [...script, message, detail]);
}

/** A list's points hang from their bullets. */
function drawPart(text: string) {
  return text.startsWith("• ") ? html`<span class="point">${text}</span>` : html`${text}`;
}
