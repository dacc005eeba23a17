import type { Random } from "../../synthesis/random";
import { namedGroove, namedTimbre } from "../../synthesis/words";
import { keywords } from "./keywords";

export interface SongTitleInput {
  task: "song-title";
  brief: { direction?: string };
  existingTitles: string[];
}

const list = (words: string) => words.split(" ");

const QUALITIES = list(
  "Amber Paper Copper Borrowed Northern Velvet Salt Hollow Second Crooked Silver Patient Winter Restless Marble Barefoot Cobalt Unsent",
);
const THINGS = list(
  "Harbour Lantern Orchard Compass Ferry Balcony Meridian Postcard Engine Staircase Satellite Avenue Kite Lighthouse Window Carousel Overpass Garden",
);
const DOINGS = list(
  "Chasing Counting Leaving Folding Crossing Mending Following Painting Outrunning Waking Carrying Finding",
);
const WHEN = [
  "at Dawn",
  "After Midnight",
  "Before Supper",
  "in October",
  "by Morning",
  "on Sunday",
  "Until Spring",
  "at Low Tide",
];

/** Words that describe music or its making, and so name no song. */
const SHOP_TALK =
  /echo|tape|cassette|vinyl|analog|ties$|style|instrument|music|song|track|beat|bass|drum|rhythm|section|groove|melody|pulse|player|verse|theme|around|figure|motif|tempo|solo|piece|^cue$|quartet|^builds$/;

/** Three names of three shapes. The first takes its picture from the brief, if that has one. */
export function songTitles({ brief, existingTitles }: SongTitleInput, random: Random) {
  const [wish = ""] = (brief.direction ?? "").split(/[,.;]/);
  const picture = nouns(wish).findLast(isPicture);
  const taken = new Set(existingTitles.map((title) => title.toLowerCase()));
  const shapes = [
    (thing: string) => `${random.pick(QUALITIES)} ${thing}`,
    (thing: string) => `${thing} ${random.pick(WHEN)}`,
    (thing: string) => `${random.pick(DOINGS)} the ${thing}`,
  ];
  const first = Math.floor(random.between(0, shapes.length));

  return [...shapes.slice(first), ...shapes.slice(0, first)].map((shape, index) => {
    let title = shape((index === 0 && picture) || random.pick(THINGS));
    while (taken.has(title.toLowerCase())) title = shape(random.pick(THINGS));
    return title;
  });
}

/** A word that stands right before another keyword only describes it: "tight" in "tight drums". */
function nouns(text: string) {
  const words = keywords(text);
  const stands = (phrase: string) => text.toLowerCase().includes(phrase.toLowerCase());
  return words.filter((word) => !words.some((next) => stands(`${word} ${next}`)));
}

function isPicture(word: string) {
  const lowered = word.toLowerCase();
  return (
    /^\p{L}{3,}$/u.test(word) &&
    !SHOP_TALK.test(lowered) &&
    !namedGroove(lowered) &&
    !namedTimbre(lowered)
  );
}
