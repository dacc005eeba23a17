/*
 * Turns an aspect and the texts' lengths into pixel boxes and font sizes for one frame, without
 * measuring any font. Insets and content width come first, and the rows, the bars and the title's
 * wrap test build on them. The title runs as a chain: its length gives the font size, size and
 * estimated width decide whether it wraps, and length and wrapping place the subtitle, whose top
 * then fixes the title's height.
 */
import { AUDIOGRAM_ASPECT_SPECS, type AudiogramAspect } from "../audiogram-design";
import { codePointLength } from "../text";

/** In video pixels, from the top left corner. */
export interface AudiogramBox {
  x: number;
  y: number;
  width: number;
  height: number;
}

export type AudiogramLayout = ReturnType<typeof audiogramLayout>;

export const UNTITLED_AUDIOGRAM = "Untitled audio";

const AUDIOGRAM_HEADER_SCALE = 1.25;
const AUDIOGRAM_BADGE_SCALE = AUDIOGRAM_HEADER_SCALE * 1.25;

/**
 * Rounds halves up, so 4.5 gives 5.
 */
const { round } = Math;

/**
 * Where everything stands, for preview and video alike. The bar row depends on the aspect alone.
 * Some sizes come out at exactly one half, so the order of the factors matters.
 */
export function audiogramLayout(aspect: AudiogramAspect, title = "", badgeLabel = "Sound FX") {
  const { width, height } = AUDIOGRAM_ASPECT_SPECS[aspect];
  const short = Math.min(width, height);
  const ifVertical = (vertical: number, other: number) =>
    aspect === "vertical" ? vertical : other;
  const safeInsetX = round(width * 0.08);
  const safeInsetY = round(height * 0.08);
  const contentWidth = width - 2 * safeInsetX;
  const row = (y: number, rowHeight: number) => box(safeInsetX, y, contentWidth, rowHeight);

  const barGap = Math.max(4, round(width * 0.0035));
  const targetBarWidth = Math.max(5, round(width * 0.006));
  // A row of n bars has n - 1 gaps, so one gap is added before dividing. At a width of 1080 the
  // content is 908 wide, the gap 4 and the target 6: floor(912 / 10) gives 91 bars. `barWidth`
  // then shares out what the gaps leave, here 548 / 91, so that the row ends flush.
  const barCount = Math.max(48, Math.floor((contentWidth + barGap) / (targetBarWidth + barGap)));

  const brandSize = round(short * 0.072 * AUDIOGRAM_HEADER_SCALE);
  const nameIndent = brandSize + round(short * 0.018 * AUDIOGRAM_HEADER_SCALE);

  const badgeFontSize = round(short * ifVertical(0.032, 0.024) * AUDIOGRAM_BADGE_SCALE);
  const badgeMargin = round(short * 0.018 * AUDIOGRAM_BADGE_SCALE);
  const badgeHeight = round(short * ifVertical(0.064, 0.052) * AUDIOGRAM_BADGE_SCALE);
  const badgeWidth = round(codePointLength(badgeLabel) * badgeFontSize * 0.58 + 2 * badgeMargin);
  // Centres the badge on the brand mark. A badge taller than the mark would get a negative offset,
  // so it stays at the inset instead of rising above it.
  const badgeY = safeInsetY + Math.max(0, round((brandSize - badgeHeight) / 2));

  // A blank title is sized as the placeholder, but the placeholder itself isn't returned.
  const sizingTitle = title.trim() || UNTITLED_AUDIOGRAM;
  const characterCount = codePointLength(sizingTitle);
  const titleFontSize = round(short * titleFontScale(aspect, characterCount));
  const wraps =
    aspect === "square" &&
    /\s/.test(sizingTitle) &&
    estimatedTitleAdvanceEm(sizingTitle) * titleFontSize > contentWidth;
  const titleCentre = height * ifVertical(0.425, 0.39);
  const subtitleY = round(height * subtitleTopScale(aspect, characterCount, wraps));
  // Twice the distance from the title's centre to just above the subtitle, so that the box is
  // centred and still ends there. A wrapped title needs at least two lines of 1.04 em, the title's
  // line height in `AUDIOGRAM_TEXT_LOOKS`, plus 0.14 em to spare.
  const titleHeight = Math.max(
    round((subtitleY - round(short * 0.02) - titleCentre) * 2),
    wraps ? Math.ceil(titleFontSize * (1.04 * 2 + 0.14)) : 0,
  );
  const centredTitleY = round(titleCentre - titleHeight / 2);
  // The lowest top at which a wrapped title still clears the subtitle. On a 1080 square with 12
  // characters the height is 349 and the subtitle starts at 594, so this gives 241 and wins over
  // the centred 247.
  const lowestWrappedTitleY = subtitleY - Math.max(2, round(short * 0.004)) - titleHeight;

  return {
    width: width as number,
    height: height as number,
    safeInsetX,
    safeInsetY,
    brand: box(safeInsetX, safeInsetY, brandSize, brandSize),
    brandName: box(safeInsetX + nameIndent, safeInsetY, contentWidth - nameIndent, brandSize),
    brandFontSize: round(short * ifVertical(0.05, 0.038) * AUDIOGRAM_HEADER_SCALE),
    badge: box(width - safeInsetX - badgeWidth, badgeY, badgeWidth, badgeHeight),
    badgeFontSize,
    title: row(wraps ? Math.min(centredTitleY, lowestWrappedTitleY) : centredTitleY, titleHeight),
    titleFontSize,
    subtitle: row(subtitleY, round(height * ifVertical(0.075, 0.1))),
    subtitleFontSize: round(short * ifVertical(0.055, 0.042)),
    waveform: row(round(height * ifVertical(0.76, 0.7)), round(height * ifVertical(0.1, 0.11))),
    timeBaselineY: round(height * 0.915),
    timeFontSize: round(short * ifVertical(0.035, 0.026) * 1.5),
    barCount,
    barGap,
    barWidth: (contentWidth - barGap * (barCount - 1)) / barCount,
  };
}

function box(x: number, y: number, width: number, height: number): AudiogramBox {
  return { x, y, width, height };
}

/** As a share of the frame's shorter side. */
function titleFontScale(aspect: AudiogramAspect, characterCount: number) {
  const vertical = aspect === "vertical";
  if (characterCount <= 18) return vertical ? 0.17 : 0.145;
  if (characterCount <= 32) return vertical ? 0.145 : 0.12;
  if (characterCount <= 52) return vertical ? 0.11 : 0.09;
  return { vertical: 0.085, square: 0.065, landscape: 0.08 }[aspect];
}

/** As a share of the frame's height. */
function subtitleTopScale(aspect: AudiogramAspect, characterCount: number, wraps: boolean) {
  const vertical = aspect === "vertical";
  // A short title that wraps needs the lower subtitle to make room for its second line.
  if (characterCount <= 12) return vertical || wraps ? 0.55 : 0.515;
  if (characterCount <= 18) return vertical ? 0.575 : 0.55;
  if (!vertical) return 0.58;
  if (characterCount <= 32) return 0.6;
  return characterCount <= 52 ? 0.63 : 0.645;
}

/** The first that matches holds: "I", "M" and "W" don't count as capitals. */
const ADVANCES_EM: [RegExp, number][] = [
  [/\s/, 0.28],
  [/[ilIjtfr1.,'`!:;|]/, 0.32],
  [/[mwMW@%&]/, 0.82],
  [/[A-Z]/, 0.68],
  [/\p{ASCII}/u, 0.56],
];

/** The width on one line, without a font at hand. */
function estimatedTitleAdvanceEm(title: string) {
  const advances = [...title].map(
    (character) => ADVANCES_EM.find(([pattern]) => pattern.test(character))?.[1] ?? 1,
  );
  // The negative tracking applies between characters, hence one fewer than their count. "Hi all"
  // gives 2.48 - 0.045 * 5 = 2.255 em.
  return advances.reduce((sum, advance) => sum + advance, 0) - 0.045 * (advances.length - 1);
}
