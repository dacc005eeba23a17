import { randomUUID } from "node:crypto";
import type { McpProjectTarget } from "../../shared/mcp-destinations";
import type { McpSettingsView } from "../../shared/mcp-settings";
import { oneAfterAnother } from "../../shared/one-after-another";
import { reportDiagnosticError } from "../frame/diagnostics";
import { processStartTime } from "../frame/process-groups";
import {
  getMcpPreferences,
  type McpPreferences,
  setMcpPreferences,
} from "../services/mcp-preferences";
import { mcpConfigurations } from "./client-configurations";
import { rememberLaunch } from "./desktop-launch";
import { readRuntime, writeRuntime } from "./runtime-record";
import { removeSocketFolder, SocketListener } from "./socket-listener";

export interface McpRuntimeOptions {
  directory: string;
  userData: string;
  /** How an AI client starts the helper. */
  command: string;
  args: string[];
  version: string;
  openProject(target: McpProjectTarget): Promise<void>;
}

/** Well within the time for which a helper waits. */
const SOCKET_CHECK_MS = 10_000;

/** The application's side of MCP: it keeps the switches, the socket and the record in step. */
export class McpRuntime {
  readonly #instanceId = randomUUID();
  readonly #listener = new SocketListener();
  readonly #inTurn = oneAfterAnother();
  #socketCheck: NodeJS.Timeout | undefined;
  #accepting = true;

  constructor(private readonly options: McpRuntimeOptions) {}

  /** Comes up as the stored switches say. An optional connector's trouble never stops a start. */
  initialize() {
    return this.#logging("Starting the MCP runtime", async () => {
      this.#clearLastRun();
      rememberLaunch(this.options.directory, this.options.userData);
      await this.#follow(await getMcpPreferences());
    });
  }

  /** Admits no new tool call. May be called more than once. */
  quiesce() {
    this.#accepting = false;
  }

  /** The record stays, or a helper would spend its one launch on an application that is still quitting. */
  close() {
    this.quiesce();
    return this.#logging("Closing the MCP runtime", async () => this.#stopListening());
  }

  async view(): Promise<McpSettingsView> {
    const preferences = await getMcpPreferences();
    const listening = this.#listener.path ? "ready" : "disabled";
    return {
      ...preferences,
      status: preferences.enabled && !this.#accepting ? "stopping" : listening,
      connections: this.#listener.connectionCount,
      configurations: mcpConfigurations(this.options.command, this.options.args),
    };
  }

  /** Switching off always succeeds. Switching on fails, and is undone, when nobody could connect. */
  update(wanted: McpPreferences) {
    return this.#inTurn(async () => {
      const before = await getMcpPreferences();
      await setMcpPreferences(wanted);
      try {
        await this.#follow(wanted);
      } catch (error) {
        if (!wanted.enabled) return void reportDiagnosticError("Switching MCP off", error);
        await setMcpPreferences({ ...before, allowCloud: before.allowCloud && wanted.allowCloud });
        throw error;
      }
    });
  }

  async #follow({ enabled }: Pick<McpPreferences, "enabled">) {
    try {
      if (!enabled) this.#stopListening();
      else if (this.#accepting && !this.#listener.path) await this.#listen();
    } finally {
      this.#writeRecord();
    }
  }

  async #listen() {
    // With MCP off, the application loads neither the kit nor the schemas.
    const { serveConnection } = await import("./tool-server");
    const { version, openProject } = this.options;
    const host = { version, openProject, canAcceptRequests: () => this.#accepting };
    await this.#listener.listen((socket) => serveConnection(socket, host));
    this.#socketCheck ??= setInterval(() => this.#stayReachable(), SOCKET_CHECK_MS).unref();
  }

  /** The system may have cleaned the socket away, or somebody may have spoilt the record. */
  #stayReachable() {
    void this.#logging("Listening for MCP anew", async () => {
      const isRecorded = readRuntime(this.options.directory)?.instanceId === this.#instanceId;
      if (!this.#listener.path || !isRecorded) await this.#follow(await getMcpPreferences());
    });
  }

  #stopListening() {
    clearInterval(this.#socketCheck);
    this.#socketCheck = undefined;
    this.#listener.close();
  }

  /** A socket that no helper can find is closed again. */
  #writeRecord() {
    const socketPath = this.#listener.path;
    try {
      writeRuntime(this.options.directory, {
        version: 1,
        pid: process.pid,
        startedAt: processStartTime(process.pid),
        instanceId: this.#instanceId,
        enabled: socketPath !== null,
        socketPath,
      });
    } catch (error) {
      this.#stopListening();
      throw error;
    }
  }

  /** A run that crashed has left its socket's folder behind. */
  #clearLastRun() {
    const last = readRuntime(this.options.directory);
    if (last?.socketPath && last.instanceId !== this.#instanceId) {
      removeSocketFolder(last.socketPath);
    }
  }

  async #logging(scope: string, work: () => Promise<void>) {
    await this.#inTurn(work).catch((error) => reportDiagnosticError(scope, error));
  }
}
