import { act, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { type ComponentType, StrictMode, useState } from "react";
import { createMemoryRouter, Outlet, RouterProvider } from "react-router";
import { expect, vi } from "vitest";
import { generatedAudioApiPath } from "../../api/generated-audio-owner";
import { fakeHost } from "../../api/testing/fake-host";
import { PlacesProvider } from "../../page-kit/places";
import { GeneratedAudioPresetGuardProvider } from "../../page-kit/preset-guard";
import { TooltipProvider } from "../../ui/tooltip";
import type { ComposedKind } from "../drafts";
import { SampleComposer } from "../kinds/sample-composer";
import { SoundFxComposer } from "../kinds/sound-fx-composer";
import { ToneComposer } from "../kinds/tone-composer";
import { PresentedSongComposer } from "../songs/song-composers";
import type { ComposerProps } from "../use-composer";
import { MEDIUM } from "./drafts";

export function installed(...ids: string[]) {
  return { models: ids.map((id) => ({ id, installed: true, installState: "installed" })) };
}

export const ACCEPTED = { project: { id: "item-1", variations: [] }, variationId: "take-1" };

/** A composer on a page of its own, once its models have arrived. Medium is installed. */
export async function openComposer<K extends ComposedKind>(
  kind: K,
  props: Partial<ComposerProps<K>> = {},
  answers: Parameters<typeof fakeHost>[0] = {},
) {
  const opened = showComposer(kind, props, answers);
  await hasLoaded();
  return opened;
}

async function hasLoaded() {
  await waitFor(() => expect(screen.queryByRole("status", { name: /^Loading/ })).toBeNull());
  await waitFor(() => expect(screen.queryByText("Loading presets…")).toBeNull());
}

export function showComposer<K extends ComposedKind>(
  kind: K,
  props: Partial<ComposerProps<K>>,
  answers: Parameters<typeof fakeHost>[0],
) {
  const path = generatedAudioApiPath(kind);
  const host = fakeHost({
    "GET /api/models": installed(MEDIUM),
    [`GET ${path}/presets`]: { presets: [] },
    [`POST ${path}`]: ACCEPTED,
    ...answers,
  });
  const onAccepted = vi.fn();
  const Composer: ComponentType<ComposerProps<K>> = COMPOSERS[kind];
  let setProps: (props: Partial<ComposerProps<K>>) => void;

  function Page() {
    const [prompt, onPromptChange] = useState(props.initialDraft?.prompt ?? "");
    const [later, setLater] = useState<typeof props>({});
    setProps = setLater;
    const all = { prompt, onPromptChange, onAccepted, ...props, ...later };
    return (
      <TooltipProvider>
        <GeneratedAudioPresetGuardProvider>
          <Composer presentation="editor" {...all} />
        </GeneratedAudioPresetGuardProvider>
      </TooltipProvider>
    );
  }
  const layout = (
    <PlacesProvider>
      <Outlet />
    </PlacesProvider>
  );
  const router = createMemoryRouter([
    {
      element: layout,
      children: [
        { path: "/", Component: Page },
        { path: "/elsewhere", element: null },
      ],
    },
  ]);
  const { unmount } = render(<RouterProvider router={router} />, { wrapper: StrictMode });

  const user = userEvent.setup();
  return {
    host,
    user,
    onAccepted,
    unmount,
    setProps: (change: typeof props) => act(() => setProps(change)),
    async leaveAndGoBack() {
      await act(() => router.navigate("/elsewhere"));
      await act(() => router.navigate(-1));
      await hasLoaded();
    },
    press: (name: string | RegExp) => user.click(screen.getByRole("button", { name })),
    /** In either kind of select. */
    async choose(name: string, option: string) {
      const select = screen.getByRole("combobox", { name });
      if (select instanceof HTMLSelectElement) return user.selectOptions(select, option);
      await user.click(select);
      await user.click(within(screen.getByRole("listbox")).getByRole("option", { name: option }));
    },
    async fill(name: string, text: string) {
      await user.clear(field(name));
      await user.type(field(name), `${text}{Tab}`);
    },
    /** Presses Generate, and answers what the host was sent. */
    async generate() {
      const before = host.sentTo(`POST ${path}`).length;
      await user.click(generateButton());
      await waitFor(() => expect(host.sentTo(`POST ${path}`)).toHaveLength(before + 1));
      await waitFor(() => expect(generateButton().textContent).not.toBe("Generating…"));
      return host.sentTo(`POST ${path}`).at(-1);
    },
  };
}

export function field(name: string) {
  return (screen.queryByRole("textbox", { name }) ??
    screen.getByRole("spinbutton", { name })) as HTMLInputElement;
}

export function generateButton() {
  return screen.getByRole<HTMLButtonElement>("button", { name: /^Generat/ });
}

const COMPOSERS: { [K in ComposedKind]: ComponentType<ComposerProps<K>> } = {
  sample: SampleComposer,
  "sound-fx": SoundFxComposer,
  tone: ToneComposer,
  song: PresentedSongComposer,
};
