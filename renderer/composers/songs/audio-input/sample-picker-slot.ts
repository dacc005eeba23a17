import { type ComponentType, createContext } from "react";

export interface SamplePick {
  sampleProjectId: string;
  variationId: string;
  title: string;
}

export interface SamplePickerProps {
  open: boolean;
  onOpenChange(open: boolean): void;
  disabled: boolean;
  onPick(pick: SamplePick): void;
}

/** The picker shows the library's cards, which stand above the composers. The routes hand it in. */
export const SamplePickerSlot = createContext<ComponentType<SamplePickerProps> | null>(null);
