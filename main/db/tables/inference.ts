import { doublePrecision, integer, jsonb, pgTable, text, uuid } from "drizzle-orm/pg-core";
import type {
  InferenceExecutionBackend,
  InferenceJobKind,
  InferenceJobStatus,
  InferenceSubmissionSource,
  QwenExample,
  QwenOperation,
} from "../../../shared/inference";
import { createdAt, id, lyriaOptions, lyricsMode, musicalKey, time, updatedAt } from "./columns";

/** The queue and the history of every model job. `kind` decides which columns a row may fill. */
export const inferenceJobs = pgTable("inference_jobs", {
  id: id(),
  retryOf: uuid("retry_of"),
  sampleVariationId: uuid("sample_variation_id"),
  songVariationId: uuid("song_variation_id"),
  blockedByJobId: uuid("blocked_by_job_id"),
  kind: text("kind").$type<InferenceJobKind>().notNull(),
  modelId: text("model_id").notNull(),
  prompt: text("prompt").notNull(),
  originalPrompt: text("original_prompt"),
  title: text("title"),
  seconds: doublePrecision("seconds"),
  tempoBpm: integer("tempo_bpm"),
  musicalKey: musicalKey(),
  steps: integer("steps"),
  seed: integer("seed"),
  cfg: doublePrecision("cfg"),
  negativePrompt: text("negative_prompt"),
  weightsPath: text("weights_path"),
  operation: text("operation").$type<QwenOperation>(),
  systemPrompt: text("system_prompt"),
  modelSize: text("model_size"),
  modelPath: text("model_path"),
  maxTokens: integer("max_tokens"),
  temperature: doublePrecision("temperature"),
  examples: jsonb("examples").$type<QwenExample[]>(),
  currentTags: text("current_tags").array(),
  status: text("status").$type<InferenceJobStatus>().notNull(),
  progress: doublePrecision("progress").notNull().default(0),
  tempOutputPath: text("temp_output_path"),
  outputPath: text("output_path"),
  result: jsonb("result").$type<Record<string, unknown>>(),
  errorCode: text("error_code"),
  errorMessage: text("error_message"),
  attempt: integer("attempt").notNull().default(0),
  createdAt: createdAt(),
  startedAt: time("started_at"),
  finishedAt: time("finished_at"),
  updatedAt: updatedAt(),
  audioInputId: uuid("audio_input_id"),
  /** The noise level at which sampling starts; 1 is generation from text alone. */
  sigmaMax: doublePrecision("sigma_max"),
  soundFxVariationId: uuid("sound_fx_variation_id"),
  executionBackend: text("execution_backend")
    .$type<InferenceExecutionBackend>()
    .notNull()
    .default("local"),
  providerModelId: text("provider_model_id"),
  providerRequestId: text("provider_request_id"),
  providerSubmittedAt: time("provider_submitted_at"),
  providerKeyFingerprint: text("provider_key_fingerprint"),
  audioInputStrength: doublePrecision("audio_input_strength"),
  toneVariationId: uuid("tone_variation_id"),
  submissionSource: text("submission_source")
    .$type<InferenceSubmissionSource>()
    .notNull()
    .default("app"),
  lyricsMode: lyricsMode(),
  lyricsText: text("lyrics_text"),
  generatedText: text("generated_text"),
  ...lyriaOptions(),
});

/** Lets a repeated MCP request be answered with the job that it started the first time. */
export const mcpRequests = pgTable("mcp_requests", {
  requestId: uuid("request_id").primaryKey(),
  requestDigest: text("request_digest").notNull(),
  /** Null once that job has been deleted. */
  jobId: uuid("job_id"),
  createdAt: createdAt(),
});
