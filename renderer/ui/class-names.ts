import { type ClassValue, clsx } from "clsx";
import { extendTailwindMerge } from "tailwind-merge";

// The names that theme/page.css adds to Tailwind's own scales.
const merge = extendTailwindMerge({
  extend: {
    theme: {
      radius: ["control", "card", "panel", "pill"],
      shadow: ["floating", "raised"],
      animate: ["fade-in", "fade-out", "pop-in", "pop-out", "slide-in", "slide-out", "late", "dim"],
    },
  },
});

/** Joins class names. Of two that set the same thing, the later one stays. */
export function cn(...classes: ClassValue[]) {
  return merge(clsx(classes));
}
