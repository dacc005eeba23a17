import type { BaseWindow, Rectangle } from "../../shell";
import { browser, type Size } from "../browser";
import type { Surface } from "../surface";
import { windowList } from "../window-list";
import { PANEL_STYLE } from "./panel-style";

/** What the user did: the `value` of the button, and the text in the field named "entry". */
export interface PanelAction {
  action: string;
  entry: string;
}

export interface PanelOptions extends Size, Partial<Pick<Rectangle, "x" | "y">> {
  /** Stands on the document as `data-panel`, by which tests find it. */
  kind: "message" | "file" | "notification";
  title: string;
  parent?: BaseWindow;
}

/** Markup that is safe to show. Only `html` makes it. */
export class Html {
  constructor(readonly text: string) {}
}

type HtmlValue = string | number | false | undefined | Html | Html[];

export function html(strings: TemplateStringsArray, ...values: HtmlValue[]): Html {
  const render = (value: HtmlValue): string => {
    if (value instanceof Html) return value.text;
    if (Array.isArray(value)) return value.map(render).join("");
    if (value === false || value === undefined) return "";
    return String(value).replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
  };
  return new Html(strings.map((text, index) => text + render(values[index])).join(""));
}

/** A small window of the shell's own. It shows a form and waits for one of its buttons. */
export class Panel {
  static async open(options: PanelOptions) {
    const surface = await browser.openSurface(options);
    surface.place(options);
    const parent = windowList.all().find(({ id }) => id === options.parent?.id);
    if (parent) {
      // Attached to a window: that one takes no input meanwhile, and takes the panel with it.
      const ignoreInput = (ignore: boolean) =>
        parent.withSurface(({ page }) => page.tell("Input.setIgnoreInputEvents", { ignore }));
      const close = () => surface.close();
      ignoreInput(true);
      parent.once("closed", close);
      surface.page.once("detached", () => {
        parent.off("closed", close);
        ignoreInput(false);
        parent.focus();
      });
    } else if (options.parent) surface.close();
    return new Panel(surface, options);
  }

  private constructor(
    private readonly surface: Surface,
    private readonly options: PanelOptions,
  ) {}

  /** Answers nothing when the user pressed Escape or the panel was closed. */
  async ask(form: Html): Promise<PanelAction | undefined> {
    const { kind, title } = this.options;
    const document = html`<!doctype html><html lang="en" data-panel="${kind}">
      <title>${title}</title><style>${new Html(PANEL_STYLE)}</style><form>${form}</form></html>`;
    try {
      const { page, targetId: frameId } = this.surface;
      await page.send("Page.setDocumentContent", { frameId, html: document.text });
      return await this.surface.evaluate<PanelAction | undefined>(`(${awaitAction})()`);
    } catch (error) {
      if (this.surface.page.isDetached || /closed/.test(String(error))) return undefined;
      throw error;
    }
  }

  close() {
    this.surface.close();
  }
}

/** Runs in the panel. */
function awaitAction() {
  const form = document.querySelector("form") as HTMLFormElement;
  form.querySelector<HTMLElement>("[autofocus]")?.focus();
  return new Promise<PanelAction | undefined>((resolve) => {
    // After the click or key has been handled whole: the answer may close this window.
    const answer = (action?: PanelAction) => setTimeout(resolve, 50, action);
    form.onsubmit = (event) => {
      event.preventDefault();
      const entry = String(new FormData(form).get("entry") ?? "");
      answer({ action: (event.submitter as HTMLButtonElement).value, entry });
    };
    document.onkeyup = ({ key }) => key === "Escape" && answer();
    document.oncontextmenu = () => false;
  });
}
