/*
 * Drives the settings routes through a served router and checks both the answers and what is
 * stored. One group uses the whole settings router with its default provider accounts; the other
 * gives the cloud router mocked accounts, so that a key check can succeed or fail on demand. The
 * private data home and the theme are set up before each test.
 */
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { safeStorage } from "#desktop";
import { useTestDatabase } from "../db/testing/test-database";
import { ServiceError } from "../frame/service-error";
import type { CloudAccounts } from "../inference/cloud-accounts";
import { readAppPreferences } from "../services/app-preferences";
import { initializeAppTheme } from "../services/app-theme";
import { getApiKey, setApiKey } from "../storage/api-keys";
import { privateDataHome } from "../storage/testing/private-data-home";
import { settingsRouter } from "./settings";
import { createCloudSettingsRouter } from "./settings-cloud";
import { serveRouter } from "./testing/serve-router";

useTestDatabase();
beforeEach(async () => {
  await privateDataHome();
  await initializeAppTheme();
});

describe("the settings", () => {
  it("are changed together, and answered as the next reading has them", async () => {
    const api = await serveRouter("/api/settings", settingsRouter);
    const patch = {
      theme: "candy",
      appearance: "dark",
      instrumentsEnabled: true,
      cloudGenerationEnabled: true,
      defaultCloudGenerationProvider: "gemini",
      autoplayCompletedGenerations: false,
      analyticsEnabled: false,
      notificationsEnabled: true,
    };
    // Not an editable setting: the patch drops it without a refusal, and the reading below still
    // has the usual library location.
    const ignored = { activeLibraryStorageLocation: "/elsewhere" };

    expect((await api.patch("", { ...patch, ...ignored })).body).toMatchObject(patch);
    expect((await api.get()).body).toMatchObject({
      ...patch,
      stabilityConfigured: false,
      geminiConfigured: false,
      modelStorage: { activeLocation: "~/Tolmira/Models" },
      libraryStorage: { activeLocation: "~/Tolmira/Library" },
    });
    // These two are also read from the app preferences, past the routes.
    expect(await readAppPreferences()).toMatchObject({
      analyticsEnabled: false,
      notificationsEnabled: true,
    });
  });

  it("all stay when one member is refused", async () => {
    const api = await serveRouter("/api/settings", settingsRouter);
    const valid = { theme: "candy", cloudGenerationEnabled: true };

    // Each change is sent along with valid members, which must not be stored either. The third row
    // breaks two rules, and theme is named because it stands before appearance in the rules.
    for (const [change, error] of [
      [{ instrumentsEnabled: null }, "instrumentsEnabled must be a boolean."],
      [{ appearance: "sepia" }, 'appearance must be "system", "light", or "dark".'],
      [{ appearance: 1, theme: "x" }, "theme must identify a registered application theme."],
      [
        { defaultCloudGenerationProvider: "huggingface" },
        "defaultCloudGenerationProvider must be stability or gemini.",
      ],
    ] as const) {
      const answer = await api.patch("", { ...valid, ...change });
      expect(answer).toEqual({ status: 400, body: { error, code: "validation" } });
    }
    // A patch without a body changes nothing and answers with the current settings, so it serves
    // as a reading here.
    expect((await api.patch()).body).toMatchObject({
      theme: "tolmira",
      cloudGenerationEnabled: false,
    });
  });

  it("store no cloud key while its provider can't be reached", async () => {
    const api = await serveRouter("/api/settings", settingsRouter);

    // The 503 is a service error, so it passes unchanged instead of turning into the 500 about
    // saving.
    expect(await api.put("/gemini", { apiKey: "key" })).toMatchObject({
      status: 503,
      body: { code: "gemini_unavailable" },
    });
    expect((await api.get("/gemini")).body.configured).toBe(false);
  });
});

describe("cloud keys", () => {
  async function serveWithProviders() {
    const accounts = {
      validateApiKey: vi.fn<CloudAccounts["validateApiKey"]>(async () => {}),
      getStabilityCreditBalance: async () => ({ credits: 12.5 }),
    };
    const api = await serveRouter("/api/settings", createCloudSettingsRouter({ accounts }));
    return { api, validate: accounts.validateApiKey };
  }

  it("are stored trimmed, and the first one decides the default provider", async () => {
    const { api } = await serveWithProviders();

    // Stored as "first": the trim takes the space and the line break off before the characters are
    // checked.
    expect((await api.put("/gemini", { apiKey: " first\n" })).body).toEqual({
      configured: true,
      encryptionAvailable: true,
    });
    // Exactly the longest key that is accepted. It comes second, so gemini stays the default
    // below.
    await api.put("/stability", { apiKey: "k".repeat(512) });
    expect(getApiKey("gemini")).toBe("first");
    expect((await api.get("/cloud-generation")).body).toEqual({
      stabilityConfigured: true,
      geminiConfigured: true,
      defaultCloudGenerationProvider: "gemini",
    });

    expect((await api.get("/stability/credits")).body).toEqual({ credits: 12.5 });
    expect((await api.delete("/stability")).body.configured).toBe(false);
    // Without the key the route refuses before it asks for the balance, though the mock would
    // still answer 12.5.
    expect(await api.get("/stability/credits")).toMatchObject({
      status: 409,
      body: { code: "stability_not_configured" },
    });
  });

  it("that are malformed never reach the provider", async () => {
    const { api, validate } = await serveWithProviders();

    // The number 7 is treated as a blank key, which gemini words as invalid. The last row hides a
    // zero-width space, which trimming leaves in the middle.
    for (const [path, apiKey, error] of [
      ["/stability", "  ", "apiKey is required"],
      ["/gemini", 7, "apiKey is invalid"],
      ["/stability", "k".repeat(513), "apiKey is invalid"],
      ["/stability", "two\nlines", "apiKey is invalid"],
      ["/gemini", "pasted\u200bkey", "apiKey is invalid"],
    ] as const) {
      const answer = await api.put(path, { apiKey });
      expect(answer).toEqual({ status: 400, body: { error, code: "validation" } });
    }
    expect(validate).not.toHaveBeenCalled();
  });

  it("replace the earlier key only when all went well", async () => {
    const { api, validate } = await serveWithProviders();
    setApiKey("stability", "earlier");
    const put = () => api.put("/stability", { apiKey: "later" });

    // A service error from the provider keeps its own status and code.
    validate.mockRejectedValueOnce(new ServiceError(401, "Revoked.", "stability_auth"));
    expect(await put()).toEqual({
      status: 401,
      body: { error: "Revoked.", code: "stability_auth" },
    });

    // Any other error is hidden behind the 500 and its fixed message.
    validate.mockRejectedValueOnce(new Error("Something inside"));
    expect(await put()).toEqual({
      status: 500,
      body: { error: "The Stability API key could not be saved.", code: "internal_error" },
    });

    // Turns encryption off for one check, which is the first thing the put does.
    const encryption = vi.spyOn(safeStorage, "isEncryptionAvailable").mockReturnValueOnce(false);
    onTestFinished(() => encryption.mockRestore());
    expect(await put()).toMatchObject({ status: 503, body: { code: "encryption_unavailable" } });
    expect(getApiKey("stability")).toBe("earlier");
  });
});
