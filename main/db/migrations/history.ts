import { initialSchema } from "./001-initial";
import { songAudioInputs } from "./002-song-audio-inputs";
import { sampleProjectTitleSource } from "./003-sample-project-title-source";
import { samplePlaybackIntent } from "./004-sample-playback-intent";
import { soundFxProjects } from "./005-sound-fx-projects";
import { soundFxTagAssignmentIndex } from "./006-sound-fx-tag-assignment-index";
import { soundFxStyleChoices } from "./007-sound-fx-style-choices";
import { songPresetSimpleSubgenre } from "./008-song-preset-simple-subgenre";
import { tolmiraProjects } from "./009-tolmira-projects";
import { tolmiraProjectCoverRevision } from "./010-tolmira-project-cover-revision";
import { stabilityCloudGeneration } from "./011-stability-cloud-generation";
import { tones } from "./012-tones";
import { alarmTones } from "./013-alarm-tones";
import { songTitleGeneration } from "./014-song-title-generation";
import { appTheme } from "./015-app-theme";
import { onboarding } from "./016-onboarding";
import { mcpGeneration } from "./017-mcp-generation";
import { nativeNotifications } from "./018-native-notifications";
import { notificationOptIn } from "./019-notification-opt-in";
import { playlists } from "./020-playlists";
import { themeRegistry } from "./021-theme-registry";
import { lyriaGeneration } from "./022-lyria-generation";
import { lyriaVocalArrangement } from "./023-lyria-vocal-arrangement";
import { lyriaSimpleSampleShape } from "./024-lyria-simple-sample-shape";
import { lyriaTargetDuration } from "./025-lyria-target-duration";
import { usageAnalytics } from "./026-usage-analytics";
import type { Migration } from "./migration";

/** In the order of application. A change to the schema is a new entry at the end, never an edit. */
export const MIGRATIONS: readonly Migration[] = [
  initialSchema,
  songAudioInputs,
  sampleProjectTitleSource,
  samplePlaybackIntent,
  soundFxProjects,
  soundFxTagAssignmentIndex,
  soundFxStyleChoices,
  songPresetSimpleSubgenre,
  tolmiraProjects,
  tolmiraProjectCoverRevision,
  stabilityCloudGeneration,
  tones,
  alarmTones,
  songTitleGeneration,
  appTheme,
  onboarding,
  mcpGeneration,
  nativeNotifications,
  notificationOptIn,
  playlists,
  themeRegistry,
  lyriaGeneration,
  lyriaVocalArrangement,
  lyriaSimpleSampleShape,
  lyriaTargetDuration,
  usageAnalytics,
];
