import type { GeneratedAudioExportFormat, GeneratedAudioExportRange } from "../../shared/exports";

export const MAX_DEFAULT_TITLE_BYTES = 180;
export const MAX_EXPORT_DIRECTORY_BYTES = 220;
export const UNTITLED_AUDIO = "Tolmira audio";

export function suggestedGeneratedAudioExportFileName(
  title: string,
  range: GeneratedAudioExportRange,
  format: GeneratedAudioExportFormat,
) {
  return `${sanitizedExportBaseName(title, UNTITLED_AUDIO)}-${range}.${format}`;
}

export function suggestedTolmiraProjectAudioExportDirectoryName(projectName: string) {
  const suffix = " - Tolmira Export";
  const room = MAX_EXPORT_DIRECTORY_BYTES - suffix.length;
  return sanitizedExportBaseName(projectName, "Tolmira Project", room) + suffix;
}

export function suggestedAudiogramFileName(title: string) {
  return `${sanitizedExportBaseName(title, "Tolmira audiogram")}-audiogram.mp4`;
}

/** A title as a file name: never hidden, never a path, and without what can't be seen. */
export function sanitizedExportBaseName(
  value: string,
  fallback: string,
  maximumBytes = MAX_DEFAULT_TITLE_BYTES,
) {
  const name = value
    .normalize("NFC")
    .replace(/[\p{Cc}\p{Cf}/\\:]+/gu, "-")
    .replace(/\s+/g, " ")
    .replace(/^[.\s-]+|[.\s-]+$/g, "");
  return truncateUtf8(name || fallback, maximumBytes);
}

/** Never cuts inside a code point. */
export function truncateUtf8(value: string, maximumBytes: number) {
  const { read } = new TextEncoder().encodeInto(value, new Uint8Array(maximumBytes));
  return value.slice(0, read);
}

/** "01" for the first of up to 99, "001" of more: the names then sort as the list does. */
export function paddedOrdinal(index: number, count: number) {
  return String(index + 1).padStart(Math.max(2, String(count).length), "0");
}
