/** The `code` of a failure, such as "ENOENT", if it has one. */
export function errorCode(error: unknown): string | undefined {
  if (typeof error !== "object" || error === null || !("code" in error)) return undefined;
  return typeof error.code === "string" ? error.code : undefined;
}

export function hasErrorCode(error: unknown, ...codes: string[]) {
  const code = errorCode(error);
  return code !== undefined && codes.includes(code);
}
