import type { Server } from "node:http";
import type { Socket } from "node:net";
import { promisify } from "node:util";

/** The open connections of a server, kept so that no client can hold up its end. */
export class ServerConnections {
  readonly #sockets = new Set<Socket>();

  constructor(
    private readonly server: Server,
    private readonly patienceMs: number,
  ) {
    server.on("connection", (socket) => {
      this.#sockets.add(socket);
      socket.once("close", () => this.#sockets.delete(socket));
    });
  }

  /**
   * Waits for `work`, and meanwhile cuts off every client that has stopped reading its answer:
   * the handler that streams to it would otherwise never settle.
   */
  async cutStalledDuring(work: Promise<void>) {
    const progress = new WeakMap<Socket, { sentBytes: number; atMs: number }>();
    const look = () => {
      const nowMs = performance.now();
      for (const socket of this.#sockets) {
        const sentBytes = socket.bytesWritten - socket.writableLength;
        const last = progress.get(socket);
        if (socket.writableLength === 0) progress.delete(socket);
        else if (last?.sentBytes !== sentBytes) progress.set(socket, { sentBytes, atMs: nowMs });
        else if (nowMs - last.atMs >= this.patienceMs) socket.destroy();
      }
    };
    const watch = setInterval(look, this.patienceMs / 20);
    await work.finally(() => clearInterval(watch));
  }

  /** Stops listening and waits for the open connections, which are cut when patience ends. */
  async closeServer() {
    const closed = promisify(this.server.close).call(this.server);
    // Browsers connect ahead of need, and Node doesn't count such a silent connection as idle.
    for (const socket of this.#sockets) if (socket.bytesRead === 0) socket.destroy();
    const force = setTimeout(() => {
      for (const socket of this.#sockets) socket.destroy();
    }, this.patienceMs).unref();
    await closed.finally(() => clearTimeout(force));
  }
}
