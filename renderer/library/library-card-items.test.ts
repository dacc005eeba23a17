/*
 * Checks how a project summary becomes a library card item. Each row changes a sample project, in
 * its finished summary or in its preview variation, and names just the card fields that matter,
 * since toMatchObject ignores the others.
 */
import { expect, it } from "vitest";
import { toProjectSummary } from "../api/generated-audio-views";
import { sampleSummary } from "../api/testing/api-projects";
import { type ListedProject, libraryCardItemFromProject } from "./library-card-items";

/**
 * The first argument is laid over the converted summary and replaces whole fields; the second goes
 * into the preview before the conversion. The cast lets a row set a kind that its sample preview
 * doesn't fit.
 */
function itemOf(change: object, previewChange: object = {}) {
  const summary = toProjectSummary("sample", sampleSummary("Kick", {}, previewChange));
  return libraryCardItemFromProject({ ...summary, ...change } as ListedProject);
}

const INCOMPLETE = "The official sample has incomplete waveform metadata.";
/**
 * The id has to equal the preview's, or the take isn't found and the card falls back to the
 * variation count.
 */
const withTake = (take: object) => ({ variations: [{ id: "variation-Kick", ...take }] });

// 7600 frames at 1000 Hz are 7.6 seconds, shown as "8s". A different official id makes the card
// unplayable and gives an error, whereas no official id gives none.
it.each([
  [{}, {}, { playable: true, meta: "1 variation", bpm: 120, subtitle: "Band Loop" }],
  [
    { variationCount: 3 },
    {},
    { meta: "3 variations", variationCount: 3, playback: { generationJobId: "job-Kick" } },
  ],
  [{}, { trim: null }, { playable: false, playback: null, playbackError: INCOMPLETE }],
  [{ officialVariationId: "other" }, {}, { playable: false, playbackError: INCOMPLETE }],
  [{ officialVariationId: null, status: "failed" }, {}, { meta: "failed", playbackError: null }],
  [
    withTake({ sourceFrameCount: 7600, sourceSampleRateHz: 1000, tempoBpm: 90 }),
    {},
    { meta: "8s", variationCount: null, bpm: 90 },
  ],
  [withTake({ seconds: null }), {}, { meta: "Length guided by prompt" }],
  [{ projectKind: "sound-fx" }, { style: "auto" }, { subtitle: "Random Style Loop" }],
  [
    { projectKind: "tone" },
    { generationType: "alarm" },
    { subtitle: "Alarm", defaultExportFormat: "m4r" },
  ],
  [{ projectKind: "song" }, { mood: "Calm", subgenre: null }, { subtitle: "Calm" }],
  [{ projectKind: "song" }, {}, { subtitle: "Song", defaultExportFormat: "wav" }],
])("makes a card of %o with the preview %o", (change, previewChange, card) => {
  expect(itemOf(change, previewChange)).toMatchObject(card);
});

// libraryCardItemsFromProjects relies on this null to drop such projects.
it("makes no card of a project without a variation", () => {
  expect(itemOf({ previewVariation: null })).toBeNull();
});
