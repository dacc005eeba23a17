// A harness starts the application in a throw-away profile, and gets one result file and an exit
// status. This is loaded before the folders are moved, so it imports nothing that would use them.
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { app } from "#desktop";
import { errorMessage } from "../shared/errors";
import {
  type EditorSpikeInput,
  type ReleaseSmokeInput,
  readEditorSpikeInput,
  readReleaseSmokeInput,
} from "./self-tests/private-input";
import type { SelfTest } from "./self-tests/self-test";
import {
  type IsolatedProfilePaths,
  initializeAutomatedTestProfile,
  initializeOnboardingTestProfile,
} from "./storage/isolated-profile";

type AutomatedRunInput = ReleaseSmokeInput | EditorSpikeInput;

const MAX_ERROR_LENGTH = 2000;

const MODES = [
  {
    inputSwitch: "release-smoke-input",
    markerSwitch: "tolmira-release-smoke-marker",
    markerVariable: "TOLMIRA_RELEASE_SMOKE_MARKER",
    readInput: readReleaseSmokeInput,
  },
  {
    inputSwitch: "editor-spike-input",
    markerSwitch: "tolmira-editor-spike-marker",
    markerVariable: "TOLMIRA_EDITOR_SPIKE_MARKER",
    readInput: readEditorSpikeInput,
  },
];

/** Moves the application into the profile that its switches ask for, or throws why it can't. */
export function applyTestSwitches(argv: string[]): AutomatedRun | undefined {
  const [mode, otherMode] = MODES.filter(({ inputSwitch }) => argv.includes(`--${inputSwitch}`));
  if (otherMode) throw new Error("Release smoke and editor spike modes are mutually exclusive");
  const onboardingRoot = switchValue(argv, "onboarding-test-root");
  if (!mode) {
    if (onboardingRoot === undefined) return undefined;
    moveInto(initializeOnboardingTestProfile(onboardingRoot, app.getAppPath(), app.isPackaged));
    return undefined;
  }

  const input = mode.readInput(switchValue(argv, mode.inputSwitch) ?? "");
  if (switchValue(argv, mode.markerSwitch) !== input.processMarker) {
    throw new Error("Automated test process marker does not match its private input");
  }
  // By the marker the harness finds whatever a run leaves behind.
  process.env[mode.markerVariable] = input.processMarker;
  app.commandLine.appendSwitch(mode.markerSwitch, input.processMarker);
  mkdirSync(input.tempRoot, { recursive: true, mode: 0o700 });
  moveInto(initializeAutomatedTestProfile(input.tempRoot));
  if (onboardingRoot !== undefined) {
    throw new Error("Onboarding test and automated test modes cannot be combined.");
  }
  return new AutomatedRun(input);
}

export class AutomatedRun {
  readonly #input: AutomatedRunInput;
  #hasVerdict = false;

  constructor(input: AutomatedRunInput) {
    this.#input = input;
  }

  async loadSelfTest(): Promise<SelfTest> {
    const input = this.#input;
    return "hfToken" in input
      ? (await import("./self-tests/release-smoke")).releaseSmokeTest(input.hfToken)
      : (await import("./self-tests/editor-spike/editor-spike")).editorSpikeTest(input.audioPath);
  }

  /** Writes the result and ends the process, as `fail` does. Shut the application down first. */
  pass(findings: object) {
    app.exit(this.#writeResult({ ok: true, ...findings }) ? 0 : 1);
  }

  fail(error: unknown) {
    this.#writeResult({ ok: false, error: this.#sanitized(error) });
    app.exit(1);
  }

  /** For the end of the process: a quit before the start-up began must not look like a pass. */
  failUnlessFinished() {
    if (this.#hasVerdict) return;
    this.#writeResult({ ok: false, error: "Tolmira ended before the run had finished" });
    process.exitCode = 1;
  }

  #writeResult(output: object) {
    this.#hasVerdict = true;
    const { resultPath } = this.#input;
    try {
      mkdirSync(dirname(resultPath), { recursive: true, mode: 0o700 });
      writeFileSync(resultPath, `${JSON.stringify(output)}\n`, { mode: 0o600 });
      return true;
    } catch (error) {
      console.error(`The result of the run could not be written: ${this.#sanitized(error)}`);
      return false;
    }
  }

  #sanitized(error: unknown) {
    const input = this.#input;
    let text = errorMessage(error).replaceAll(input.tempRoot, "[temp-root]");
    if ("hfToken" in input) text = text.replaceAll(input.hfToken, "[redacted-token]");
    return text.slice(0, MAX_ERROR_LENGTH);
  }
}

/** The argument after the switch. Without the switch there is none; at the very end it is empty. */
function switchValue(argv: string[], name: string) {
  const index = argv.indexOf(`--${name}`);
  return index < 0 ? undefined : (argv[index + 1] ?? "");
}

function moveInto({ userData, downloads }: IsolatedProfilePaths) {
  app.setPath("userData", userData);
  app.setPath("sessionData", userData);
  app.setPath("downloads", downloads);
}
