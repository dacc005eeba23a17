/*
 * Builds validators that either return the value with a narrowed type or throw. `fieldChecks`
 * makes a set around one error factory, and the set exported here throws `InvalidRequestError`.
 * That call stands above the function and works because function declarations are hoisted. The
 * checks convert nothing: a numeric string is refused as a number.
 */
import { InvalidRequestError } from "./errors";
import { isIntegerBetween, isOneOf, isRecord } from "./guards";
import { codePointLength } from "./text";

// Every check takes the field's name, its value, then the rule, and answers the value with its type.

export const {
  requireRecord,
  requireString,
  requireNumber,
  requireBoolean,
  nonEmptyString,
  optionalString,
  optionalNumber,
  memberOf,
  integerBetween,
  numberBetween,
  finiteNumber,
  limitedText,
  supportedText,
  onlyFields,
} = fieldChecks((sentence) => new InvalidRequestError(sentence));

/** The same checks for an area with an error of its own. `refusal` gets a sentence without a stop. */
export function fieldChecks(refusal: (sentence: string) => Error) {
  // The return type `never` lets the checks call this in a ternary without widening their own
  // result. Field "limit" with a range of 1 to 9 reads "limit must be an integer between 1 and 9".
  function refuse(field: string, rule: string): never {
    throw refusal(`${field} ${rule}`);
  }

  // Tests the type alone, so NaN and the infinities pass; `finiteNumber` turns them away. It is a
  // named function because `optionalNumber` calls it too.
  function requireNumber(field: string, value: unknown) {
    return typeof value === "number" ? value : refuse(field, "must be a number");
  }

  return {
    requireRecord: (field: string, value: unknown) =>
      isRecord(value) ? value : refuse(field, "must be an object"),

    requireString: (field: string, value: unknown) =>
      typeof value === "string" ? value : refuse(field, "must be a string"),

    requireNumber,

    requireBoolean: (field: string, value: unknown) =>
      typeof value === "boolean" ? value : refuse(field, "must be a boolean"),

    // Trims for the test only; the value comes back with its outer spaces.
    nonEmptyString: (field: string, value: unknown) =>
      typeof value === "string" && value.trim() !== ""
        ? value
        : refuse(field, "must be a non-empty string"),

    // Absent and null both become null here, whereas `optionalNumber` turns both into undefined.
    optionalString(field: string, value: unknown) {
      if (value === undefined || value === null) return null;
      return typeof value === "string" ? value : refuse(field, "must be a string or null");
    },

    optionalNumber: (field: string, value: unknown) =>
      value === undefined || value === null ? undefined : requireNumber(field, value),

    // The `const` type parameter keeps literal members, so the result is their union and not just
    // string.
    memberOf: <const T>(
      field: string,
      value: unknown,
      members: readonly T[],
      rule = "is not supported",
    ): T => (isOneOf(value, members) ? value : refuse(field, rule)),

    integerBetween: (field: string, value: unknown, min: number, max: number) =>
      isIntegerBetween(value, min, max)
        ? value
        : refuse(field, `must be an integer between ${min} and ${max}`),

    // Both bounds are included. NaN fails because every comparison with it is false.
    numberBetween: (field: string, value: unknown, min: number, max: number) =>
      typeof value === "number" && value >= min && value <= max
        ? value
        : refuse(field, `must be between ${min} and ${max}`),

    // Finiteness is tested apart from the range, so the infinite defaults mean "no bound" without
    // letting Infinity through.
    finiteNumber(field: string, value: unknown, min = -Infinity, max = Infinity) {
      const isFiniteNumber = typeof value === "number" && Number.isFinite(value);
      if (isFiniteNumber && value >= min && value <= max) return value;
      const range = Number.isFinite(min) ? ` between ${min} and ${max}` : "";
      return refuse(field, `must be a finite number${range}`);
    },

    /** Counts code points, unless `lengthOf` counts otherwise. */
    limitedText: (field: string, text: string, maxLength: number, lengthOf = codePointLength) =>
      lengthOf(text) <= maxLength ? text : refuse(field, `must be at most ${maxLength} characters`),

    // `search` starts at the beginning whatever the pattern's `lastIndex`, so a shared global
    // pattern gives the same answer on each call.
    supportedText: (field: string, text: string, unsupported: RegExp) =>
      text.search(unsupported) === -1 ? text : refuse(field, "contains unsupported characters"),

    /** A missing field passes here, and fails its own check. */
    onlyFields<Fields extends object>(owner: string, fields: Fields, allowed: readonly string[]) {
      // Names the first unexpected key only. A key that is present with the value undefined counts
      // too.
      const unexpected = Object.keys(fields).find((name) => !allowed.includes(name));
      if (unexpected !== undefined) throw refusal(`Unexpected ${owner} field: ${unexpected}`);
      return fields;
    },
  };
}
