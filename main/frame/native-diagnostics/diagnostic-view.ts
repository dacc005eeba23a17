const AREAS = new Set(
  "studio projects songs samples sound-fx tones instrument instruments voices musicians effects models settings onboarding about documentation licenses feedback editor-spike".split(
    " ",
  ),
);
const FIXED_SEGMENTS = new Set([
  "new",
  "create",
  "edit",
  "editor",
  "audiogram",
  "jam",
  "collider",
  "vorel",
]);

/** A page's address as its route alone, so that the log names none of the user's items. */
export function diagnosticView(address: string) {
  if (!URL.canParse(address)) return "unknown";
  const [area, ...rest] = new URL(address).pathname.split("/").filter(Boolean);
  if (area === undefined) return "/";
  if (!AREAS.has(area)) return "other";
  const segments = rest
    .slice(0, 3)
    .map((segment) => (FIXED_SEGMENTS.has(segment) ? segment : ":id"));
  return `/${[area, ...segments].join("/")}`;
}
