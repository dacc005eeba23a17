import type { ComponentProps, ReactNode } from "react";
import { Button } from "../../ui/button";
import {
  Popover,
  PopoverContent,
  PopoverHeader,
  PopoverTitle,
  PopoverTrigger,
} from "../../ui/popover";

interface TitlebarPanelProps extends ComponentProps<typeof Popover> {
  icon: ReactNode;
  title: string;
}

/** An icon in the title bar with a panel below it. The children live only while it is open. */
export function TitlebarPanel({ icon, title, children, ...popover }: TitlebarPanelProps) {
  return (
    <Popover {...popover}>
      <PopoverTrigger asChild>
        <Button
          variant="ghost"
          size="icon-sm"
          className="no-drag text-muted-foreground hover:text-foreground aria-expanded:text-foreground"
          aria-label={`Open ${title.toLowerCase()}`}
        >
          {icon}
        </Button>
      </PopoverTrigger>
      <PopoverContent align="end" sideOffset={6} aria-label={title} className="w-md gap-0 p-0">
        <PopoverHeader className="h-12 justify-center border-b px-4">
          <PopoverTitle>{title}</PopoverTitle>
        </PopoverHeader>
        <div className="max-h-[min(70vh,40rem)] overflow-y-auto rounded-b-[inherit]">
          {children}
        </div>
      </PopoverContent>
    </Popover>
  );
}

/** For an action whose button is about to go: it would take the keyboard's place with it. */
export function focusPanelAround(element: Element | null) {
  element?.closest<HTMLElement>("[data-slot=popover-content]")?.focus();
}

/** What a panel says in place of its list. */
export function PanelNote({ children }: { children: ReactNode }) {
  return <p className="px-4 py-8 text-center text-muted-foreground">{children}</p>;
}
