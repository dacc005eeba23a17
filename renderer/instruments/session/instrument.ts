import type { ElectronApi, Unsubscribe } from "../../../shared/bridge";
import type { LiveModelId } from "../../../shared/instruments/live-controls";
import type { LiveStartRequest } from "../../../shared/instruments/live-requests";
import type { LiveSession } from "../../../shared/instruments/live-session";
import { apiJsonRequest } from "../../api/api-client";
import type { ActionScope } from "./action-scope";
import type { ApiRequest } from "./live-client";

/** What an instrument tells its session: how it differs from the others. */
export interface Instrument<Live extends LiveSession> {
  id: Live["instrumentId"];
  texts: InstrumentTexts;
  /** An engine that somebody else holds gives the phase "busy" in place of "error". */
  waitsForEngine?: boolean;
  onFlushRequest?(flush: () => Promise<void>): Unsubscribe | undefined;
  onCloseAborted?(callback: () => void): Unsubscribe | undefined;

  /** Reads what the host has stored, and answers the saved model. */
  load(scope: ActionScope): Promise<LiveModelId>;
  /** Makes a model the saved one. */
  keepModel(scope: ActionScope, modelId: LiveModelId): unknown;
  /** Null while there is nothing to play. */
  startRequest(modelId: LiveModelId): LiveStartRequest | null;
  /** The page has found its session running. */
  adopt(scope: ActionScope, live: Live): unknown;
  /** The page has started its session. */
  greet?(scope: ActionScope, live: Live): unknown;

  /** Hands an edit that is still open to the stores. A throw refuses the close. */
  commitDrafts(): void;
  /** Drops every live change that hasn't left yet. */
  stopSending(): void;
  flushStores(): Promise<unknown>;
  /** The page goes away: nothing is saved any more. */
  stopSaving(): void;
  /** The window stays open after all: brings the session back in line with the page. */
  recover(): unknown;
}

/** Those that stand in for a failure without words of its own, and the fixed ones. */
export interface InstrumentTexts {
  couldNotStart: string;
  startNotConfirmed: string;
  otherInstrument: string;
  ended: string;
  statusUnavailable: string;
  couldNotChangeTransport: string;
  couldNotReset: string;

  midiSessionEnded: string;
  midiNotConfirmed: string;
  couldNotReconnectMidi: string;

  couldNotSwitch: string;
  couldNotRestart: string;
  stopNotConfirmed?: string;
  discardNotConfirmed?: string;
  replacementNotConfirmed: string;
  restorationNotConfirmed: string;
  /** Follow the reason of a switch that failed. */
  modelRestored?: string;
  sessionRetained?: string;
}

/** All that a controller knows of the world. */
export interface PageEnvironment {
  request: ApiRequest;
  bridge: Partial<ElectronApi>;
  isVisible(): boolean;
}

export function windowEnvironment(): PageEnvironment {
  return {
    request: (method, path, body) => apiJsonRequest(path, { method, body: JSON.stringify(body) }),
    bridge: window.electronAPI ?? {},
    isVisible: () => document.visibilityState !== "hidden",
  };
}
