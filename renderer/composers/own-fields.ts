// A take's recipe fills in what its request left open. The form shows that, but such a value becomes
// the user's own only when they edit it. So a composer holds its form twice, as shown and as meant: an
// edit changes both, and a take only the shown one.

interface Fields {
  advanced: { seed: string };
}

/** Beside a seed that the next take won't have. */
export const DRAWN_SEED_HINT = "from this take";

/** A seed that was only drawn would make the same sound again. */
export function withOwnSeed<Form extends Fields>(shown: Form, own: Form): Form {
  if (shown.advanced.seed === own.advanced.seed) return shown;
  return { ...shown, advanced: { ...shown.advanced, seed: "" } };
}
