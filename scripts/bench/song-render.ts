// The stand-in sidecar's longest song against its plain music of the same length.
import { renderPrompt } from "../../platform/sidecar/synthesis/render";
import { compare, printRatio } from "./support/measure";

const RECIPE = "Genre: Rock | Musical Key: G major | BPM: 130";
const render = (head: string) =>
  renderPrompt({ prompt: `${head} | ${RECIPE}`, seconds: 380, seed: 1 });
const song = () => render("TrackType: Music, VocalType: Instrumental");

// First, while the highest mark is still that of one song.
song();
const peakMegabytes = process.resourceUsage().maxRSS / 1024;
printRatio("Memory for a song of 380 s", peakMegabytes, 400, 1, "MB");

const times = await compare({ song, plain: () => render("TrackType: Music") }, 1);
printRatio("A song of 380 s against plain music", times.song, times.plain, 1.5);
