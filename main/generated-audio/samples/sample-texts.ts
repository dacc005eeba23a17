import { ServiceError } from "../../frame/service-error";
import type { KindTexts } from "../kind-texts";

export class SampleProjectError extends ServiceError {
  override name = "SampleProjectError";
}

export const SAMPLE_TEXTS: KindTexts = {
  subject: "Sample",
  item: "sample",
  noun: "sample",
  code: "sample",
  ProjectError: SampleProjectError,
};
