const FILLERS = new Set(
  `a an the and or but of in on at to for from by with without into onto over under through like as
   some very that which this it its is are be then while me my please make create generate sound
   sounds bpm second seconds`.split(/\s+/),
);

/** The words that carry meaning, once each, in Title Case. */
export function keywords(text: string) {
  const words = text.toLowerCase().match(/\p{L}[\p{L}\p{M}'’-]{1,23}/gu) ?? [];
  return [...new Set(words)]
    .filter((word) => !FILLERS.has(word))
    .map((word) => word.replace(/^\p{L}/u, (first) => first.toUpperCase()));
}
