import { type RefObject, useEffect, useRef, useState } from "react";
import type { ProjectCoverGradientId, TolmiraProject } from "../../../shared/projects";
import { fetchProjectImage } from "../../api/projects-client";
import { cn } from "../../ui/class-names";

export const PROJECT_COVER_GRADIENT_STYLES = {
  sunset: "bg-linear-to-br from-yellow-300 via-orange-500 to-red-700",
  orchid: "bg-linear-to-br from-fuchsia-400 via-violet-600 to-indigo-800",
  lagoon: "bg-linear-to-br from-cyan-300 via-teal-500 to-blue-800",
  grove: "bg-linear-to-br from-lime-300 via-emerald-500 to-teal-800",
  ember: "bg-linear-to-br from-amber-300 via-rose-500 to-fuchsia-800",
  dusk: "bg-linear-to-br from-orange-300 via-purple-600 to-neutral-900",
} satisfies Record<ProjectCoverGradientId, string>;

/** The gradient, and over it the image once that has come and could be decoded. */
export function ProjectCover({
  project,
  className,
}: {
  project: TolmiraProject;
  className?: string;
}) {
  const box = useRef<HTMLDivElement>(null);
  const url = useCoverUrl(box, project);
  const [decodedUrl, setDecodedUrl] = useState(url);
  const shown = url !== null && url === decodedUrl;
  return (
    <div
      ref={box}
      data-slot="project-cover"
      className={cn(
        "relative overflow-hidden",
        PROJECT_COVER_GRADIENT_STYLES[project.coverGradient],
        className,
      )}
    >
      {!shown && (
        <div className="absolute inset-0 bg-[radial-gradient(circle_at_72%_16%,rgb(255_255_255/0.36),transparent_38%)]" />
      )}
      {url && (
        <img
          src={url}
          alt=""
          decoding="sync"
          draggable={false}
          onLoad={() => setDecodedUrl(url)}
          className={cn(
            "absolute inset-0 size-full object-cover transition-opacity duration-300",
            !shown && "opacity-0",
          )}
        />
      )}
    </div>
  );
}

/** The cover of each Project as it was last seen, in some 100 KB. */
const seenCovers = new Map<string, { revision: string; url: string }>();

/** Fetched when the box first nears the window, and anew only for another revision. */
function useCoverUrl(
  box: RefObject<HTMLElement | null>,
  { id, hasCoverImage, coverRevision }: TolmiraProject,
) {
  const [cover, setCover] = useState(seenCovers.get(id));
  const url = cover?.revision === coverRevision ? cover.url : null;
  const isMissing = hasCoverImage && url === null;
  useEffect(() => {
    if (!isMissing || !box.current) return;
    let wanted = true;

    async function fetchCover() {
      const fetched = await fetchSmallCover(id).catch(() => null);
      if (!fetched || !wanted) return;
      const seen = { revision: coverRevision, url: fetched };
      seenCovers.set(id, seen);
      setCover(seen);
    }

    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some((entry) => entry.isIntersecting)) return;
        observer.disconnect();
        void fetchCover();
      },
      { root: box.current.closest("[data-slot=page-scroll-area]"), rootMargin: "50% 0px" },
    );
    observer.observe(box.current);
    return () => {
      wanted = false;
      observer.disconnect();
    };
  }, [box, id, isMissing, coverRevision]);
  return url;
}

/** In pixels. Enough for the largest box on a Retina display. */
const SHORTER_SIDE = 720;

/** A photo takes half a second to decode. Its small copy is there with the page's first frame. */
async function fetchSmallCover(projectId: string) {
  const photo = await createImageBitmap(await fetchProjectImage(projectId));
  const scale = Math.min(1, SHORTER_SIDE / Math.min(photo.width, photo.height));
  const canvas = document.createElement("canvas");
  canvas.width = photo.width * scale;
  canvas.height = photo.height * scale;
  const context = canvas.getContext("2d");
  if (!context) return null;
  context.imageSmoothingQuality = "high";
  context.drawImage(photo, 0, 0, canvas.width, canvas.height);
  photo.close();
  return canvas.toDataURL("image/webp");
}
