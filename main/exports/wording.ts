/** Audio files and audiograms pass the same checks, and each names a failure in its own words. */
export type ExportWording = typeof AUDIO_WORDING;

export const AUDIO_WORDING = {
  badProjectKind: "Audio export project kind is invalid",
  badProjectId: "Audio export project ID is invalid",
  badVariationId: "Audio export variation ID is invalid",
  noProject: "Audio export project not found",
  noVariation: "Audio export variation not found",
  noCompletedAudio: "Variation does not have completed audio",
  badSampleRate: "Variation sample rate is invalid",
  badChannelCount: "Variation channel count is invalid",
  badFrameCount: "Variation frame count is invalid",
  badTrim: "Variation trim is invalid",
  irregularSource: "Generated WAV is not a regular file",
  mismatchedSource: "Generated WAV metadata does not match persisted metadata",
  relativeDestination: "Audio export destination must be absolute",
  destinationIsSource: "Audio export cannot replace its immutable source",
  badDestinationFolder: "Audio export destination directory is invalid",
  irregularDestination: "Audio export destination is not a regular file",
  badStagingFolder: "Audio export staging directory is invalid",
};

export const AUDIOGRAM_WORDING: ExportWording = {
  badProjectKind: "Audiogram project kind is invalid",
  badProjectId: "Audiogram project ID is invalid",
  badVariationId: "Audiogram variation ID is invalid",
  noProject: "Audiogram project not found",
  noVariation: "Audiogram variation not found",
  noCompletedAudio: "Audiogram variation does not have completed audio",
  badSampleRate: "Audiogram source sample rate is invalid",
  badChannelCount: "Audiogram source channel count is invalid",
  badFrameCount: "Audiogram source frame count is invalid",
  badTrim: "Audiogram variation trim is invalid",
  irregularSource: "Audiogram source is not a regular file",
  mismatchedSource: "Audiogram WAV metadata does not match persisted metadata",
  relativeDestination: "Audiogram destination must be absolute",
  destinationIsSource: "Audiogram cannot replace its immutable audio source",
  badDestinationFolder: "Audiogram destination directory is invalid",
  irregularDestination: "Audiogram destination is not a regular file",
  badStagingFolder: "Audiogram staging directory is invalid",
};
