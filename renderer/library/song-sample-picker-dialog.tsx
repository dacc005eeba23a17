/*
 * Shows a dialog that loads the user's samples, narrows them by a search and hands the chosen one
 * to `onPick`. Whether it is open belongs to the caller, and picking does not close it here. The
 * loaded list and the search text live in one inner component and the playing card in another
 * below it, so the search outlasts a reload while closing discards everything.
 */
import { X } from "lucide-react";
import { useState } from "react";
import { apiErrorMessage } from "../api/api-client";
import { generatedAudioProjectApi } from "../api/generated-audio-api";
import { useLoaded } from "../api/use-loaded";
import type { SamplePickerProps } from "../composers/songs/audio-input/sample-picker-slot";
import { Button } from "../ui/button";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from "../ui/dialog";
import { Notice } from "../ui/notice";
import { SearchInput } from "../ui/search-input";
import { Spinner } from "../ui/spinner";
import { CardGrid } from "./card-grid";
import { GeneratedAudioLibraryCard } from "./library-card";
import { type LibraryCardItem, libraryCardItemsFromProjects } from "./library-card-items";
import { nextPlayingItemId } from "./playing-item";

/** Lets the user choose one of their samples as the sound that a song follows. */
export function SongSamplePickerDialog({ open, onOpenChange, ...choice }: SamplePickerProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="flex h-[min(38rem,calc(100dvh-4rem))] max-w-[min(50rem,calc(100vw-2rem))] flex-col overflow-hidden">
        <DialogHeader className="pr-8">
          <DialogTitle>Choose a sample</DialogTitle>
          <DialogDescription>
            Use one of your samples as the audio input. Tolmira copies its trimmed audio.
          </DialogDescription>
        </DialogHeader>
        {/* It lives only while the dialog is open, so each opening starts afresh. */}
        <SampleChoice {...choice} />
        <DialogClose asChild>
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label="Close"
            className="absolute top-4 right-4"
          >
            <X />
          </Button>
        </DialogClose>
      </DialogContent>
    </Dialog>
  );
}

type ChoiceProps = Pick<SamplePickerProps, "disabled" | "onPick">;

const MESSAGE_CLASSES = "flex h-full items-center justify-center gap-2 text-muted-foreground";

/**
 * Stands outside the component, so `useLoaded` is given the same function on every render.
 */
async function loadSamples() {
  return libraryCardItemsFromProjects(await generatedAudioProjectApi("sample").listProjects());
}

/**
 * The search field is drawn in every state, so text typed while the samples load is applied as
 * soon as they arrive. Loading, failure and cards take turns in the scrolling part below.
 */
function SampleChoice(choice: ChoiceProps) {
  const { state, reload } = useLoaded(loadSamples);
  const [search, setSearch] = useState("");
  return (
    <>
      <SearchInput
        aria-label="Search samples"
        placeholder="Search samples"
        value={search}
        onChange={({ target }) => setSearch(target.value)}
        className="shrink-0"
      />
      <div className="-mx-2 min-h-0 flex-1 overflow-y-auto px-2 py-0.5">
        {state.status === "loading" && (
          <p role="status" className={MESSAGE_CLASSES}>
            <Spinner /> Loading samples…
          </p>
        )}
        {state.status === "failed" && (
          <Notice role="alert">
            {apiErrorMessage(state.failure) ?? "Your samples could not be loaded."}{" "}
            <Button variant="link" size="sm" onClick={reload}>
              Try again
            </Button>
          </Notice>
        )}
        {state.status === "ready" && (
          <SampleCards samples={state.value} search={search} {...choice} />
        )}
      </div>
    </>
  );
}

function SampleCards({
  samples,
  search,
  disabled,
  onPick,
}: ChoiceProps & { samples: LibraryCardItem[]; search: string }) {
  // One id for the whole list, so at most one card is told to play. A late stop from an earlier
  // card does no harm: with “b” playing, a stop from “a” leaves “b” in place.
  const [playingId, setPlayingId] = useState<string | null>(null);
  // Trimmed, unlike the search on the library pages, so “ Kick ” finds “kick”. Blank input becomes
  // the empty string, which every text includes, and so shows all samples.
  const wanted = search.trim().toLowerCase();
  // A missing prompt counts as empty text, or else a search for “null” would find it. The parts
  // are joined by spaces, so a query may run from the title into the subtitle.
  const found = samples.filter(({ title, subtitle, prompt }) =>
    `${title} ${subtitle} ${prompt ?? ""}`.toLowerCase().includes(wanted),
  );
  // An empty result has two causes, told apart by the unfiltered list: no samples at all, or none
  // that match.
  if (found.length === 0) {
    return (
      <p role="status" className={MESSAGE_CLASSES}>
        {samples.length === 0
          ? "You haven't created any samples yet."
          : "No samples match your search."}
      </p>
    );
  }
  return (
    <CardGrid items={found}>
      {(item) => (
        <GeneratedAudioLibraryCard
          item={item}
          playing={playingId === item.id}
          onPlayingChange={(active) => setPlayingId((id) => nextPlayingItemId(id, item.id, active))}
          pick={{
            disabled,
            // The caller gets the project and variation ids and the title, not the card's own
            // `id`, which only serves this list.
            onPick: () =>
              onPick({
                sampleProjectId: item.projectId,
                variationId: item.variationId,
                title: item.title,
              }),
          }}
        />
      )}
    </CardGrid>
  );
}
