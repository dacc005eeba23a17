/*
 * Tests the audiogram exporter from the request to the finished file. Some tests run the real
 * helper and decode its video; the others install a shell script in its place, whose render and
 * inspect commands can be made to fail, stall or print odd output. setUp() puts a file at the
 * chosen path beforehand, so a test can tell whether a failed or cancelled export left it alone. A
 * test installs its helper before it runs an export.
 */
import { cpSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, it, vi } from "vitest";
import { runFfmpeg } from "../../../platform/ffmpeg/ffmpeg";
import type { AudiogramExportProgress } from "../../../shared/exports";
import { resourcePath } from "../../frame/application-paths";
import { installAudioHelper } from "../../frame/testing/audio-helpers";
import { waveBytes } from "../../inference/testing/wave-bytes";
import { exportLibrary } from "../testing/export-library";
import { AudiogramExporter } from "./audiogram-exporter";

// Runs once as the module loads, so the fonts are in the resource folder before the real helper
// renders.
cpSync("node_modules/@fontsource-variable/geist/files", resourcePath("audiogram", "fonts"), {
  recursive: true,
});

/**
 * Both ends are the same green, written in different letter case, so the background has one colour
 * wherever a pixel is read.
 */
const DESIGN = {
  aspect: "square",
  palette: { start: "#00C950", end: "#00c950" },
  title: "Night Drive",
  subtitle: "",
};

/** Of the usual item, which lasts 50 ms. */
const INSPECTION = {
  ok: true,
  videoTrackCount: 1,
  audioTrackCount: 1,
  videoCodec: "h264",
  audioCodec: "aac",
  width: 1080,
  height: 1080,
  audioStartSeconds: 0,
  durationSeconds: 0.08,
  videoDurationSeconds: 0.067,
  audioDurationSeconds: 0.05,
  audioSampleRate: 48_000,
  audioChannelCount: 2,
  audioBitRate: 1,
};

/**
 * Runs in the fake helper, where $2 is the path of a file that mentions the partial output. The
 * script finds that name in it and writes the video beside it. The backslash before ${ keeps the
 * expansion for the shell.
 */
const WRITE_VIDEO = `echo video >"\${2%/*}/$(grep -o '[0-9a-f-]*\\.partial' "$2")"`;
const inspects = (change = {}) => `echo '${JSON.stringify({ ...INSPECTION, ...change })}'`;
/**
 * The single quotes belong to the result, which goes straight into a shell command. The usual item
 * of 50 ms fills 1.5 frames at 30 a second, hence a total of 2.
 */
const progressLine = (completedFrames: number, totalFrames = 2) =>
  `'${JSON.stringify({ type: "progress", phase: "render", completedFrames, totalFrames })}'`;

function fakeHelper({ render = WRITE_VIDEO, inspect = inspects() }) {
  installAudioHelper("audiogram-export", `if [ $1 = render ]; then ${render}; else ${inspect}; fi`);
}

async function setUp(itemOptions = {}) {
  const world = await exportLibrary();
  const item = world.addItem("Take", itemOptions);
  const exporter = new AudiogramExporter(world.library);
  const path = join(world.folder, "Video.mp4");
  writeFileSync(path, "precious");
  const request = { ...item.ids, ...DESIGN };
  const onProgress = vi.fn<(progress: AudiogramExportProgress) => void>();
  const run = (change = {}) =>
    exporter.export({ ...request, ...change }, async () => path, onProgress);
  // The listing also shows that no partial file stayed behind in the user's folder.
  function expectUntouched() {
    expect(world.listFolder()).toEqual(["Video.mp4"]);
    expect(readFileSync(path, "utf8")).toBe("precious");
  }
  return { ...world, item, exporter, path, request, onProgress, run, expectUntouched };
}

it("renders the trim range with the real helper: colour, bars, playhead and level", async () => {
  // Mono: a second that is cut away, a loud one, a silent one.
  const samples = Int16Array.from({ length: 132_300 }, (_, frame) =>
    frame >= 44_100 && frame < 88_200 ? 30_000 * Math.sin(frame / 20) : 0,
  );
  const { path, run, listFolder } = await setUp({
    wave: waveBytes(samples, { channelCount: 1 }),
    trim: { startFrame: 44_100, endFrame: 132_300 },
  });
  installAudioHelper("audiogram-export");
  expect(await run()).toEqual({ status: "exported", fileName: "Video.mp4" });
  expect(listFolder()).toEqual(["Video.mp4"]);
  expect(statSync(path).mode & 0o777).toBe(0o600);

  const decode = (...args: string[]) => runFfmpeg(["-i", `file:${path}`, ...args, "pipe:1"]);
  // Frame 15 at 30 frames a second is 0.5 s into the two seconds kept by the trim, so a quarter of
  // the bars has been played.
  const toRgb = "select=eq(n\\,15),scale=in_color_matrix=bt709,format=rgb24";
  const frame = await decode("-vf", toRgb, "-frames:v", "1", "-f", "rawvideo");
  // A pixel takes three bytes in rgb24, and a row has 1080 pixels.
  const pixel = (x: number, y: number) => [...frame.subarray((y * 1080 + x) * 3).subarray(0, 3)];
  // A precision of -1 allows a difference of less than 5, which leaves room for what the video
  // codec does to colours.
  const green = [0, 201, 80].map((value) => expect.closeTo(value, -1));
  /** How much white lies on the green, judged by brightness. */
  function whiteness(x: number, y: number) {
    const [red = 0, greens = 0, blue = 0] = pixel(x, y);
    // The green has a brightness of about 149.5 and white has 255, which is 105.5 more, so green
    // gives 0 and white 1.
    return (0.2126 * red + 0.7152 * greens + 0.0722 * blue - 149.5) / 105.5;
  }
  // The middle of a bar: 91 bars share 548 pixels, with 90 gaps of 4 between them, which makes the
  // 908 pixels between margins of 86. Bar 10 is at x 189, left of the playhead at 313; bar 35 is
  // at 439, still in the loud second; bar 70 falls in the silent one.
  const barX = (bar: number) => Math.floor(86 + bar * (548 / 91 + 4) + 3);
  expect(pixel(20, 20)).toEqual(green);
  expect(whiteness(barX(10), 780), "a played bar").toBeGreaterThan(0.85);
  expect(whiteness(barX(35), 780), "a bar to come").toBeCloseTo(0.35, 0.7);
  expect(pixel(barX(70), 780), "above a silent bar").toEqual(green);
  expect(whiteness(86 + 908 / 4, 753), "the playhead").toBeGreaterThan(0.8);

  // The copy gives the samples a buffer of their own that starts at 0; a Buffer's may be larger
  // and start elsewhere. At 48 kHz in stereo a second is 96,000 values, so the first range lies
  // near 0.25 s, in the loud part, and the second near 1.3 s, in the silent part.
  const sound = new Int16Array(Uint8Array.from(await decode("-f", "s16le")).buffer);
  expect(Math.max(...sound.subarray(20_000, 30_000)) / 30_000).toBeCloseTo(1, 1);
  expect(Math.max(...sound.subarray(120_000, 130_000))).toBeLessThan(50);
});

// At 44,100 Hz a video frame lasts 1,470 audio frames. The trims are far shorter than one video
// frame, and just longer than one.
it.each([1, 1471])(
  "makes a video that passes its inspection of a trim of %i frames",
  async (end) => {
    const { run } = await setUp({ trim: { startFrame: 0, endFrame: end } });
    installAudioHelper("audiogram-export");
    expect(await run({ aspect: "vertical" })).toMatchObject({ status: "exported" });
  },
);

it("reports its phases, and of the helper's lines only true progress", async () => {
  const { run, onProgress } = await setUp();
  // Refused are a count beyond the total, a total other than 2, JSON that isn't an object and an
  // overlong line. The last true line has no line end and must still be reported.
  const lines = [progressLine(1), progressLine(3), progressLine(1, 9), "null", "x".repeat(4096)];
  const render = `printf '%s\\r\\n' ${lines.join(" ")}; printf %s ${progressLine(2)}`;
  fakeHelper({ render: `${render}; ${WRITE_VIDEO}` });
  await run();
  expect(onProgress.mock.calls.map(([it]) => `${it.phase} ${it.completedFrames}`)).toEqual([
    "preparation 0",
    "render 1",
    "render 2",
    "finalization 2",
  ]);
});

// The helper may fail with a message, flood its output, succeed without writing a file, or
// describe a video that doesn't match. The cases with "sleep 600" and "yes" would outlast the test
// if the exporter waited for them to end.
it.each([
  { render: "echo ' no fonts ' >&2; exit 1", message: /^Audiogram helper failed: no fonts$/ },
  { render: "printf %5000s; sleep 600", message: /^Audiogram helper failed$/ },
  { render: "true", message: /ENOENT/ },
  { inspect: "yes", message: /^Audiogram inspection failed: $/ },
  { inspect: "echo what", message: /JSON/ },
  { inspect: inspects({ audioChannelCount: 1 }), message: /failed media validation/ },
  { inspect: inspects({ durationSeconds: 0.09 }), message: /failed media validation/ },
  { inspect: inspects({ audioStartSeconds: null }), message: /failed media validation/ },
])("leaves what was there when the helper fails with $message", async ({ message, ...helper }) => {
  const { run, expectUntouched } = await setUp();
  fakeHelper(helper);
  await expect(run()).rejects.toThrow(message);
  expectUntouched();
});

// A blank title counts as missing though an empty subtitle is allowed, and an unknown palette key
// is an error, not ignored.
it.each([
  [{ title: " " }, "Audiogram title is required"],
  [{ title: "🎹".repeat(81) }, "Audiogram title is invalid"],
  [{ subtitle: "a\tb" }, "Audiogram subtitle is invalid"],
  [{ palette: { ...DESIGN.palette, middle: "#000000" } }, "Audiogram palette is invalid"],
  [{ projectKind: "tone" }, "Audiogram variation type is invalid"],
])("refuses %o", async (change, message) => {
  await expect((await setUp()).run(change)).rejects.toThrow(message);
});

it("looks at the take again after the dialog", async () => {
  const { exporter, request, item, path, onProgress } = await setUp();
  async function choose() {
    // The take disappears while the dialog is open, so a check made before the dialog alone would
    // miss it.
    item.project.variations = [];
    return path;
  }
  await expect(exporter.export(request, choose, onProgress)).rejects.toThrow("variation not found");
});

it.each(["preparation", "render", "finalization"])("can be cancelled in its %s", async (phase) => {
  const { exporter, run, onProgress, expectUntouched } = await setUp();
  // This helper still writes while it ends, which must be over before its folder is removed.
  const lingers = `trap 'sleep 0.1; mkdir -p "\${2%/*}"; exit' TERM; echo ${progressLine(1)}; sleep 600 & wait`;
  // The sleep runs in the background because a shell handles a trapped signal during wait, but not
  // until a foreground command has ended.
  fakeHelper(phase === "render" ? { render: lingers } : {});
  let cancelled: Promise<boolean> | undefined;
  onProgress.mockImplementation((progress) => {
    if (progress.phase === phase) cancelled = exporter.cancel();
  });
  expect(await run()).toEqual({ status: "cancelled" });
  expect(await cancelled).toBe(true);
  expectUntouched();

  // A cancelled export must leave the exporter ready for the next one, and cancelling with nothing
  // active answers false.
  fakeHelper({});
  onProgress.mockReset();
  expect(await run()).toMatchObject({ status: "exported" });
  expect(await exporter.cancel()).toBe(false);
});

it("runs one export at a time, and doesn't let its dialog hold up a quit", async () => {
  const { exporter, request, run, onProgress } = await setUp();
  // This dialog never answers, so the shutdown alone can end the export.
  const choose = vi.fn(() => new Promise<null>(() => {}));
  const waiting = exporter.export(request, choose, onProgress);
  await expect(run()).rejects.toThrow("An audiogram export is already active");
  // Waits until the dialog is open, so that the shutdown meets an export that is held up there.
  await expect.poll(() => choose).toHaveBeenCalled();
  await exporter.shutdown();
  expect(await waiting).toEqual({ status: "cancelled" });
  await expect(run()).rejects.toThrow("Audiogram exports are shutting down");
});
