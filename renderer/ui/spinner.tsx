import { LoaderCircle, type LucideProps } from "lucide-react";
import { cn } from "./class-names";

export function Spinner({ className, ...props }: LucideProps) {
  return (
    <LoaderCircle
      data-slot="spinner"
      className={cn("size-4 shrink-0 animate-spin", className)}
      {...props}
    />
  );
}
