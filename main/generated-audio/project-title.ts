import { MAX_TITLE_LENGTH } from "../../shared/generated-audio";
import {
  CONTROL_OR_FORMAT_CHARACTER,
  codePointLength,
  collapseWhitespace,
} from "../../shared/text";
import type { KindTexts } from "./kind-texts";

export function normalizeTitle({ ProjectError }: KindTexts, value: string) {
  if (CONTROL_OR_FORMAT_CHARACTER.test(value)) {
    throw new ProjectError(400, "Title contains unsupported characters.", "invalid_title");
  }
  const title = collapseWhitespace(value);
  if (title === "" || codePointLength(title) > MAX_TITLE_LENGTH) {
    const message = `Title must be between 1 and ${MAX_TITLE_LENGTH} characters.`;
    throw new ProjectError(400, message, "invalid_title");
  }
  return title;
}
