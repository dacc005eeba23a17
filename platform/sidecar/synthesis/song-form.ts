export type SectionName = "intro" | "groove" | "verse" | "chorus" | "bridge" | "outro";

interface SongForm {
  sections: { name: SectionName; startBar: number; bars: number }[];
  /** The last chord begins here, and rings for one to two bars, to the end. */
  lastChordBar: number;
}

/** Lays intro, verses, choruses, a bridge and an outro into the whole bars that a song has. */
export function planSongForm(wholeBars: number): SongForm {
  const lastChordBar = Math.max(0, wholeBars - 1);
  const sectionBars = lastChordBar >= 40 ? 4 : 2;
  const count = Math.floor(lastChordBar / sectionBars);
  const isLong = count >= 14;

  const round: SectionName[] = isLong
    ? ["groove", "verse", "verse", "chorus", "chorus"]
    : ["verse", "chorus"];
  const ending: SectionName[] = isLong
    ? ["bridge", "bridge", "chorus", "chorus", "outro"]
    : ["bridge", "chorus", "outro"];
  const middle = Array.from(
    { length: Math.max(0, count - 1 - ending.length) },
    (_, index) => round[index % round.length] ?? "verse",
  );
  const names: SectionName[] = ["intro", ...middle, ...ending, "outro"];

  const sections = names
    .map((name, index) => {
      const startBar = index * sectionBars;
      return { name, startBar, bars: Math.min(sectionBars, lastChordBar - startBar) };
    })
    .filter(({ bars }) => bars > 0);
  return { sections, lastChordBar };
}
