import { type ComponentProps, useRef, useState } from "react";

interface ComposerNumberInputProps
  extends Omit<ComponentProps<"input">, "type" | "value" | "onChange"> {
  value: number;
  /** The field's clamp. A number is normal when this leaves it as it is. */
  normalize(value: number): number;
  onValueChange(value: number): void;
}

/**
 * A normal number counts as soon as it is typed. Any other may be the beginning of one ("1" on the
 * way to "120"), so it is left alone until the field is left, and clamped then.
 */
export function ComposerNumberInput({
  value,
  normalize,
  onValueChange,
  onFocus,
  onBlur,
  onKeyDown,
  ...props
}: ComposerNumberInputProps) {
  /** Null while the field is not being edited, and shows `value`. */
  const [typed, setTyped] = useState<string | null>(null);
  const escaped = useRef(false);
  // A field that is disabled under the user's hands gets no blur event.
  if (props.disabled && typed !== null) setTyped(null);

  function report(number: number) {
    if (number !== value) onValueChange(number);
  }

  return (
    <input
      {...props}
      type="number"
      value={typed ?? String(value)}
      onChange={({ target }) => {
        setTyped(target.value);
        const number = parseNumber(target.value);
        if (number !== null && normalize(number) === number) report(number);
      }}
      onFocus={(event) => {
        setTyped(String(value));
        onFocus?.(event);
      }}
      onKeyDown={(event) => {
        escaped.current = event.key === "Escape";
        if (escaped.current || event.key === "Enter") event.currentTarget.blur();
        onKeyDown?.(event);
      }}
      onBlur={(event) => {
        const number = escaped.current || typed === null ? null : parseNumber(typed);
        escaped.current = false;
        setTyped(null);
        if (number !== null) report(normalize(number));
        onBlur?.(event);
      }}
    />
  );
}

function parseNumber(text: string) {
  const number = Number(text);
  return text.trim() !== "" && Number.isFinite(number) ? number : null;
}
