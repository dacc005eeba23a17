/** A sound status of a Jam session, as a helper reports it. */
export function jamStatus(change: object = {}) {
  return {
    sessionId: "session",
    status: "running",
    sampleRate: 48_000,
    channels: 2,
    outputDevice: null,
    metrics: {
      transformerMs: 1,
      totalMs: 2,
      bufferAvailable: 3,
      bufferCapacity: 4,
      droppedFrames: 0,
    },
    transport: "playing",
    activeNotes: [],
    audioLevels: { left: 0, right: 1 },
    midiSources: [],
    selectedMidiSourceId: null,
    instrumentId: "jam",
    mode: "jam",
    prompt: { kind: "text", status: "ready", revision: 0 },
    ...change,
  };
}
