import { writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { VERSION } from "./locations.mjs";

/** @typedef {Record<string, string | true | string[]>} Properties */

/**
 * Tells macOS what an application bundle is, beside what goes for each.
 * @param {string} executable
 * @param {Properties} properties
 */
export function writeInfoPlist(executable, properties) {
  const contents = join(executable, "../..");
  /** @type {Properties} */
  const all = {
    CFBundleExecutable: basename(executable),
    CFBundleInfoDictionaryVersion: "6.0",
    CFBundleName: basename(join(contents, ".."), ".app"),
    CFBundlePackageType: "APPL",
    CFBundleShortVersionString: VERSION,
    CFBundleVersion: VERSION,
    // The executable is a script. Without this, it passes for an Intel program that needs Rosetta.
    LSArchitecturePriority: ["arm64", "x86_64"],
    ...properties,
  };
  const lines = [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">',
    '<plist version="1.0"><dict>',
    ...Object.entries(all).map(([key, value]) => `<key>${key}</key>${element(value)}`),
    "</dict></plist>",
  ];
  writeFileSync(join(contents, "Info.plist"), `${lines.join("\n")}\n`);
}

/** @returns {string} */
function element(/** @type {string | true | string[]} */ value) {
  if (value === true) return "<true/>";
  if (typeof value === "string") return `<string>${value}</string>`;
  return `<array>${value.map(element).join("")}</array>`;
}
