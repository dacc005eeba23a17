// The stand-in providers, with the longest WAV and the largest Lyria answer as their next answers.
import { randomBytes } from "node:crypto";
import { waveBytes } from "../../../main/inference/testing/wave-bytes";
import { CloudStandIn } from "../../../platform/cloud/cloud";
import { MIB } from "../../../shared/byte-units";

const ANSWERS = 40;

/**
 * In base64 this becomes 134,216,364 characters, 1,364 short of 128 MiB. The first three bytes are
 * those that open an MP3 file's ID3 tag.
 */
const audio = randomBytes(96 * MIB - 1024).fill("ID3", 0, 3);
const content = [
  { type: "text", text: "Lyrics that don’t fit one byte a letter" },
  { type: "audio", mime_type: "audio/mpeg", data: audio.toString("base64") },
];
const lyria = { status: "completed", steps: [{ type: "model_output", content }] };
const bodies = {
  result: waveBytes(380 * 44_100),
  interaction: Buffer.from(JSON.stringify(lyria)),
};

const cloud = await CloudStandIn.start();
// Both bodies are built once and shared by all 40 answers of their kind.
for (let count = 0; count < ANSWERS; count++) {
  cloud.next("result", { answer: { status: 200, body: bodies.result } });
  cloud.next("interaction", { answer: { status: 200, body: bodies.interaction } });
}
process.send?.(cloud.env);
// The channel to the parent closes when the parent ends, and this process goes with it.
process.on("disconnect", () => process.exit());
