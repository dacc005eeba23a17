import { execFileSync } from "node:child_process";
import type { Application } from "./application";

/** The pids of the helper and the ffmpeg that are making a video in this application's home. */
export function audiogramProcesses({ home }: Application) {
  return execFileSync("ps", ["-Awwo", "pid=,args="], { encoding: "utf8" })
    .split("\n")
    .filter((line) => line.includes(home) && line.includes("/.tolmira-audiogram-"))
    .map((line) => ({ pid: Number.parseInt(line, 10), isFfmpeg: line.includes("-nostdin") }));
}

/** Holds a render where it is, by stopping its ffmpeg. The helper still hears its signals. */
export function freezeAudiogramHelper(app: Application) {
  const ffmpeg = audiogramProcesses(app).find(({ isFfmpeg }) => isFfmpeg);
  if (!ffmpeg) throw new Error("No audiogram is being rendered.");
  process.kill(ffmpeg.pid, "SIGSTOP");
}
