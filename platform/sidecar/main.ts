// Stands in for the inference sidecar: same protocol and processes, with synthesis for a model.
import { text } from "node:stream/consumers";
import { serve } from "./server";
import { work } from "./worker";

// A development run starts it as `python -m tolmira_sidecar serve …`.
const args = process.argv.slice(process.argv[2] === "-m" ? 4 : 2);
const [role, , value = ""] = args;

if (role === "serve") serve(value, JSON.parse(await text(process.stdin)));
else if (role === "worker") work(Number(value));
else {
  console.error("Usage: tolmira-sidecar serve --socket <path>");
  process.exitCode = 2;
}
