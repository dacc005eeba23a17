import { REQUESTS } from "../../main/generated-audio/testing/requests";
import type {
  AcceptedVariation,
  GeneratedAudioProjectView,
} from "../../shared/kinds/generated-audio-views";
import type { Application } from "./application";

export interface RequestedSample {
  /** Of the API: "/api/samples/<id>". */
  projectPath: string;
  audioPath: string;
}

/** Asks for a short sample, without waiting for it. */
export async function requestSample({ api }: Application): Promise<RequestedSample> {
  const accepted = await api.post<AcceptedVariation>("/api/samples", REQUESTS.sample);
  const projectPath = `/api/samples/${accepted.project.id}`;
  return { projectPath, audioPath: `${projectPath}/variations/${accepted.variationId}/audio` };
}

/** Waits until the sample has its audio, and fails as soon as it is clear that it won't. */
export async function finishedSample(app: Application, sample: RequestedSample) {
  await app.process.until("the sample's audio", async () => {
    const answer = await app.api.get<{ project: GeneratedAudioProjectView }>(sample.projectPath);
    const [variation] = answer.project.variations;
    if (variation?.error) throw new Error(`The generation failed: ${variation.error.message}`);
    return variation?.status === "completed";
  });
  return sample;
}

export async function makeSample(app: Application) {
  return finishedSample(app, await requestSample(app));
}
