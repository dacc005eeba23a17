import { execFileSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import {
  EDITOR_SPIKE_SOURCE_FRAME_COUNT,
  EDITOR_SPIKE_SOURCE_SAMPLE_RATE,
} from "../../shared/editor-spike";
import { createPcm16WaveHeader } from "../../shared/wave-header";
import { temporaryFolder } from "../setup/temporary-folder";
import { type HostOptions, HostProcess, userDataOf } from "./host-process";

/** Starts the built application for a self-test, as whoever ships it would. */
export class SelfTestHarness {
  /** The user's home, in which a run has no business. */
  readonly home = temporaryFolder();
  readonly tempRoot = temporaryFolder();
  readonly userData = userDataOf(this.tempRoot);
  readonly hfToken = `hf_${randomBytes(17).toString("hex")}`;
  readonly #marker = randomBytes(16).toString("hex");
  #host: HostProcess | undefined;

  releaseSmoke(options?: HostOptions) {
    return this.#run("release-smoke", { hfToken: this.hfToken }, options);
  }

  editorSpike({ frameCount = EDITOR_SPIKE_SOURCE_FRAME_COUNT } = {}) {
    const audioPath = join(this.tempRoot, "fixture.wav");
    writeFileSync(audioPath, fadingTone(frameCount), { mode: 0o600 });
    return this.#run("editor-spike", { audioPath });
  }

  /** Asks the run to end, by default as soon as it has started its browser. */
  async callOff(isTime = () => this.#hasBrowser) {
    await this.#host?.until("the moment to call it off", isTime);
    this.#host?.signal("SIGTERM");
  }

  get #hasBrowser() {
    return this.markedProcesses().some((line) => line.includes(`-marker=${this.#marker}`));
  }

  /** The command lines of the run's processes that are alive now. */
  markedProcesses() {
    return commandLines().filter((line) => line.includes(this.#marker));
  }

  filesWithToken() {
    return [this.home, this.tempRoot]
      .flatMap((folder) => readdirSync(folder, { recursive: true, withFileTypes: true }))
      .filter((entry) => entry.isFile())
      .map(({ parentPath, name }) => join(parentPath, name))
      .filter((path) => readFileSync(path).includes(this.hfToken));
  }

  async #run(mode: string, members: object, { args = [], ...options }: HostOptions = {}) {
    const { tempRoot } = this;
    const inputPath = join(tempRoot, "input.json");
    const resultPath = join(tempRoot, "results", "result.json");
    const input = { ...members, processMarker: this.#marker, tempRoot, resultPath };
    writeFileSync(inputPath, JSON.stringify(input), { mode: 0o600 });

    const switches = [`--${mode}-input`, inputPath, `--tolmira-${mode}-marker`, this.#marker];
    const host = new HostProcess(this.home, { ...options, args: [...switches, ...args] });
    this.#host = host;
    onTestFinished(() => {
      host.signal("SIGKILL");
      // Shown only for a test that has failed.
      console.info(host.output);
    });
    const status = await host.exited;
    const result = existsSync(resultPath) ? JSON.parse(readFileSync(resultPath, "utf8")) : null;
    return { status, result, output: host.output };
  }
}

function fadingTone(frameCount: number) {
  const rate = EDITOR_SPIKE_SOURCE_SAMPLE_RATE;
  const samples = Int16Array.from(
    { length: frameCount },
    (_, frame) => 12_000 * (1 - frame / frameCount) * Math.sin((2 * Math.PI * 440 * frame) / rate),
  );
  return Buffer.concat([createPcm16WaveHeader(rate, 1, frameCount), Buffer.from(samples.buffer)]);
}

/** A small Linux has no `ps`. */
function commandLines() {
  if (process.platform !== "linux") {
    return execFileSync("ps", ["-axww", "-o", "command="], { encoding: "utf8" }).split("\n");
  }
  return readdirSync("/proc").flatMap((entry) => {
    try {
      return readFileSync(`/proc/${entry}/cmdline`, "utf8").replaceAll("\0", " ");
    } catch {
      // No process, or one that has just ended.
      return [];
    }
  });
}
