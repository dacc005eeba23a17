import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { nativeTheme, safeStorage } from "#desktop";
import { applyAppearance } from "../windows/appearance";
import { deleteApiKey, getApiKey, setApiKey } from "./api-keys";
import { syncPathSync } from "./durable-files";
import {
  closeSettings,
  getSetting,
  initSettings,
  SETTINGS_FILE_NAME,
  setSetting,
  setSettings,
} from "./settings";
import { privateDataHome } from "./testing/private-data-home";

vi.mock("./durable-files", { spy: true });

async function settingsFile() {
  const { userData } = await privateDataHome({});
  return join(userData, SETTINGS_FILE_NAME);
}

function restart() {
  closeSettings();
  return initSettings();
}

describe("the settings file", () => {
  it("refuses to be read before it was opened", () => {
    expect(() => getSetting("appearance")).toThrow(
      "Settings not initialized. Call initSettings() first.",
    );
  });

  it("keeps what was written, and members of other versions, across a restart", async () => {
    const file = await settingsFile();
    writeFileSync(file, '{"fromALaterVersion":1,"appearance":"sepia","instrumentsEnabled":"yes"}');
    await restart();
    setSettings({ cloudGenerationEnabled: true, libraryStorageLocation: "/drive" });
    await restart();

    expect(getSetting("libraryStorageLocation")).toBe("/drive");
    expect(JSON.parse(readFileSync(file, "utf8"))).toMatchObject({
      fromALaterVersion: 1,
      appearance: "system",
      instrumentsEnabled: false,
      cloudGenerationEnabled: true,
      autoplayCompletedGenerations: true,
    });
  });

  it.each(['{"libraryStorageLocation":"/dri', "", "[]"])(
    "fails for good on %j, and leaves it alone",
    async (content) => {
      const file = await settingsFile();
      writeFileSync(file, content);

      await expect(restart()).rejects.toThrow(file);
      expect(readFileSync(file, "utf8")).toBe(content);
      writeFileSync(file, "{}");
      await expect(initSettings()).rejects.toThrow(file);
    },
  );

  it("changes neither file nor memory when a write fails", async () => {
    const file = await settingsFile();
    const before = readFileSync(file, "utf8");
    mkdirSync(`${file}.partial`);

    expect(() => setSetting("activeLibraryStorageLocation", "/drive")).toThrow();
    expect(getSetting("activeLibraryStorageLocation")).toBeNull();
    expect(readFileSync(file, "utf8")).toBe(before);
  });
});

describe("the appearance", () => {
  it("is applied at the start and whenever it is written", async () => {
    await privateDataHome({ appearance: "light" });
    applyAppearance();
    expect(nativeTheme.themeSource).toBe("light");

    setSetting("appearance", "dark");
    setSetting("instrumentsEnabled", true);
    expect(nativeTheme.themeSource).toBe("dark");
  });
});

describe("API keys", () => {
  it("are stored encrypted, each provider apart", async () => {
    const file = await settingsFile();
    setApiKey("stability", "sk-very-secret");
    setApiKey("huggingface", "hf_token");
    deleteApiKey("huggingface");
    deleteApiKey("gemini");
    await restart();

    expect([getApiKey("stability"), getApiKey("huggingface")]).toEqual([
      "sk-very-secret",
      undefined,
    ]);
    const entry = JSON.parse(readFileSync(file, "utf8")).apiKeys.stability;
    expect(Buffer.from(entry, "base64").toString("latin1") + entry).not.toContain("secret");
  });

  it("count as absent, but stay, when they don't decrypt", async () => {
    await privateDataHome({ apiKeys: { gemini: "ZnJvbSBhbm90aGVyIG1hY2hpbmU=" } });
    expect(getApiKey("gemini")).toBeUndefined();
    expect(getSetting("apiKeys")).toHaveProperty("gemini");
  });

  it("are refused without encryption, and the earlier key stays", async () => {
    await privateDataHome();
    setApiKey("gemini", "first");
    const available = vi.spyOn(safeStorage, "isEncryptionAvailable").mockReturnValueOnce(false);
    onTestFinished(() => available.mockRestore());

    expect(() => setApiKey("gemini", "second")).toThrow(
      expect.objectContaining({ code: "encryption_unavailable" }),
    );
    expect(getApiKey("gemini")).toBe("first");
  });
});

it("has synced the file's new name before a write returns", async () => {
  const path = await settingsFile();
  vi.mocked(syncPathSync).mockClear();
  setSetting("appearance", "dark");
  expect(syncPathSync).toHaveBeenLastCalledWith(dirname(path));
});
