const CONDITION = /\s*(\w+)\s+(==|BEGINSWITH)\s+("(?:[^"\\]|\\.)*")\s*(?:AND\b(?=\s*\S)|$)/gy;

/** The part of the system log's predicate language that the host uses: `==`, `BEGINSWITH` and `AND`. */
export function parsePredicate(text: string): (entry: Record<string, unknown>) => boolean {
  const matches = [...text.matchAll(CONDITION)];
  if (text === "" || matches.map(([whole]) => whole).join("") !== text)
    throw new Error(`Bad predicate: ${text}`);
  const conditions = matches.map(([, field = "", operator, literal = ""]) => ({
    field,
    operator,
    wanted: JSON.parse(literal) as string,
  }));
  return (entry) =>
    conditions.every(({ field, operator, wanted }) => {
      const value = entry[field];
      return operator === "=="
        ? value === wanted
        : typeof value === "string" && value.startsWith(wanted);
    });
}
