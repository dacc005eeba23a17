// The audio conversion helper: `<format> <input.wav> <output>`, or `decode-wav <input> <output>`.
import { ExitError, runHelperProgram, USAGE_STATUS } from "../ffmpeg/helper-program";
import { convertWave, isConvertedFormat } from "./convert";
import { decodeToWave } from "./decode";

await runHelperProgram(async ([command, input, output, ...rest]) => {
  if (input && output && rest.length === 0) {
    if (command === "decode-wav") return decodeToWave(input, output);
    if (isConvertedFormat(command)) return convertWave(command, input, output);
  }
  throw new ExitError(USAGE_STATUS, "Usage: tolmira-audio-export <format>|decode-wav <in> <out>");
});
