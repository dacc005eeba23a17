import { clamp } from "../../shared/clamp";

/** Up to `count` different entries, at random. */
export function pickQuickRecipes<Entry>(list: readonly Entry[], count = 3, random = Math.random) {
  const entries = [...list];
  const picked = clamp(Math.trunc(count), 0, entries.length);
  for (let index = 0; index < picked; index++) {
    const fraction = clamp(random(), 0, 1 - Number.EPSILON);
    const other = index + Math.floor(fraction * (entries.length - index));
    [entries[index], entries[other]] = [entries[other], entries[index]] as [Entry, Entry];
  }
  return entries.slice(0, picked);
}
