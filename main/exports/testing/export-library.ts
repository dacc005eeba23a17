import { randomUUID } from "node:crypto";
import { mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { GeneratedAudioVariationView } from "../../../shared/kinds/generated-audio-views";
import { readWaveMetadata } from "../../inference/artifacts/wave-files";
import { ensureWaveformPeaks } from "../../inference/peaks/waveform-peaks";
import { waveBytes } from "../../inference/testing/wave-bytes";
import { activeLibraryRootAbs } from "../../library/storage-root";
import { privateDataHome } from "../../storage/testing/private-data-home";
import type { ExportedProject } from "../export-source";

/** A library of real files without a database, and an empty folder to export into. */
export async function exportLibrary() {
  const { home } = await privateDataHome();
  const root = activeLibraryRootAbs();
  const folder = join(home, "-50% 'of' \"it\" %d");
  mkdirSync(folder);
  const projects = new Map<string, ExportedProject>();
  const getProject = async (id: string) => projects.get(id) ?? null;
  const audioPath = (jobId: string) => join(root, `${jobId}.wav`);

  function addItem(
    title: string,
    { wave = waveBytes(4410), trim = { startFrame: 100, endFrame: 2305 } } = {},
  ) {
    const [projectId, variationId, generationJobId] = [randomUUID(), randomUUID(), randomUUID()];
    const path = audioPath(generationJobId);
    writeFileSync(path, wave);
    const { sampleRateHz, channelCount, frameCount } = readWaveMetadata(path);
    const audio = {
      generationJobId,
      sourceSampleRateHz: sampleRateHz,
      sourceChannelCount: channelCount,
      sourceFrameCount: frameCount,
      trim,
    };
    const variation = { id: variationId, status: "completed", ...audio };
    const project: ExportedProject = {
      title,
      officialVariationId: variationId,
      previewVariation: null,
      variations: [variation as GeneratedAudioVariationView],
    };
    projects.set(projectId, project);
    const ids = { projectKind: "sample" as const, projectId, variationId };
    return { ids, path, wave, project, variation, audio: { title, ...audio } };
  }

  return {
    root,
    folder,
    projects,
    addItem,
    listFolder: () => readdirSync(folder, { recursive: true }).sort(),
    library: {
      getSampleProject: getProject,
      getSoundFxProject: getProject,
      getToneProject: getProject,
      getSongProject: getProject,
      getJobAudioPath: async (jobId: string) => audioPath(jobId),
      async getJobWaveformPeaksPath(jobId: string) {
        const path = audioPath(jobId);
        await ensureWaveformPeaks(path, `${path}.peaks.dat`, readWaveMetadata(path));
        return `${path}.peaks.dat`;
      },
    },
  };
}
