import { useEffect, useMemo, useRef, useState } from "react";
import { apiDeleteSongAudioInput } from "../../../api/song-requests";
import { useLatest } from "../../../ui/use-latest";
import type { ImportedAudioInput, SongComposerDraft } from "../song-draft";
import {
  type ImportRun,
  importSongAudioInputFile,
  requestSampleAudioInput,
  type SongAudioImportPhase,
  songAudioImportErrorMessage,
  songAudioSelectionErrorMessage,
} from "./audio-import";
import type { SamplePick } from "./sample-picker-slot";

export type SongAudioInputState =
  | { status: "empty" }
  | { status: "importing"; displayName: string; phase: SongAudioImportPhase }
  | { status: "ready"; input: ImportedAudioInput; replacementError?: string }
  | { status: "error"; message: string };

export type AudioInput = ReturnType<typeof useAudioInput>;
type DraftInput = SongComposerDraft["audioInput"] | undefined;

const DEFAULT_STRENGTH = 0.5;

/** The sound that a song is to follow. The answer stays the same object while it says the same. */
export function useAudioInput(
  initial: DraftInput,
  /** Gets null when the user clears the input, or calls off its import. */
  onChange: (input: ImportedAudioInput | null) => void,
) {
  const [state, setState] = useState(() => stateOf(initial));
  const [strength, setStrength] = useState(initial?.strength ?? DEFAULT_STRENGTH);
  const now = useLatest({ state, onChange });
  /** Aborted by whatever overtakes its work. Null once the composer is gone. */
  const run = useRef<AbortController>(null);

  useEffect(() => {
    run.current = new AbortController();
    return () => {
      run.current?.abort();
      run.current = null;
    };
  }, []);

  const actions = useMemo(() => {
    function beginRun() {
      run.current?.abort();
      run.current = new AbortController();
      return run.current.signal;
    }

    async function runImport(
      displayName: string,
      phase: SongAudioImportPhase,
      work: (run: ImportRun) => Promise<ImportedAudioInput>,
    ) {
      const before = now.current.state;
      const signal = beginRun();
      const onPhase = (next: SongAudioImportPhase) => {
        if (!signal.aborted) setState({ status: "importing", displayName, phase: next });
      };
      onPhase(phase);
      try {
        const input = await work({ signal, onPhase });
        if (signal.aborted) return retire({ status: "ready", input });
        retire(before);
        setState({ status: "ready", input });
        now.current.onChange(input);
      } catch (error) {
        if (!signal.aborted)
          setState(failed(before, songAudioImportErrorMessage(error, displayName)));
      }
    }

    return {
      async chooseFile() {
        const selection = await window.electronAPI
          ?.selectSongAudioInput?.()
          .catch((error: unknown) => {
            setState((old) => failed(old, songAudioSelectionErrorMessage(error)));
          });
        if (!selection || !run.current) return;
        await runImport(selection.displayName, "reading", (begun) =>
          importSongAudioInputFile(selection, begun),
        );
      },

      chooseSample: (pick: SamplePick) =>
        runImport(pick.title, "copying", (begun) => requestSampleAudioInput(pick, begun)),

      /** Also cancels an import. */
      clear() {
        beginRun();
        retire(now.current.state);
        setState({ status: "empty" });
        now.current.onChange(null);
      },

      /** Takes over a variation's input, or its lack of one. */
      adopt(input: DraftInput) {
        beginRun();
        setState(stateOf(input));
        if (input) setStrength(input.strength);
      },
    };
  }, [now]);

  return useMemo(
    () => ({
      state,
      strength,
      setStrength,
      draft: state.status === "ready" ? { ...state.input, strength } : null,
      ...actions,
    }),
    [state, strength, actions],
  );
}

function stateOf(draft: DraftInput): SongAudioInputState {
  if (!draft) return { status: "empty" };
  const { audioInputId, displayName, durationSeconds } = draft;
  return { status: "ready", input: { audioInputId, displayName, durationSeconds } };
}

/** A replacement that fails leaves the earlier input in place. */
function failed(before: SongAudioInputState, message: string): SongAudioInputState {
  return before.status === "ready"
    ? { ...before, replacementError: message }
    : { status: "error", message };
}

/** The host keeps an input that a song uses, and sweeps up one that this doesn't reach. */
function retire(state: SongAudioInputState) {
  if (state.status === "ready") apiDeleteSongAudioInput(state.input.audioInputId).catch(() => {});
}
