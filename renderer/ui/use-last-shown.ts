import { useState } from "react";

/** The value, or the one before it went away: a dialog fades out with the words that it had. */
export function useLastShown<Value>(value: Value | null) {
  const [shown, setShown] = useState(value);
  if (value !== null && value !== shown) setShown(value);
  return value ?? shown;
}
