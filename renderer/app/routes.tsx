import { Outlet, type RouteObject } from "react-router";
import { OnboardingPage } from "../settings/setup/onboarding-page";
import { InstrumentThemeProvider, ThemeProvider } from "../theme/theme-provider";
import { TooltipProvider } from "../ui/tooltip";
import { AppLayout } from "./app-layout";
import { AppSettingsProvider } from "./app-settings";
import { AppUpdatesProvider } from "./app-updates";
import { DiskSpaceProvider } from "./disk-space";
import { HomePage } from "./home-page";
import { lazyComponent } from "./lazy-component";
import { loadLibraryModule, loadSettingsModule } from "./module-loaders";
import { MessageRegion } from "./notify";
import { OnboardingGate, OnboardingProvider } from "./onboarding";
import { FullWindow, MissingPage, PageFailure } from "./plain-views";
import { StudioPage } from "./studio-page";

/** The pages inside the main window's frame. */
const FRAMED_PAGES: RouteObject[] = [
  { path: "/", Component: HomePage },
  { path: "/studio", Component: StudioPage },
  { path: "/samples", Component: lazyComponent(loadLibraryModule, (m) => m.SamplesPage) },
  { path: "/sound-fx", Component: lazyComponent(loadLibraryModule, (m) => m.SoundFxPage) },
  { path: "/tones", Component: lazyComponent(loadLibraryModule, (m) => m.TonesPage) },
  { path: "/instruments", Component: lazyComponent(loadLibraryModule, (m) => m.InstrumentsPage) },
  { path: "/voices", Component: lazyComponent(loadLibraryModule, (m) => m.VoicesPage) },
  { path: "/musicians", Component: lazyComponent(loadLibraryModule, (m) => m.MusiciansPage) },
  { path: "/effects", Component: lazyComponent(loadLibraryModule, (m) => m.EffectsPage) },
  { path: "/settings", Component: lazyComponent(loadSettingsModule, (m) => m.SettingsPage) },
  { path: "*", element: <MissingPage leadsHome /> },
];

/** The pages that have a window to themselves, and none of the main window's providers. */
const SECONDARY_PAGES: RouteObject[] = [
  { path: "/documentation", Component: MissingPage },
  { path: "/about", Component: MissingPage },
  { path: "/licenses", Component: MissingPage },
  { path: "/feedback", Component: MissingPage },
];

const INSTRUMENT_PAGES: RouteObject[] = [{ path: "/instrument/*", Component: MissingPage }];

/** One bundle serves every window. The address decides what a window shows. */
export const ROUTES: RouteObject[] = [
  {
    Component: ThemedWindow,
    ErrorBoundary: WindowFailure,
    children: [
      {
        Component: MainWindow,
        children: [
          { path: "/onboarding", Component: OnboardingPage },
          {
            Component: GatedLayout,
            children: [{ ErrorBoundary: PageFailure, children: FRAMED_PAGES }],
          },
        ],
      },
      { Component: SecondaryWindow, children: SECONDARY_PAGES },
    ],
  },
  {
    Component: InstrumentWindow,
    children: [{ ErrorBoundary: PageFailure, children: INSTRUMENT_PAGES }],
  },
];

function ThemedWindow() {
  return (
    <ThemeProvider>
      <TooltipProvider>
        <Outlet />
      </TooltipProvider>
    </ThemeProvider>
  );
}

function MainWindow() {
  return (
    <AppSettingsProvider>
      <OnboardingProvider>
        <AppUpdatesProvider>
          <DiskSpaceProvider>
            <Outlet />
            <MessageRegion />
          </DiskSpaceProvider>
        </AppUpdatesProvider>
      </OnboardingProvider>
    </AppSettingsProvider>
  );
}

function GatedLayout() {
  return (
    <OnboardingGate>
      <AppLayout />
    </OnboardingGate>
  );
}

function SecondaryWindow() {
  return (
    <FullWindow>
      <Outlet />
    </FullWindow>
  );
}

function InstrumentWindow() {
  return (
    <InstrumentThemeProvider>
      <SecondaryWindow />
    </InstrumentThemeProvider>
  );
}

function WindowFailure() {
  return (
    <ThemeProvider>
      <FullWindow>
        <PageFailure />
      </FullWindow>
    </ThemeProvider>
  );
}
