import { NotificationsPopover } from "./titlebar-panels/notifications-popover";
import { RecentGenerationsPopover } from "./titlebar-panels/recent-generations-popover";
import { StabilityCreditsGate } from "./titlebar-panels/stability-credits";

/** The strip by which the window is moved. Its left end stays free for the window's own buttons. */
export function Titlebar() {
  return (
    <header className="drag-region relative z-30 flex h-(--titlebar-height) shrink-0 items-center justify-end gap-1 bg-background pr-4 pl-24">
      <StabilityCreditsGate />
      <RecentGenerationsPopover />
      <NotificationsPopover />
    </header>
  );
}
