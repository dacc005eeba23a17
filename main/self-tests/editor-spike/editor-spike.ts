/*
 * Bundles the trim editor's check into one self-test: the page to open, a router that hands out a
 * single audio file and its waveform peaks, and a verify step. Verify takes the live main window
 * and runs the gesture script against it. No sidecar is asked for, and a missing window or an
 * unmet expectation comes out as a rejected promise.
 */
import { promisify } from "node:util";
import { type Response, Router } from "express";
import { EDITOR_SPIKE_PATH } from "../../../shared/editor-spike";
import { trackedAsyncHandler } from "../../frame/api-activity";
import { liveMainWindow } from "../../frame/application-state";
import { readWaveMetadata } from "../../inference/artifacts/wave-files";
import {
  ensureWaveformPeaks,
  waveformPeaksPathForAudio,
} from "../../inference/peaks/waveform-peaks";
import type { SelfTest } from "../self-test";
import { verifyPackagedEditorSpike } from "./script";

/** The editor's self-test: the trim editor on a fixture, driven by real mouse and key events. */
export function editorSpikeTest(audioPath: string): SelfTest {
  return {
    name: "editor-spike",
    needsSidecar: false,
    pagePath: EDITOR_SPIKE_PATH,
    routers: { "/api/editor-spike": fixtureRouter(audioPath) },
    async verify() {
      const window = liveMainWindow();
      if (!window) throw new Error("Packaged editor-spike window is unavailable");
      return { renderer: await verifyPackagedEditorSpike(window) };
    },
  };
}

function fixtureRouter(audioPath: string) {
  return Router()
    .get(
      "/audio",
      trackedAsyncHandler((_request, response) => sendFile(response, audioPath, "audio/wav")),
    )
    .get(
      "/peaks",
      trackedAsyncHandler(async (_request, response) => {
        const peaksPath = waveformPeaksPathForAudio(audioPath);
        // Awaited before sending, because the peaks file is what the next line reads from disk.
        await ensureWaveformPeaks(audioPath, peaksPath, readWaveMetadata(audioPath));
        await sendFile(response, peaksPath, "application/octet-stream");
      }),
    );
}

function sendFile(response: Response, path: string, type: string) {
  // The harness may keep its root in a hidden folder.
  const options = { dotfiles: "allow", headers: { "Content-Type": type } } as const;
  // Settles when the transfer ends or fails, so the handler can await it. Without a root option
  // Express wants an absolute path, so audioPath must be one.
  return promisify((done: (error?: Error) => void) => response.sendFile(path, options, done))();
}
