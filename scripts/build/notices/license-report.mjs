import { readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { fromRoot, ROOT } from "../locations.mjs";

const LICENSE_FILE = /^(licen[cs]e|copying)([-.]|$)/i;
const NOTICE_FILE = /^notice(\.|$)/i;

/**
 * For packages that are published without a licence file. Each stands for the versions that it
 * names, so a new version fails the build until somebody has looked at it. What was reviewed is the
 * release in the registry: none of them says from which commit it was made.
 */
const REVIEWED_FALLBACKS = [
  { packages: /^drizzle-orm@0\.45\.4$/, text: "scripts/build/notices/texts/Apache-2.0.txt" },
  { packages: /^gearhash-jit@1\.0\.2$/, text: "scripts/build/notices/texts/MIT.txt" },
  { packages: /^@napi-rs\/canvas-.+@1\.2\.1$/, text: "node_modules/@napi-rs/canvas/LICENSE" },
  // Whatever their manifests declare, the programs are built with --enable-gpl --enable-version3.
  {
    packages: /^@ffmpeg-installer\/(linux|darwin)-.+@4\.1\.[0-5]$/,
    text: "scripts/build/notices/texts/GPL-3.0.txt",
  },
];

/**
 * The folders of the packages that these files belong to. Our own files belong to none.
 * @param {string[]} files
 */
export function packagesOf(files) {
  const folders = files.map((file) =>
    /node_modules\/(.*\/node_modules\/)?(@[^/]+\/)?[^/]+/.exec(file),
  );
  return [...new Set(folders.flatMap((folder) => folder?.[0] ?? []))];
}

/**
 * Throws, with their names, when packages have no licence text.
 * @param {string[]} folders
 */
export function licenseReport(folders, root = ROOT) {
  const packages = [...new Set(folders)]
    .map((folder) => readPackage(folder, root))
    .sort((a, b) => a.name.localeCompare(b.name, "en") || a.folder.localeCompare(b.folder, "en"));
  const without = packages.filter(({ texts }) => texts.length === 0).map(({ id }) => id);
  if (without.length > 0) {
    throw new Error(
      `No license text was found for ${without.join(", ")}. Review its terms, and add a fallback in scripts/build/notices/license-report.mjs.`,
    );
  }

  return [
    "TOLMIRA PRODUCTION DEPENDENCY LICENSES",
    "",
    "Dependency closure: npm run build",
    `Installed package instances: ${packages.length}`,
    "",
    "This report holds the license text of every package that this build ships, whole or in part.",
    "Only the reviewed fallbacks named in it, each for an exact release, stand in for a missing license file.",
    "",
    ...packages.flatMap(({ id, folder, license, texts }) => [
      "=".repeat(80),
      `Package: ${id}`,
      `Installed path: ${folder}`,
      `Declared license: ${license}`,
      "",
      ...texts.flatMap(({ source, text }) => [
        `Text source: ${source}`,
        "-".repeat(80),
        text.replaceAll("\r\n", "\n").trimEnd(),
        "",
      ]),
    ]),
  ].join("\n");
}

function readPackage(/** @type {string} */ folder, /** @type {string} */ root) {
  const read = (/** @type {string} */ file) => readFileSync(resolve(root, folder, file), "utf8");
  /** @type {{ name: string, version: string, license?: string }} */
  const { name, version, license = "not declared" } = JSON.parse(read("package.json"));
  const id = `${name}@${version}`;
  const files = readdirSync(join(root, folder), { withFileTypes: true }).filter((it) =>
    it.isFile(),
  );
  const textsOf = (/** @type {RegExp} */ pattern) =>
    files
      .filter((file) => pattern.test(file.name))
      .map((file) => ({ source: `package file ${file.name}`, text: read(file.name) }))
      .filter(({ text }) => text.trim() !== "");

  const texts = textsOf(LICENSE_FILE);
  const fallback = REVIEWED_FALLBACKS.find(({ packages }) => packages.test(id));
  if (texts.length === 0 && fallback) {
    texts.push({
      source: `reviewed fallback\nReviewed upstream source: https://www.npmjs.com/package/${name}/v/${version}`,
      text: read(fromRoot(fallback.text)),
    });
  }
  // A notice goes with a licence, and doesn't stand in for one.
  if (texts.length > 0) texts.push(...textsOf(NOTICE_FILE));
  return { name, id, folder, license, texts };
}
