/** A request that the helper turns down, under a code that the host knows. */
export class Refusal extends Error {
  constructor(
    readonly code: string,
    message = code.replaceAll("_", " "),
  ) {
    super(message);
  }
}
