import { expect, it } from "vitest";
import { compileLyriaPrompt, parseLyriaGenerationSettings } from "./lyria";

const parse = (input: object) => parseLyriaGenerationSettings({ modelId: "lyria-3.5", ...input });

it.each([
  [{ targetDurationSeconds: 30, modelId: "lyria-3-clip-preview" }, "targetDurationSeconds must"],
  [{ targetDurationSeconds: 381 }, "targetDurationSeconds must"],
  [{ targetDurationSeconds: 0 }, "targetDurationSeconds must"],
  [{ targetDurationSeconds: "90" }, "targetDurationSeconds must"],
  [{ vocalArrangement: "choir" }, "vocalArrangement must be accompanied or a-cappella"],
  [{ lyricsMode: "hummed" }, "lyricsMode must be instrumental, generated, or custom"],
  [{ lyricsText: "la\fla" }, "lyricsText must contain at most 8000 characters"],
  [{ lyricsText: "a".repeat(8001) }, "lyricsText must contain at most 8000 characters"],
  [{ lyricsMode: "custom", lyricsText: "  " }, "lyricsText is required for custom lyrics"],
  [{ vocalArrangement: "a-cappella" }, "a-cappella requires generated or custom lyrics"],
])("refuses settings %#: %j", (input, message) => {
  expect(() => parse(input)).toThrow(message);
});

it("asks for an instrumental when nothing is set", () => {
  expect(compileLyriaPrompt(" warm pad", parse({ lyricsMode: null }))).toBe(
    "Musical direction:\n warm pad\n\nInstrumental only. No vocals or sung lyrics.",
  );
});

it("puts length and arrangement before the direction, and the lyrics unchanged after it", () => {
  const settings = parse({
    targetDurationSeconds: 380,
    vocalArrangement: "a-cappella",
    lyricsMode: "custom",
    lyricsText: " one\r\n\ttwo",
  });
  expect(compileLyriaPrompt("folk", settings).split("\n\n")).toEqual([
    expect.stringMatching(/^Target duration: approximately 380 seconds\./),
    expect.stringMatching(/^A cappella throughout\./),
    "Musical direction:\nfolk",
    expect.stringMatching(/^Include vocals singing these custom lyrics\./),
    "Custom lyrics:\n one\r\n\ttwo",
  ]);
});
