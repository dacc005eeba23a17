// For lists whose cards play by themselves, of which only one may at a time.

export function nextPlayingItemId(currentId: string | null, itemId: string, active: boolean) {
  if (active) return itemId;
  return currentId === itemId ? null : currentId;
}

export function retainedSelection<Value>(selected: Value | null, offered: readonly Value[]) {
  return selected !== null && offered.includes(selected) ? selected : null;
}
