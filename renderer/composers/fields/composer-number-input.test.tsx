import { act, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { expect, it } from "vitest";
import { clamp } from "../../../shared/clamp";
import { ComposerNumberInput } from "./composer-number-input";

/** A text is typed, a number arrives from outside, and the rest is what it says. */
type Step = string | number | "Enter" | "Escape" | "leave";

it.each<{ steps: Step[]; reported: number[]; shown: string }>([
  { steps: ["7"], reported: [7], shown: "7" },
  { steps: ["0"], reported: [], shown: "0" },
  { steps: ["0", "leave"], reported: [1], shown: "1" },
  { steps: ["500", "Enter"], reported: [120], shown: "120" },
  { steps: ["14.4"], reported: [], shown: "14.4" },
  { steps: ["14.4", "Enter"], reported: [14], shown: "14" },
  { steps: ["12.0", "leave"], reported: [], shown: "12" },
  { steps: ["", "leave"], reported: [], shown: "12" },
  { steps: ["7", "700", "Escape"], reported: [7], shown: "7" },
  { steps: ["7", 30], reported: [7], shown: "7" },
  { steps: ["7", 30, "leave"], reported: [7, 7], shown: "7" },
  { steps: ["7", 30, "Escape"], reported: [7], shown: "30" },
  { steps: ["leave", 30], reported: [], shown: "30" },
])("at 12 of 1 to 120, $steps reports $reported and shows $shown", ({ steps, ...expected }) => {
  const reported: number[] = [];
  let setFromOutside: (value: number) => void;
  function Field() {
    const [value, setValue] = useState(12);
    setFromOutside = setValue;
    return (
      <ComposerNumberInput
        value={value}
        normalize={(number) => clamp(Math.round(number), 1, 120)}
        onValueChange={(number) => {
          reported.push(number);
          setValue(number);
        }}
      />
    );
  }
  render(<Field />);
  const input = screen.getByRole<HTMLInputElement>("spinbutton");
  act(() => input.focus());

  for (const step of steps) {
    if (typeof step === "number") act(() => setFromOutside(step));
    else if (step === "leave") act(() => input.blur());
    else if (step === "Enter" || step === "Escape") fireEvent.keyDown(input, { key: step });
    else fireEvent.change(input, { target: { value: step } });
  }

  expect({ reported, shown: input.value }).toEqual(expected);
});
