// A take's recipe fills in what its request left open. The form shows that, but such a value becomes
// the user's own only when they edit it. So a composer holds its form twice: as shown, and as meant.

interface Fields {
  advanced: { seed: string };
}

/** The user's own form after a change to the shown one. What the change left alone stays. */
export function carryOver<Form extends Fields>(own: Form, before: Form, after: Form): Form {
  return {
    ...own,
    ...changed(before, after),
    advanced: { ...own.advanced, ...changed(before.advanced, after.advanced) },
  };
}

/** Beside a seed that the next take won't have. */
export const DRAWN_SEED_HINT = "from this take";

/** A seed that was only drawn would make the same sound again. */
export function withOwnSeed<Form extends Fields>(shown: Form, own: Form): Form {
  if (shown.advanced.seed === own.advanced.seed) return shown;
  return { ...shown, advanced: { ...shown.advanced, seed: "" } };
}

function changed<Record extends object>(before: Record, after: Record) {
  const entries = Object.entries(after);
  return Object.fromEntries(
    entries.filter(([name, value]) => value !== before[name as keyof Record]),
  );
}
