import { createLucideIcon } from "lucide-react";

/** The left trim handle as the waveform has it, on its way out to where the audio begins. */
export const TrimStartIcon = trimHandleIcon("trim-start");
export const TrimEndIcon = trimHandleIcon("trim-end", "matrix(-1 0 0 1 24 0)");

function trimHandleIcon(name: string, transform?: string) {
  return createLucideIcon(name, [
    ["path", { key: "edge", d: "M15 3v18", transform }],
    [
      "path",
      {
        key: "grip",
        d: "M15 8h3a1 1 0 0 1 1 1v6a1 1 0 0 1-1 1h-3z",
        fill: "currentColor",
        transform,
      },
    ],
    ["path", { key: "arrow", d: "M10 12H2m4-4-4 4 4 4", transform }],
  ] as const);
}
