interface Area {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Centred on whole points, and never larger than the screen leaves room for. */
export function mainWindowGeometry(workArea: Area) {
  const width = Math.min(1200, workArea.width);
  const height = Math.min(800, workArea.height);
  return {
    width,
    height,
    minWidth: Math.min(960, width),
    minHeight: Math.min(600, height),
    x: workArea.x + Math.floor((workArea.width - width) / 2),
    y: workArea.y + Math.floor((workArea.height - height) / 2),
  };
}
