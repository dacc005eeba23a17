/*
 * Takes requests over sockets, checks their secret and passes them to the one session that a
 * server can hold. A connection collects bytes up to the first line feed, `answer` parses and
 * authorises that line, and `perform` either handles the operation here or hands it to the
 * session. Refusals and other exceptions end in `answer`, which turns them into an error line. The
 * session exists only after a successful start, and later operations must name its id.
 */
import { timingSafeEqual } from "node:crypto";
import { statSync } from "node:fs";
import { createServer, type Socket } from "node:net";
import { errorMessage } from "../../shared/errors";
import {
  type LiveHelperBootstrap,
  MAGENTA_LIVE_PROTOCOL_VERSION,
  REQUIRED_CAPABILITIES,
} from "../../shared/instruments/helper-contract";
import { takeLease } from "./lease";
import { Refusal } from "./refusal";
import { check, type Request } from "./requests";
import { takeRule } from "./script";
import { Session } from "./session";

const MAX_REQUEST_BYTES = 65_536;
const LINE_FEED = 0x0a;

/** Answers one JSON line on each connection. */
export function createHelperServer(bootstrap: LiveHelperBootstrap, shutDown: () => void) {
  let session: Session | undefined;

  async function start(request: Request) {
    await takeLease();
    // Not before the handshake, which they would delay, and not beside the music either.
    await Promise.allSettled([import("@echogarden/audio-io"), import("@julusian/midi")]);
    // Checked after the awaits, with none from here to the assignment: of two starts that wait
    // side by side, the later one finds the session of the first.
    if (session) throw new Refusal("session_already_started");
    if (
      !statSync(check.nonEmptyString("modelPath", request.modelPath), {
        throwIfNoEntry: false,
      })?.isFile()
    ) {
      throw new Refusal("model_load_failed");
    }
    // If the constructor throws, no session is kept and another start can be tried.
    session = new Session(request);
    return running(session);
  }

  async function perform(request: Request, socket: Socket) {
    switch (request.op) {
      case "handshake":
        return {
          protocolVersion: MAGENTA_LIVE_PROTOCOL_VERSION,
          helperVersion: bootstrap.appVersion,
          instanceId: bootstrap.instanceId,
          pid: process.pid,
          parentPid: process.ppid,
          capabilities: REQUIRED_CAPABILITIES,
        };
      case "start":
        return start(request);
      case "status":
        return { session: session ? running(session, session.status()) : null };
      case "shutdown":
        // Waits for the close, so that the answer is written before the process is shut down.
        socket.once("close", shutDown);
        return {};
      default:
        if (!session) throw new Refusal("no_active_session");
        if (request.sessionId !== session.id) throw new Refusal("session_mismatch");
        return running(session, await session.perform(request));
    }
  }

  async function answer(line: string, socket: Socket) {
    let requestId: unknown = null;
    // Closed in one step: a half-close would wake both processes once more.
    const sendLine = (text: string) =>
      socket.write(`${text}\n`, () => setImmediate(() => socket.destroy()));
    try {
      const request = check.requireRecord("request", JSON.parse(line));
      // Kept as soon as it is known, so that later refusals carry it. A line that is not JSON is
      // answered with null.
      requestId = request.requestId;
      if (!isSameSecret(String(request.authToken), bootstrap.authToken))
        throw new Refusal("unauthorized");
      // Comes after the secret, so a refused caller cannot use up a rule that holds once.
      const rule = takeRule(request.op);
      if (rule.die) process.exit(1);
      if (rule.fail) throw new Refusal(rule.fail);
      if (rule.answer !== undefined) sendLine(rule.answer);
      else if (!rule.stall) {
        sendLine(JSON.stringify({ requestId, ok: true, result: await perform(request, socket) }));
      }
    } catch (error) {
      const code = error instanceof Refusal ? error.code : "invalid_request";
      const message = errorMessage(error).slice(0, 2000) || code;
      sendLine(JSON.stringify({ requestId, ok: false, error: { code, message } }));
    }
  }

  return createServer((socket) => {
    let received = Buffer.alloc(0);
    // Without a listener, an error on one socket would end the process.
    socket.on("error", () => {});
    socket.on("data", function hear(chunk: Buffer) {
      received = Buffer.concat([received, chunk]);
      const end = received.indexOf(LINE_FEED);
      // Decoding waits for the whole line, so a character split between two chunks stays intact.
      if (end >= 0) void answer(received.toString("utf8", 0, end), socket.off("data", hear));
      else if (received.length > MAX_REQUEST_BYTES) socket.destroy();
    });
  });
}

function running({ id }: Session, fields?: unknown) {
  return Object.assign({ sessionId: id, status: "running" }, fields);
}

function isSameSecret(given: string, expected: string) {
  const [one, other] = [Buffer.from(given), Buffer.from(expected)];
  // `timingSafeEqual` throws on unequal lengths, so they are compared first.
  return one.length === other.length && timingSafeEqual(one, other);
}
