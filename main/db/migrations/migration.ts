export interface Migration {
  /** Three digits and a name: "001_initial". */
  readonly id: string;
  /** One line for the log. */
  readonly description: string;
  /** Frozen, to the last blank, once any installation has applied it. */
  readonly sql: string;
}
