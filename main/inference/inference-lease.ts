import { isLibraryRelocationActive } from "../library/relocation-guard";
import { isModelStorageRelocationActive } from "../models/mutation-guard";

// The machine runs either one live session or finite jobs. An admission covers a submission until
// its row exists; from then on the row keeps a live session out. Everything here is synchronous, so
// a test and the change that it guards can't be overtaken.

let liveReserved = false;
let finiteAdmissions = 0;

export function reserveLiveInference(): boolean {
  if (liveReserved || hasFiniteInferenceAdmissions() || isStorageMoving()) return false;
  liveReserved = true;
  return true;
}

export function releaseLiveInference() {
  liveReserved = false;
}

export function isLiveInferenceReserved(): boolean {
  return liveReserved;
}

export function reserveFiniteInferenceAdmission(): boolean {
  if (liveReserved || isStorageMoving()) return false;
  finiteAdmissions += 1;
  return true;
}

export function releaseFiniteInferenceAdmission() {
  if (finiteAdmissions === 0) throw new Error("Finite inference admission was not reserved");
  finiteAdmissions -= 1;
}

export function hasFiniteInferenceAdmissions(): boolean {
  return finiteAdmissions > 0;
}

function isStorageMoving() {
  return isModelStorageRelocationActive() || isLibraryRelocationActive();
}
