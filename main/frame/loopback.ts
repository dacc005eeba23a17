/** Plain HTTP that never leaves this machine. */
export function isLoopbackHttp({ protocol, hostname }: URL) {
  return protocol === "http:" && ["127.0.0.1", "localhost", "[::1]"].includes(hostname);
}
