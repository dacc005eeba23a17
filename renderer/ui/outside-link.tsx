import type { ReactNode } from "react";

export interface OutsideLinkProps {
  href: string;
  children: ReactNode;
}

/** The host opens it in the user's web browser. */
export function OutsideLink(props: OutsideLinkProps) {
  return <a target="_blank" rel="noreferrer" className="text-link" {...props} />;
}
