import { Search } from "lucide-react";
import type { ComponentProps } from "react";
import { cn } from "./class-names";
import { Input } from "./input";

/** `className` is for the box around the field and its icon. */
export function SearchInput({ className, ...props }: ComponentProps<"input">) {
  return (
    <div className={cn("relative", className)}>
      <Search className="pointer-events-none absolute top-2 left-2.5 size-4 text-muted-foreground" />
      <Input
        type="search"
        spellCheck={false}
        className="rounded-control bg-(color:--search-input-surface) pl-8.5 text-[0.8125rem] [&::-webkit-search-cancel-button]:opacity-60 [&::-webkit-search-cancel-button]:grayscale"
        {...props}
      />
    </div>
  );
}
