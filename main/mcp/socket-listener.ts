import { once } from "node:events";
import { chmodSync, existsSync, mkdtempSync, rmSync } from "node:fs";
import { createServer, type Server, type Socket } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { reportDiagnosticError } from "../frame/diagnostics";
import { requirePrivateSocketFolder, SOCKET_FOLDER_PREFIX, SOCKET_NAME } from "./private-files";

/** A Mac's limit. Node cuts a longer path without a word, and listens somewhere else. */
const MAX_SOCKET_PATH_BYTES = 103;

/** The application's private socket, with the connections that came through it. */
export class SocketListener {
  readonly #connections = new Set<Socket>();
  #open: { server: Server; path: string } | undefined;

  get connectionCount() {
    return this.#connections.size;
  }

  /** Null while nobody can connect, as after the system has cleaned its temporary folder. */
  get path() {
    return this.#open && existsSync(this.#open.path) ? this.#open.path : null;
  }

  /** Listens on a new socket. Connections through an earlier one stay. */
  async listen(serveConnection: (socket: Socket) => void) {
    this.#stopListening();
    const path = join(mkdtempSync(join(tmpdir(), SOCKET_FOLDER_PREFIX)), SOCKET_NAME);
    const server = createServer((socket) => {
      this.#connections.add(socket);
      socket.once("close", () => this.#connections.delete(socket));
      serveConnection(socket);
    });
    this.#open = { server, path };
    try {
      if (Buffer.byteLength(path) > MAX_SOCKET_PATH_BYTES) {
        throw new Error("The temporary folder's path is too long for the MCP socket");
      }
      await once(server.listen(path), "listening");
      server.on("error", (error) => reportDiagnosticError("Accepting an MCP connection", error));
      chmodSync(path, 0o600);
    } catch (error) {
      this.#stopListening();
      throw error;
    }
  }

  close() {
    this.#stopListening();
    for (const socket of this.#connections) socket.destroy();
    this.#connections.clear();
  }

  #stopListening() {
    if (!this.#open) return;
    this.#open.server.close();
    removeSocketFolder(this.#open.path);
    this.#open = undefined;
  }
}

/** The path may come from an old record, so a folder that breaks the rules is left alone. */
export function removeSocketFolder(socketPath: string) {
  try {
    requirePrivateSocketFolder(socketPath);
    rmSync(dirname(socketPath), { recursive: true, force: true });
  } catch {
    // It is gone already, or not ours.
  }
}
