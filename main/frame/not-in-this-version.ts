/** The refusal of a request whose service isn't built yet. */
export function notInThisVersion(subject: string): Error {
  return new Error(`${subject} isn't part of this version of Tolmira.`);
}
