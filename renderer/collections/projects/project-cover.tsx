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
  const [decodedUrl, setDecodedUrl] = useState<string>();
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
          decoding="async"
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

/** Fetched when the box first nears the window, and anew only for another revision. */
function useCoverUrl(
  box: RefObject<HTMLElement | null>,
  { id, hasCoverImage, coverRevision }: TolmiraProject,
) {
  const [fetched, setFetched] = useState<{ revision: string; url: string } | null>(null);
  useEffect(() => {
    if (!hasCoverImage || !box.current) return;
    let url: string | undefined;
    let wanted = true;

    async function fetchCover() {
      const blob = await fetchProjectImage(id).catch(() => null);
      if (!blob || !wanted) return;
      url = URL.createObjectURL(blob);
      setFetched({ revision: coverRevision, url });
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
      if (url) URL.revokeObjectURL(url);
    };
  }, [box, id, hasCoverImage, coverRevision]);
  return fetched?.revision === coverRevision ? fetched.url : null;
}
