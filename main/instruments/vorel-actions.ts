import type { VorelResetResult } from "../../shared/instruments/vorel-banks";
import { consumeVorelPrefillSelection } from "./audio-selections";
import { parseVorelSessionId } from "./vorel-errors";
import { getVorelRuntimeAdapter } from "./vorel-runtime";
import { getVorelSettings } from "./vorel-settings";

// Both act for the model of the settings. A session that plays another one refuses.

export async function factoryResetVorel(session: unknown): Promise<VorelResetResult> {
  const sessionId = parseVorelSessionId(session);
  const { selectedModelId: modelId } = await getVorelSettings();
  await getVorelRuntimeAdapter().factoryReset({ sessionId, modelId });
  return { modelId, resetTarget: "factory" };
}

export async function prefillVorel(
  session: unknown,
  selectionToken: unknown,
): Promise<VorelResetResult> {
  const sessionId = parseVorelSessionId(session);
  const source = consumeVorelPrefillSelection(sessionId, selectionToken);
  const { selectedModelId: modelId } = await getVorelSettings();
  await getVorelRuntimeAdapter().prefill({ sessionId, modelId, source });
  return { modelId, resetTarget: "prefill" };
}
