const UNITS = ["KB", "MB", "GB", "TB"];

export function formatBytes(bytes: number) {
  if (!Number.isFinite(bytes) || bytes < 0) return "—";
  if (bytes < 1024) return `${bytes} B`;

  let value = bytes / 1024;
  let unit = 0;
  for (; value >= 1024 && unit < UNITS.length - 1; unit++) value /= 1024;

  const decimals = value >= 10 ? 0 : Math.min(unit, 2);
  return `${Number(value.toFixed(decimals))} ${UNITS[unit]}`;
}
