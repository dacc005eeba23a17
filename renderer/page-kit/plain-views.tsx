import { CircleAlert, Compass, type LucideIcon } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { Link, useLocation, useNavigate } from "react-router";
import { Button } from "../ui/button";
import { IconTile } from "../ui/icon-tile";

/** A few words in the middle of the room where a page would be. */
export function PlainView({
  icon: Icon,
  title,
  description,
  heading: Heading = "h1",
  children,
}: {
  icon: LucideIcon;
  title: string;
  description?: string;
  /** "h2" inside a page that has a heading of its own. */
  heading?: "h1" | "h2";
  /** The way on. */
  children?: ReactNode;
}) {
  return (
    <div className="m-auto flex max-w-md flex-col items-center gap-2 p-8 text-center">
      <IconTile className="mb-2 size-12">
        <Icon className="size-5.5" />
      </IconTile>
      <Heading className="section-title">{title}</Heading>
      {description && <p className="text-balance text-muted-foreground">{description}</p>}
      {children && <div className="mt-3 flex gap-2">{children}</div>}
    </div>
  );
}

export function FailureView({
  onRetry,
  ...view
}: Pick<ComponentProps<typeof PlainView>, "title" | "heading"> & { onRetry: () => void }) {
  return (
    <div role="alert" className="flex flex-1">
      <PlainView icon={CircleAlert} description="The log has the details." {...view}>
        <Button onClick={onRetry}>Try again</Button>
      </PlainView>
    </div>
  );
}

/** Stands in for a page that threw while it was drawn. The root has reported the error. */
export function PageFailure() {
  const location = useLocation();
  const navigate = useNavigate();
  // The router forgets an error at every navigation, also one to the same address.
  const retry = () => navigate(location, { replace: true, state: location.state });
  return <FailureView title="Something went wrong on this page" onRetry={retry} />;
}

export function MissingPage({ leadsHome = false }: { leadsHome?: boolean }) {
  return (
    <PlainView icon={Compass} title="There is no page here.">
      {leadsHome && (
        <Button asChild>
          <Link to="/">Go Home</Link>
        </Button>
      )}
    </PlainView>
  );
}

/** For what fills a window without the main layout, with a strip by which to move the window. */
export function FullWindow({ children }: { children: ReactNode }) {
  return (
    <main className="flex h-dvh scroll-pt-14 flex-col overflow-y-auto [scrollbar-gutter:stable_both-edges]">
      <div className="drag-region sticky top-0 z-30 -mb-10 h-10 shrink-0 bg-background/80 backdrop-blur-lg" />
      {children}
    </main>
  );
}
