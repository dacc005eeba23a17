class FakeNode {
  output: FakeNode | undefined;
  readonly gain = { value: 1 };
  readonly pan = { value: 0 };

  connect(output: FakeNode) {
    this.output = output;
    return output;
  }

  disconnect() {
    this.output = undefined;
  }
}

class FakeSource extends FakeNode {
  started: number[] | undefined;
  loop = false;
  loopStart = 0;
  loopEnd = 0;

  start(...times: number[]) {
    this.started = times;
  }

  stop() {
    this.started = undefined;
  }

  /** All gains between this source and the speakers. */
  get level() {
    let level = 1;
    for (let node = this.output; node; node = node.output) level *= node.gain.value;
    return level;
  }
}

/** A context whose clock the test moves, and which decodes anything to ten seconds. */
export function fakeAudioContext() {
  const sources: FakeSource[] = [];
  const fake = {
    currentTime: 100,
    sampleRate: 48_000,
    state: "running",
    destination: new FakeNode(),
    resume: async () => {},
    decodeAudioData: async () => ({ sampleRate: 48_000, length: 480_000 }),
    createGain: () => new FakeNode(),
    createStereoPanner: () => new FakeNode(),
    createBufferSource() {
      const source = new FakeSource();
      sources.push(source);
      return source;
    },
  };
  return {
    context: fake as unknown as AudioContext,
    sounding: () => sources.filter(({ started }) => started),
    advance(seconds: number) {
      fake.currentTime += seconds;
    },
  };
}
