import * as z from "zod";
import { type GeneratedAudioProjectKind, MAX_TITLE_LENGTH } from "../../shared/generated-audio";
import { MCP_PROJECT_KINDS } from "../../shared/mcp-destinations";
import { generationSchemas, uuidSchema } from "./input-schemas";
import { type ToolInput, toolInput } from "./tool-input";

// The tools as AI clients read them. The build runs this too: no database, no server.

export const MCP_INSTRUCTIONS =
  "Generate audio in Tolmira. Preserve every user-specified choice and choose concrete values for ALL creative parameters required by the selected model's schema. Never send nulls or auto/random placeholders, or ask Tolmira/Qwen to fill fields. Blank fields are not allowed except lyricsText, which must be empty for Lyria instrumental or generated lyrics. Qwen is never used by MCP. First inspect get_generation_options. Reuse requestId only for an identical lost-response retry. Poll get_generation; audio is played and exported in Tolmira. Open results with open_project.";

const READ_ONLY = true;

const kind = z.enum(MCP_PROJECT_KINDS);
const pagination = {
  offset: z.int().min(0).default(0),
  limit: z.int().min(1).max(100).default(25),
};

export const MCP_TOOL_DEFINITIONS = {
  get_generation_options: definition(
    "Inspect available generation models, exact required fields, constraints, and tag vocabulary before generating. Never download or switch models automatically.",
    toolInput({ kind }),
    READ_ONLY,
  ),
  generate_sample: definition(generationDescription("sample"), generationSchemas.sample),
  generate_sfx: definition(generationDescription("sound-fx"), generationSchemas["sound-fx"]),
  generate_tone: definition(generationDescription("tone"), generationSchemas.tone),
  generate_song: definition(generationDescription("song"), generationSchemas.song),
  list_projects: definition(
    "Find existing Songs, Samples, SFX, or Tones by title. Returns a bounded page of library items.",
    toolInput({ kind, query: z.string().max(MAX_TITLE_LENGTH).default(""), ...pagination }),
    READ_ONLY,
  ),
  get_project: definition(
    "Read a library item's variations and recipes to choose an existing target or reuse parameters.",
    toolInput({ kind, projectId: uuidSchema }),
    READ_ONLY,
  ),
  list_song_audio_inputs: definition(
    "List saved, app-owned Song audio inputs. Inputs may expire if unreferenced; generation validates availability again.",
    toolInput(pagination),
    READ_ONLY,
  ),
  prepare_song_audio_input: definition(
    "Copy a completed Sample variation's selected audio region into a reusable Song input. No arbitrary filesystem paths are accepted.",
    toolInput({ sampleProjectId: uuidSchema, variationId: uuidSchema }),
  ),
  get_generation: definition(
    "Check a library generation's durable status, progress, accepted recipe, and result availability.",
    toolInput({ jobId: uuidSchema }),
    READ_ONLY,
  ),
  cancel_generation: definition(
    "Cancel a queued or cancellable running library generation. Submitted cloud requests cannot be cancelled.",
    toolInput({ jobId: uuidSchema }),
  ),
  retry_generation: definition(
    "Explicitly retry a failed, cancelled, or interrupted audio generation with the same model and recipe, without Qwen. A cloud retry can spend credits again, including after an ambiguous submission; obtain the user's decision before retrying an ambiguous cloud request.",
    toolInput({ jobId: uuidSchema, requestId: uuidSchema }),
  ),
  open_project: definition(
    "Focus Tolmira and open a library item or a specific variation for playback and export.",
    toolInput({ kind, projectId: uuidSchema, variationId: uuidSchema.optional() }),
  ),
};

export type ToolName = keyof typeof MCP_TOOL_DEFINITIONS;
export type InputOf<Name extends ToolName> = ReturnType<
  (typeof MCP_TOOL_DEFINITIONS)[Name]["input"]["parse"]
>;

export function listTools() {
  return Object.entries(MCP_TOOL_DEFINITIONS).map(([name, { description, input, readOnly }]) => ({
    name,
    description,
    inputSchema: input.jsonSchema(),
    outputSchema: { type: "object" as const, additionalProperties: true },
    annotations: { readOnlyHint: readOnly, destructiveHint: false, openWorldHint: true },
  }));
}

function definition<Value>(description: string, input: ToolInput<Value>, readOnly = false) {
  return { description, input, readOnly };
}

function generationDescription(kind: GeneratedAudioProjectKind) {
  const lyria =
    " Lyria requires explicit lyricsMode and lyricsText (empty except for custom lyrics) and has no seed or exact duration. For Lyria 3.5, targetDurationSeconds optionally requests an approximate length through the prompt. Set vocalArrangement to a-cappella for unaccompanied generated or custom vocals; instrument and backing-arrangement fields are ignored.";
  const hasLyria = kind === "sample" || kind === "song";
  return `Generate a ${kind} or add a variation. Preserve user choices and author every remaining parameter yourself. Use the selected model’s schema.${hasLyria ? lyria : ""} Qwen is never used. Results remain in Tolmira.`;
}
