import { act, renderHook } from "@testing-library/react";
import { StrictMode } from "react";
import { beforeEach, expect, it } from "vitest";
import { sampleSummary } from "../api/testing/api-projects";
import { fakeHost, heldAnswer, refusal } from "../api/testing/fake-host";
import { passTime, stopTime } from "../api/testing/pass-time";
import { useGeneratedAudioProject } from "./use-generated-audio-project";

beforeEach(stopTime);

const ROUTE = "GET /api/samples/Kick";

function answer(...takes: object[]) {
  const variations = takes.map((take, index) => ({
    id: `take-${index}`,
    sampleProjectId: "Kick",
    status: "completed",
    preparationStatus: null,
    ...take,
  }));
  return { project: { ...sampleSummary("Kick"), variations } };
}

async function open(first: object) {
  const host = fakeHost({ [ROUTE]: first });
  const hook = renderHook((id) => useGeneratedAudioProject(id, "sample"), {
    initialProps: "Kick",
    wrapper: StrictMode,
  });
  await passTime();
  return { ...hook, host, fetches: () => host.sentTo(ROUTE).length };
}

it("follows work through a failed poll, keeps unchanged takes, and rests when it is done", async () => {
  const { result, host, fetches } = await open(
    answer({}, { status: "failed", preparationStatus: "queued" }),
  );
  const first = result.current.project;
  await passTime(1000);
  expect([fetches(), result.current.project === first]).toEqual([2, true]);

  host.answers[ROUTE] = () => refusal(503, "Away");
  await passTime(1000);
  expect(result.current).toMatchObject({ project: first, error: "API error 503" });

  host.answers[ROUTE] = answer({}, {});
  await passTime(1000);
  await passTime(5000);
  expect([fetches(), result.current.error]).toEqual([4, null]);
  expect(result.current.project?.variations[0]).toBe(first?.variations[0]);
  expect(result.current.project?.variations[1]?.status).toBe("completed");
});

it("lets a local change win over a fetch that began before it", async () => {
  const { result, host, fetches } = await open(answer({ ordinal: 1 }));
  const stale = heldAnswer<object>();
  host.answers[ROUTE] = stale.wait;
  const { refresh, refreshFresh, replaceVariation, project } = result.current;
  const [joined, fresh] = await act(async () => [[refresh(), refresh()], refreshFresh()] as const);
  await passTime();
  const change = () => project?.variations.map((take) => replaceVariation({ ...take, ordinal: 2 }));
  act(() => void change());

  const next = heldAnswer<object>();
  host.answers[ROUTE] = next.wait;
  stale.give(answer({ ordinal: 1 }));
  await passTime();
  expect(await Promise.all(joined)).toEqual([null, null]);
  expect(result.current.project?.variations[0]?.ordinal).toBe(2);

  next.give(answer({ ordinal: 3 }));
  await passTime();
  expect([(await fresh)?.variations[0]?.ordinal, fetches()]).toEqual([3, 3]);

  // A change that the host has answered shows that it is back.
  host.answers[ROUTE] = () => refusal(503, "Away");
  await act(refresh);
  expect(result.current.error).toBe("API error 503");
  act(() => void change());
  expect(result.current.error).toBeNull();
});

it("forgets an item, and its polling, when the address names another", async () => {
  const { result, rerender, fetches } = await open(answer({ status: "running" }));
  const { project } = result.current;
  rerender("Gone");
  expect(result.current).toMatchObject({ project: null, loading: true });
  await passTime(5000);
  act(() => void (project && result.current.acceptProject(project)));
  expect(result.current).toMatchObject({
    project: null,
    loading: false,
    notFound: true,
    error: null,
  });
  expect(fetches()).toBe(1);
});
