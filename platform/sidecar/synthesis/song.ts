import type { Random } from "../../synthesis/random";
import type { Brief } from "./brief";
import { Mix } from "./mix";
import { type Band, castBand } from "./song-band";
import { planSongForm, type SectionName } from "./song-form";

/** Who plays in each section, and how loud. */
const ARRANGEMENT: Record<SectionName, Partial<Record<keyof Band["players"], number>>> = {
  intro: { chords: 0.45 },
  groove: { drums: 0.55, bass: 0.6, chords: 0.55 },
  verse: { drums: 0.6, bass: 0.65, chords: 0.55, verseTune: 0.7 },
  chorus: { drums: 1, crash: 1, bass: 1, chords: 1, held: 1, chorusTune: 1.1, answer: 0.45 },
  bridge: { held: 0.6, bass: 0.3, answer: 0.6 },
  outro: { drums: 0.3, bass: 0.4, chords: 0.45, verseTune: 0.4 },
};

const BRIDGE_CHORDS = [5, 3, 1, 4];
/** What a section's last notes may ring into the next. */
const TAIL_SECONDS = 3;

/** A piece with a beginning, a middle and an end. Each section is played once and placed often. */
export function renderSong(mix: Mix, brief: Brief, random: Random) {
  const barSeconds = 4 * brief.beatSeconds;
  const band = castBand(brief, random);
  const verseChords = random.pick(band.progressions);
  const chorusChords = random.pick(band.progressions.filter((chords) => chords !== verseChords));
  const { sections, lastChordBar } = planSongForm(Math.floor(mix.seconds / barSeconds + 1e-6));

  function playSection(name: SectionName, bars: number) {
    const section = new Mix(bars * barSeconds + TAIL_SECONDS, false);
    const chords =
      name === "bridge" ? BRIDGE_CHORDS : name === "chorus" ? chorusChords : verseChords;
    for (let index = 0; index < bars; index++) {
      const bar = {
        mix: section,
        startSeconds: index * barSeconds,
        index,
        isLast: index === bars - 1,
        chord: chords[index] ?? 0,
      };
      for (const [player, gain] of Object.entries(ARRANGEMENT[name])) {
        band.players[player as keyof Band["players"]]({ ...bar, gain });
      }
    }
    return section;
  }

  const played = new Map<string, Mix>();
  for (const { name, startBar, bars } of sections) {
    const section = played.get(`${name} ${bars}`) ?? playSection(name, bars);
    played.set(`${name} ${bars}`, section);
    mix.place(startBar * barSeconds, section);
  }

  const startSeconds = lastChordBar * barSeconds;
  const lastBar = { mix, startSeconds, index: 0, isLast: true, chord: 0, gain: 0.7 };
  band.playLastChord(lastBar, 0.8 * (mix.seconds - startSeconds));
}
