import type { TolmiraProjectDetail } from "../../../shared/kinds/project-detail";
import type { GeneratedAudioKind, KindTypes } from "../../generated-audio/kind";
import { listProjects } from "../../generated-audio/project-views";
import { SAMPLE_KIND } from "../../generated-audio/samples/sample-projects";
import { SONG_KIND } from "../../generated-audio/songs/song-projects";
import { SOUND_FX_KIND } from "../../generated-audio/sound-fx/sound-fx-projects";
import { TONE_KIND } from "../../generated-audio/tones/tone-projects";
import { membershipIds } from "./memberships";
import { parseTolmiraProjectId } from "./project-fields";
import { mapProject, projectRow } from "./project-rows";

export async function getTolmiraProject(projectId: unknown): Promise<TolmiraProjectDetail> {
  const row = await projectRow(parseTolmiraProjectId(projectId));
  const [songs, samples, soundFx, tones] = await Promise.all([
    memberSummaries(row.id, SONG_KIND),
    memberSummaries(row.id, SAMPLE_KIND),
    memberSummaries(row.id, SOUND_FX_KIND),
    memberSummaries(row.id, TONE_KIND),
  ]);
  return { ...mapProject(row), songs, samples, soundFx, tones };
}

/** An item that is deleted between the two reads is left out. */
async function memberSummaries<T extends KindTypes>(
  projectId: string,
  kind: GeneratedAudioKind<T>,
) {
  const itemIds = await membershipIds(projectId, kind.id);
  if (itemIds.length === 0) return [];
  const byId = new Map((await listProjects(kind, itemIds)).map((item) => [item.id, item]));
  return itemIds.flatMap((id) => byId.get(id) ?? []);
}
