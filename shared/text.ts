/** The length as the database counts it: an emoji is one character, not two. */
export function codePointLength(text: string): number {
  return [...text].length;
}

/** The first `max` characters, never cut inside a surrogate pair. */
export function truncateCodePoints(text: string, max: number): string {
  return text.length <= max ? text : [...text].slice(0, max).join("");
}

/** Every run of white space as one space, and none at the ends. */
export function collapseWhitespace(text: string): string {
  return text.replace(/\s+/g, " ").trim();
}

/** A line break, a tab, a zero-width joiner. */
export const CONTROL_OR_FORMAT_CHARACTER = /[\p{Cc}\p{Cf}]/u;

/** The text as it looks: nothing in it but line breaks that its reader can't see. */
export function visibleText(text: string): string {
  return text.replace(/\t/g, " ").replace(/(?![\n\r])[\p{Cc}\p{Cf}]/gu, "");
}

/** Not empty, not too long, and without a character that can't be seen. */
export function isReadableName(name: string, maxLength: number): boolean {
  return (
    name !== "" && codePointLength(name) <= maxLength && !CONTROL_OR_FORMAT_CHARACTER.test(name)
  );
}
