import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import { createCanvas, GlobalFonts, loadImage, type SKRSContext2D } from "@napi-rs/canvas";
import { fittedLines } from "../../shared/audiogram/fitted-lines";
import { type AudiogramBox, UNTITLED_AUDIOGRAM } from "../../shared/audiogram/layout";
import {
  AUDIOGRAM_BRAND_NAME,
  AUDIOGRAM_OPACITIES,
  type AudiogramTextLook,
  audiogramBarHeight,
  audiogramGlow,
  audiogramPlayhead,
  audiogramTimeBox,
  audiogramTimeText,
  AUDIOGRAM_TEXT_LOOKS as LOOKS,
  white,
} from "../../shared/audiogram/look";
import { type AudiogramManifest, audiogramDurationSeconds } from "../../shared/audiogram/manifest";

type Context = SKRSContext2D;

/** Paints what stands still once. `paintStrip` gives the pixels of what moves, for any moment. */
export async function paintAudiogram(manifest: AudiogramManifest) {
  const { width, height, layout } = manifest;
  const fontFamily = registerFonts(manifest);
  const frame = createCanvas(width, height).getContext("2d");
  paintBackground(frame, manifest);
  await paintMark(frame, manifest);
  paintTexts(frame, manifest, fontFamily);
  paintBars(frame, manifest, AUDIOGRAM_OPACITIES.unplayedBar);
  const still = frame.getImageData(0, 0, width, height).data;

  const playhead = audiogramPlayhead(layout);
  const timeBox = audiogramTimeBox(layout);
  const strip = stripAround(playhead, timeBox, width);
  const stripOfFrame = () => frame.getImageData(strip.x, strip.y, strip.width, strip.height);
  const unplayed = stripOfFrame();
  paintBars(frame, manifest, 1);
  const played = stripOfFrame();

  const context = createCanvas(strip.width, strip.height).getContext("2d");
  context.translate(-strip.x, -strip.y);
  const setTime = typesetter(context, fontFamily, layout.timeFontSize, LOOKS.time);
  context.fontVariantNumeric = "tabular-nums";

  function paintStrip(playbackFraction: number) {
    const travelled = layout.waveform.width * playbackFraction;
    // The playhead covers the seam.
    const seam = Math.round(layout.waveform.x + travelled - strip.x);
    context.clearRect(strip.x, strip.y, strip.width, strip.height);
    context.putImageData(unplayed, 0, 0);
    context.putImageData(played, 0, 0, 0, 0, seam, strip.height);
    fillCapsule(context, { ...playhead, x: playhead.x + travelled }, 1);
    setTime([audiogramTimeText(playbackFraction, audiogramDurationSeconds(manifest))], timeBox);
    return context.canvas.data();
  }
  return { still, strip, paintStrip };
}

/** Each file holds one script of the typeface. What none has comes from the system's fonts. */
function registerFonts({ fontPaths, title, subtitle }: AudiogramManifest) {
  // Asked first, the Latin file would build "ế" from its own accents, one on top of the other.
  const isVietnamese = /[\u1ea0-\u1ef9]/.test(title + subtitle);
  const first = fontPaths.filter((path) => isVietnamese && basename(path).includes("vietnamese"));
  const families = [...new Set([...first, ...fontPaths])].map((path, index) => {
    const family = `Audiogram ${index}`;
    if (!GlobalFonts.registerFromPath(path, family)) throw new Error(`Unreadable font: ${path}`);
    return `"${family}"`;
  });
  return [...families, "sans-serif"].join(", ");
}

/** On even pixels, because the video stores one colour for each two by two. */
function stripAround(playhead: AudiogramBox, timeBox: AudiogramBox, frameWidth: number) {
  const even = (value: number) => 2 * Math.floor(value / 2);
  const x = even(playhead.x - 2);
  const y = even(playhead.y - 2);
  const bottom = even(timeBox.y + timeBox.height * 1.25);
  return { x, y, width: frameWidth - 2 * x, height: bottom - y };
}

function paintBackground(context: Context, { width, height, palette, layout }: AudiogramManifest) {
  // As CSS lays a gradient of 135 degrees: through the centre, and just reaching two corners.
  const reach = (width + height) / 4;
  const [x, y] = [width / 2, height / 2];
  const gradient = context.createLinearGradient(x - reach, y - reach, x + reach, y + reach);
  gradient.addColorStop(0, palette.start);
  gradient.addColorStop(1, palette.end);
  context.fillStyle = gradient;
  context.fillRect(0, 0, width, height);

  const glow = audiogramGlow(palette, layout);
  if (!glow) return;
  const light = context.createRadialGradient(glow.x, glow.y, 0, glow.x, glow.y, glow.radius);
  light.addColorStop(0, white(glow.opacity));
  light.addColorStop(1, white(0));
  context.fillStyle = light;
  context.fillRect(0, 0, width, height);
}

async function paintMark(context: Context, { brandPath, layout: { brand } }: AudiogramManifest) {
  const mark = await loadImage(await readFile(brandPath));
  const scale = Math.min(brand.width / mark.width, brand.height / mark.height);
  context.globalAlpha = AUDIOGRAM_OPACITIES.mark;
  context.imageSmoothingQuality = "high";
  context.drawImage(mark, brand.x, brand.y, mark.width * scale, mark.height * scale);
  context.globalAlpha = 1;
}

function paintTexts(context: Context, manifest: AudiogramManifest, fontFamily: string) {
  const { layout, badgeLabel } = manifest;
  const measure = (text: string) => context.measureText(text).width;
  const setter = (size: number, look: AudiogramTextLook) =>
    typesetter(context, fontFamily, size, look);

  setter(layout.brandFontSize, LOOKS.brandName)([AUDIOGRAM_BRAND_NAME], layout.brandName);

  const { badge, title, subtitle } = layout;
  fillCapsule(context, badge, AUDIOGRAM_OPACITIES.badge);
  const setBadge = setter(layout.badgeFontSize, LOOKS.badge);
  setBadge([badgeLabel], { ...badge, x: badge.x + (badge.width - measure(badgeLabel)) / 2 });

  function setFitted(
    text: string,
    box: AudiogramBox,
    largestSize: number,
    look: AudiogramTextLook,
  ) {
    setter(largestSize, look);
    const { size, lines } = fittedLines(text, box, { largestSize, ...look }, measure);
    setter(size, look)(lines, box);
  }
  setFitted(manifest.title.trim() || UNTITLED_AUDIOGRAM, title, layout.titleFontSize, LOOKS.title);
  setFitted(manifest.subtitle, subtitle, layout.subtitleFontSize, LOOKS.subtitle);
}

/** Chooses the font. The answer sets lines as a page does: from the left, centred in the height. */
function typesetter(context: Context, family: string, size: number, look: AudiogramTextLook) {
  context.font = `${look.weight} ${size}px ${family}`;
  context.letterSpacing = `${look.letterSpacingEm * size}px`;
  const { fontBoundingBoxAscent, fontBoundingBoxDescent } = context.measureText("x");
  const lineHeight = size * look.lineHeight;
  const baseline = (lineHeight + fontBoundingBoxAscent - fontBoundingBoxDescent) / 2;
  return (lines: string[], box: AudiogramBox) => {
    const top = box.y + (box.height - lines.length * lineHeight) / 2;
    context.fillStyle = white(look.opacity);
    for (const [index, line] of lines.entries()) {
      context.fillText(line, box.x, top + index * lineHeight + baseline);
    }
  };
}

function paintBars(context: Context, { bars, layout }: AudiogramManifest, opacity: number) {
  const { waveform, barWidth, barGap } = layout;
  for (const [index, value] of bars.entries()) {
    const height = waveform.height * audiogramBarHeight(value);
    const x = waveform.x + index * (barWidth + barGap);
    const y = waveform.y + (waveform.height - height) / 2;
    fillCapsule(context, { x, y, width: barWidth, height }, opacity);
  }
}

function fillCapsule(context: Context, { x, y, width, height }: AudiogramBox, opacity: number) {
  context.fillStyle = white(opacity);
  context.beginPath();
  context.roundRect(x, y, width, height, Math.min(width, height) / 2);
  context.fill();
}
