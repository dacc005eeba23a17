// Stands in for `log stream`: follows the file that TOLMIRA_SYSTEM_LOG names, one JSON entry a line.
import { createReadStream, existsSync } from "node:fs";
import { StringDecoder } from "node:string_decoder";
import { setTimeout as delay } from "node:timers/promises";
import { errorMessage } from "../../shared/errors";
import { parsePredicate } from "./predicate";

const ARGUMENTS = "stream --style ndjson --color none --predicate";
const LOOK_AGAIN_MS = 100;

follow(process.argv.slice(2), process.env.TOLMIRA_SYSTEM_LOG).catch((error) => {
  console.error(errorMessage(error));
  process.exit(64);
});

async function follow(args: string[], path: string | undefined) {
  if (args.slice(0, -1).join(" ") !== ARGUMENTS)
    throw new Error(`Usage: log ${ARGUMENTS} <predicate>`);
  if (!path) throw new Error("TOLMIRA_SYSTEM_LOG names no file.");
  const matches = parsePredicate(args.at(-1) ?? "");
  const decoder = new StringDecoder();
  let start = 0;
  let unfinished = "";

  for (const parent = process.ppid; process.ppid === parent; await delay(LOOK_AGAIN_MS)) {
    if (!existsSync(path)) continue;
    for await (const chunk of createReadStream(path, { start })) {
      start += chunk.length;
      const lines = (unfinished + decoder.write(chunk)).split("\n");
      unfinished = lines.pop() ?? "";
      for (const line of lines) if (matches(entryOf(line))) console.log(line);
    }
  }
}

function entryOf(line: string) {
  try {
    return Object(JSON.parse(line));
  } catch {
    return {};
  }
}
