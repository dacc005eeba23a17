/*
 * Pins the order of the artifact locks: waiters on shared paths run in the order of their calls,
 * other paths pass them, and a failure blocks nobody.
 */
import { expect, it } from "vitest";
import { deferred } from "../../frame/waiting";
import { withGeneratedArtifactLock, withGeneratedArtifactLocks } from "./generated-artifact-lock";

it("serves crossing lists in turn, while other paths go ahead", async () => {
  const done: string[] = [];
  const exporting = deferred();
  // Each call joins its lines before its first await, so the array order is the queue order. The
  // doubled "a" doesn't make its call wait for itself.
  const waiting = [
    withGeneratedArtifactLock("a", () => exporting.promise.then(() => done.push("a"))),
    withGeneratedArtifactLocks(["b", "a", "a"], () => done.push("ba")),
    withGeneratedArtifactLocks(["a", "b"], () => done.push("ab")),
    withGeneratedArtifactLock("b", () => done.push("b")),
  ];
  await withGeneratedArtifactLock("c", () => done.push("c"));
  await withGeneratedArtifactLocks([], () => done.push("none"));
  exporting.resolve();
  await Promise.all(waiting);
  expect(done).toEqual(["c", "none", "a", "ba", "ab", "b"]);
});

it("passes a failure on and lets the next one in", async () => {
  const failing = withGeneratedArtifactLock("a", () => Promise.reject(new Error("Disk full")));
  const next = withGeneratedArtifactLock("a", () => "done");
  await expect(failing).rejects.toThrow("Disk full");
  await expect(next).resolves.toBe("done");
});
