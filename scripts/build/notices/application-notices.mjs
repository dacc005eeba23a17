import { execFileSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { FFMPEG, fromRoot, ROOT } from "../locations.mjs";

/** `application-notices.md` with its blanks filled from what this build ships. */
export async function applicationNotices() {
  /** @type {Record<string, string>} */
  const blanks = {
    ffmpeg: ffmpegNotice(),
    models: await modelList(),
    inter: read("node_modules/@fontsource-variable/inter/LICENSE"),
    geist: read("node_modules/@fontsource-variable/geist/LICENSE").split("\n")[0] ?? "",
    rtmidi: rtMidiLicense(),
  };
  return read("scripts/build/notices/application-notices.md").replace(
    /\{\{(\w+)\}\}/g,
    (blank, name) => blanks[name] ?? blank,
  );
}

/** The program itself is asked: its terms depend on how it was built, not on what its package says. */
function ffmpegNotice() {
  if (!existsSync(FFMPEG)) return "This build has no copy of FFmpeg.";
  const ask = (/** @type {string[]} */ ...flags) =>
    execFileSync(FFMPEG, flags, { encoding: "utf8" });
  const [version, ...details] = ask("-version").split("\n");
  const configuration = details.find((line) => line.startsWith("configuration:")) ?? "";
  const options = configuration.split(/\s+/).slice(1);
  const hasX264 = options.includes("--enable-libx264");
  return [
    "Exports and audiograms are converted by a copy of FFmpeg, which runs as a program of its own.",
    "",
    `- ${version}`,
    `- Configuration: ${options.map((option) => `\`${option}\``).join(" ") || "default"}`,
    "- Source: https://ffmpeg.org/download.html",
    ...(hasX264
      ? [
          "- It contains x264, under the GNU General Public License, version 2 or later: https://www.videolan.org/developers/x264.html",
        ]
      : []),
    "",
    "The program states its terms as follows.",
    "",
    ask("-hide_banner", "-L"),
  ].join("\n");
}

async function modelList() {
  const { build } = await import("esbuild");
  const { outputFiles } = await build({
    absWorkingDir: ROOT,
    entryPoints: ["main/models/catalog.ts"],
    bundle: true,
    format: "esm",
    platform: "node",
    write: false,
  });
  /** @type {typeof import("../../../main/models/catalog")} */
  const { CATALOG } = await import(
    `data:text/javascript,${encodeURIComponent(outputFiles[0]?.text ?? "")}`
  );
  return CATALOG.map(({ name, licenseName, licenseUrl, termsUrls }) => {
    const links = new Set([licenseUrl, ...termsUrls]);
    return `- ${name}: ${licenseName} · ${[...links].join(" · ")}`;
  }).join("\n");
}

/** Its terms stand only at the head of its source. */
function rtMidiLicense() {
  const header = read("node_modules/@julusian/midi/vendor/rtmidi/RtMidi.h");
  const license = /Copyright \(c\).*?(?=\*\/)/s.exec(header)?.[0];
  if (!license) throw new Error("No license text was found for RtMidi.");
  return license;
}

function read(/** @type {string} */ path) {
  return readFileSync(fromRoot(path), "utf8");
}
