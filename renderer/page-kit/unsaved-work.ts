import { Store } from "../ui/store";

/** Trims that are saved in the background, and would be lost with the window. */
export interface UnsavedWork {
  /** Of the items that have some. */
  unsavedTitles(): string[];
  /** Tries to save it all. Never fails. */
  flush(): Promise<void>;
}

interface UnsavedWorkQuestion {
  titles: string[];
  saving: boolean;
}

const PATIENCE_MS = 10_000;

/** Holds a closing window until its work is saved, and asks the user when that doesn't succeed. */
export class UnsavedWorkGate {
  readonly #watched = new Set<UnsavedWork>();
  readonly state = new Store({ question: null as UnsavedWorkQuestion | null });
  #passing: Promise<boolean> | undefined;
  #decide: ((passes: boolean) => void) | undefined;

  readonly watch = (work: UnsavedWork) => void this.#watched.add(work);

  isOpen() {
    return this.#titles().length === 0;
  }

  /** Answers whether the window may close. */
  pass() {
    this.#passing ??= new Promise<boolean>((resolve) => {
      this.#decide = resolve;
      void this.#save();
    });
    return this.#passing;
  }

  answer(choice: "retry" | "discard" | "cancel") {
    const { question } = this.state.current;
    if (!question) return;
    if (choice !== "retry") return this.#finish(choice === "discard");
    this.state.set({ question: { ...question, saving: true } });
    void this.#save();
  }

  async #save() {
    const decide = this.#decide;
    const look = () => {
      if (this.#decide !== decide) return;
      if (this.isOpen()) this.#finish(true);
      else this.state.set({ question: { titles: this.#titles(), saving: false } });
    };
    const patience = setTimeout(look, PATIENCE_MS);
    await Promise.all([...this.#watched].map((work) => work.flush()));
    clearTimeout(patience);
    look();
  }

  #titles() {
    return [...this.#watched].flatMap((work) => work.unsavedTitles());
  }

  #finish(passes: boolean) {
    this.#decide?.(passes);
    this.#decide = undefined;
    this.#passing = undefined;
    this.state.set({ question: null });
  }
}
