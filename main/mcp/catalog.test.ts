import { randomUUID } from "node:crypto";
import { AjvJsonSchemaValidator } from "@modelcontextprotocol/server/validators/ajv";
import { expect, it } from "vitest";
import { listTools, MCP_TOOL_DEFINITIONS } from "./catalog";
import { type CallName, generationCall } from "./testing/calls";
import type { InvalidToolInputError } from "./tool-input";

function problems(what: CallName, changes: object) {
  const { name, arguments: input } = generationCall(what, changes);
  try {
    MCP_TOOL_DEFINITIONS[name].input.parse(input);
    return [];
  } catch (error) {
    return (error as InvalidToolInputError).problems.map(
      ({ field, message }) => `${field}: ${message}`,
    );
  }
}

it.each<[CallName, object, string]>([
  ["sample", { genre: "Auto " }, "genre: Choose a concrete value instead of"],
  ["sample", { prompt: " " }, "prompt: Choose a concrete value; blank"],
  ["sample", { mood: "a\u0007" }, "mood: Control characters"],
  ["sample", { instruments: "bass,,drums" }, "instruments: Every list entry"],
  ["sample", { tags: ["Funk", "none"] }, "tags.1: Choose a concrete value instead of"],
  ["sample", { tags: undefined }, "tags: Choose 1–5 tags"],
  ["sample", { seed: undefined }, "seed: "],
  ["sample", { modelId: "lyria-4" }, "modelId: Choose one of: stable-audio-3-small-music"],
  ["sample", { genre: "a\tb" }, ": genre contains unsupported characters"],
  ["effect", { projectId: randomUUID(), title: undefined }, "tags: Existing project tags"],
  ["effect", { modelId: "stable-audio-3-small-sfx", durationSeconds: 121 }, "durationSeconds: "],
  ["tone", { projectId: randomUUID() }, "title: Existing project titles"],
  ["tone", { title: undefined }, "title: Choose a title"],
  ["tone", { tags: ["Ring"] }, "tags: Unknown field"],
  ["tone", { durationSeconds: 31 }, "durationSeconds: durationSeconds must be between 1 and 30"],
  ["song", { durationSeconds: 60 }, "durationSeconds: "],
  ["song", { audioInputId: randomUUID() }, "audioInputStrength: Supply audioInputId and"],
  ["lyriaSong", { seed: 1 }, "seed: Unknown field"],
  ["lyriaSong", { targetDurationSeconds: 60 }, "targetDurationSeconds: "],
  ["lyriaSample", { vocalArrangement: "a-cappella" }, ": vocalArrangement a-cappella requires"],
])("names the one problem of a %s with %j", (what, changes, problem) => {
  expect(problems(what, {})).toEqual([]);
  expect(problems(what, changes).map((found) => found.slice(0, problem.length))).toEqual([problem]);
});

it("publishes objects without a choice at their root, which tell the two variants apart", () => {
  for (const { inputSchema } of listTools()) {
    expect(inputSchema.type).toBe("object");
    expect(Object.keys(inputSchema).filter((keyword) => keyword.endsWith("Of"))).toEqual([]);
  }
  const validate = new AjvJsonSchemaValidator().getValidator(
    MCP_TOOL_DEFINITIONS.generate_song.input.jsonSchema(),
  );
  const calls = [
    generationCall("song"),
    generationCall("lyriaSong"),
    generationCall("song", { seed: undefined }),
    generationCall("lyriaSong", { seed: 1 }),
  ];
  expect(calls.map((call) => validate(call.arguments).valid)).toEqual([true, true, false, false]);
});
