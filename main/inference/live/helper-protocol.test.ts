/*
 * Checks how answers are read from the socket and how handshakes are judged. For the first, `ask`
 * sets up a server of its own that plays the helper and sends prepared chunks, right or wrong, to
 * a real `requestHelper`. The handshake tests need no connection and call the validation directly.
 */
import { once } from "node:events";
import { createServer } from "node:net";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { expect, it, onTestFinished } from "vitest";
import { REQUIRED_CAPABILITIES } from "../../../shared/instruments/helper-contract";
import { temporaryFolder } from "../../../tests/setup/temporary-folder";
import { requestHelper, validateMagentaHandshake } from "./helper-protocol";

/** Asks a helper that sends these chunks and hangs up. "ID" in them stands for the request's id. */
async function ask(...chunks: string[]) {
  const socketPath = join(temporaryFolder(), "s");
  const server = createServer((socket) => {
    socket
      .on("error", () => {})
      .once("data", async (line) => {
        for (const chunk of chunks) {
          // The id is new for each request, so it is taken from the line received. Only the first
          // "ID" in a chunk is replaced.
          socket.write(chunk.replace("ID", JSON.parse(String(line)).requestId));
          // Gives the client time to read each chunk separately.
          await delay(5);
        }
        socket.end();
      });
  }).listen(socketPath);
  onTestFinished(() => void server.close());
  await once(server, "listening");
  return requestHelper(
    { socketPath, authToken: "token", pendingRequestAborts: new Set() },
    "status",
    {},
    30_000,
  );
}

it("joins an answer that comes in pieces", async () => {
  // The cut goes through the word "true". White space after the line is allowed, and null is a
  // valid result.
  expect(await ask('{"requestId":"ID","ok":tr', 'ue,"result":null}\n \n')).toBeNull();
});

// The last case is about bytes, not characters: 32,769 times "é" makes 65,538 bytes, two above the
// limit.
it.each([
  ['{"requestId":"ID","ok":true,"result":1}', "response was incomplete"],
  ['{"requestId":"ID","ok":true,"result":1}\n{}', "multiple responses"],
  ['{"requestId":"other","ok":true,"result":1}\n', "identity mismatch"],
  ['{"requestId":"ID","ok":true,"result":1,"more":1}\n', "success envelope has invalid fields"],
  [
    '{"requestId":"ID","ok":false,"error":{"code":"busy","message":""}}\n',
    "returned an invalid error",
  ],
  ["[]\n", "must be an object"],
  ["é".repeat(32_769), "exceeded size limit"],
])("refuses answer %#", async (answer, message) => {
  await expect(ask(answer)).rejects.toThrow(message);
});

// An added name fails the comparison with the required ones, a repeated name already the rule that
// names are distinct.
it.each([
  [{ protocolVersion: 3 }, "protocol mismatch"],
  [{ helperVersion: "2" }, "version mismatch"],
  [{ pid: 9 }, "process identity mismatch"],
  [{ capabilities: [...REQUIRED_CAPABILITIES, "more"] }, "capabilities mismatch"],
  [{ capabilities: [...REQUIRED_CAPABILITIES, "transport"] }, "invalid capabilities"],
])("refuses a handshake that differs in one field (%#)", (change, message) => {
  const identity = { instanceId: "i", pid: 2, parentPid: 1 };
  const handshake = {
    ...identity,
    protocolVersion: 4,
    helperVersion: "1",
    capabilities: REQUIRED_CAPABILITIES.toReversed(),
  };
  const expected = { ...identity, appVersion: "1" };
  // The unchanged handshake passes, though its capabilities are in reverse order. So each refusal
  // below comes from the one changed field.
  validateMagentaHandshake(handshake, expected);
  expect(() => validateMagentaHandshake({ ...handshake, ...change }, expected)).toThrow(message);
});
