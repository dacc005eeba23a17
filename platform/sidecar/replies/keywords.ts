/** Where one phrase ends and another begins. */
const JOINTS = `and or but in on at to for from by with without into onto over under through across
  above below like as while that which is are be then plays runs bpm`.split(/\s+/);
const FILLERS = new Set([
  ...JOINTS,
  ..."a an the of some very this it its me my please make create generate sound sounds second seconds".split(
    " ",
  ),
]);

/** The words that carry meaning, once each, in Title Case. */
export function keywords(text: string) {
  return [...new Set(wordsOf(text).filter(hasMeaning).map(capitalized))];
}

/** A name for what the text describes: its first phrase, which ends with the thing itself. */
export function nameOf(text: string) {
  const phrases = text
    .split(new RegExp(`[.,;:!?]|\\b(?:${JOINTS.join("|")})\\b`, "i"))
    .map(wordsOf);
  const words = phrases.find((phrase) => phrase.some(hasMeaning))?.slice(-5) ?? [];
  return words
    .slice(words.findIndex(hasMeaning))
    .map((word) => (hasMeaning(word) ? capitalized(word) : word))
    .join(" ");
}

function wordsOf(text: string) {
  return text.toLowerCase().match(/[\p{L}\p{N}][\p{L}\p{M}\p{N}'’-]{0,23}/gu) ?? [];
}

function hasMeaning(word: string) {
  return word.length > 1 && /\p{L}/u.test(word) && !FILLERS.has(word);
}

function capitalized(word: string) {
  return word.replace(/^\p{L}/u, (first) => first.toUpperCase());
}
