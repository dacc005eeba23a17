import { BookOpen, Boxes, CircleArrowDown, Settings } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { Link, useLocation, useNavigate } from "react-router";
import type { ProductArea } from "../../shared/product-area-gradients";
import type { UpdateStatus } from "../../shared/updates";
import { useAppSettings } from "../page-kit/app-settings";
import { useAppUpdates } from "../page-kit/app-updates";
import { notify } from "../page-kit/notify";
import { AppMark, PlainAppMark } from "../theme/app-mark";
import { PRODUCT_AREA_ICONS, ProductAreaGradientIcon } from "../theme/area-icons";
import { Button } from "../ui/button";
import { Tooltip, TooltipContent, TooltipTrigger } from "../ui/tooltip";
import { preloadRouteModule } from "./module-loaders";

const NAVIGATION_ITEMS: { title: string; url: string; area?: ProductArea }[] = [
  { title: "Home", url: "/" },
  { title: "Songs", url: "/songs", area: "songs" },
  { title: "Samples", url: "/samples", area: "samples" },
  { title: "Sound FX", url: "/sound-fx", area: "sound-fx" },
  { title: "Tones", url: "/tones", area: "tones" },
  { title: "Instruments", url: "/instruments", area: "instruments" },
  { title: "Projects", url: "/projects", area: "projects" },
  { title: "Playlists", url: "/playlists", area: "playlists" },
];

/**
 * The rail. It never expands: titles are for tooltips and for the ear. In a low window its entries
 * move closer together, so that all of them stay in sight.
 */
export function AppSidebar() {
  return (
    <nav
      aria-label="Main"
      className="mb-[calc(var(--preview-bar-room)+0.75rem)] ml-3 flex shrink-0 select-none flex-col gap-1 short:gap-0 overflow-y-auto rounded-panel border border-sidebar-border bg-sidebar p-1.5 [scrollbar-width:thin]"
    >
      <NavMain />
      <NavSecondary />
    </nav>
  );
}

function NavMain() {
  const { settings, loading } = useAppSettings();
  const { pathname } = useLocation();
  const items = NAVIGATION_ITEMS.filter(
    ({ area }) => !loading && (area !== "instruments" || settings.instrumentsEnabled),
  );
  return (
    <ul aria-label="Platform" className="contents">
      {items.map(({ title, url, area }) => {
        const active = area ? pathname.startsWith(url) : pathname === url;
        return (
          <RailLink key={url} title={title} url={url} active={active}>
            <NavigationIcon area={area} active={active} />
          </RailLink>
        );
      })}
    </ul>
  );
}

function NavigationIcon({ area, active }: { area?: ProductArea; active: boolean }) {
  if (!area) return active ? <AppMark className="size-5" /> : <PlainAppMark className="size-5" />;
  const Icon = PRODUCT_AREA_ICONS[area];
  return active ? <ProductAreaGradientIcon area={area} /> : <Icon />;
}

function NavSecondary() {
  const { pathname } = useLocation();
  const navigate = useNavigate();

  function openDocumentation() {
    const openWindow = window.electronAPI?.openDocumentationWindow;
    if (!openWindow) return navigate("/documentation");
    return openWindow().catch(() => notify.error("Couldn’t open Documentation"));
  }

  return (
    <ul className="contents *:first:mt-auto">
      <SidebarUpdateBadge />
      <RailLink title="Models" url="/models" active={pathname === "/models"}>
        <Boxes />
      </RailLink>
      <RailLink title="Settings" url="/settings" active={pathname === "/settings"}>
        <Settings />
      </RailLink>
      <RailEntry title="Documentation" onClick={openDocumentation}>
        <BookOpen />
      </RailEntry>
    </ul>
  );
}

const UPDATE_TITLES: Partial<Record<UpdateStatus, string>> = {
  available: "Update available",
  error: "Update available",
  downloading: "Downloading update…",
  downloaded: "Update ready",
};

function SidebarUpdateBadge() {
  const { state, open } = useAppUpdates();
  const title = state?.release && UPDATE_TITLES[state.status];
  if (!title) return null;
  return (
    <RailEntry title={title} onClick={() => open()}>
      <CircleArrowDown className="text-(color:--update-available-foreground)" />
    </RailEntry>
  );
}

function RailLink(props: { title: string; url: string; active: boolean; children: ReactNode }) {
  const { title, url, active, children } = props;
  const preload = () => preloadRouteModule(url);
  return (
    <RailEntry title={title} asChild onPointerEnter={preload} onFocus={preload}>
      <Link to={url} aria-current={active ? "page" : undefined}>
        {children}
      </Link>
    </RailEntry>
  );
}

function RailEntry({ title, ...props }: ComponentProps<typeof Button> & { title: string }) {
  return (
    <li className="flex h-10 min-h-5">
      <Tooltip>
        <TooltipTrigger asChild>
          <Button
            variant="ghost"
            aria-label={title}
            className="h-auto w-10 p-0 text-muted-foreground hover:text-foreground aria-[current]:bg-foreground/8 aria-[current]:text-foreground [&_svg:not([class*='size-'])]:size-5"
            {...props}
          />
        </TooltipTrigger>
        <TooltipContent side="right" sideOffset={8}>
          {title}
        </TooltipContent>
      </Tooltip>
    </li>
  );
}
