import { InvalidRequestError } from "../../shared/errors";
import { ServiceError } from "./service-error";

/** Null in place of a refusal, for what is taken or left, such as a language model's proposals. */
export function unlessRefused<Value>(judge: () => Value) {
  try {
    return judge();
  } catch (error) {
    if (error instanceof InvalidRequestError || error instanceof ServiceError) return null;
    throw error;
  }
}
