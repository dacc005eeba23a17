/*
 * Decides from the address which page a window shows and which providers stand around it. Routes
 * without a path only wrap their children, and a wrapper's Outlet marks where the matched child is
 * drawn. Two trees stand side by side: ThemedWindow holds the main window and the secondary pages,
 * while InstrumentWindow holds the addresses under /instrument. React Router ranks paths by how
 * specific they are and not by their order, so "/about" wins over the "*" that is listed before
 * it. Pages given to lazyComponent are picked out of a module that its loader brings in.
 */
import { Outlet, type RouteObject } from "react-router";
import { EDITOR_SPIKE_PATH } from "../../shared/editor-spike";
import {
  AUDIOGRAM_ROUTE_PATTERN,
  generatedAudioCreatePath,
  generatedAudioEditorRoutePattern,
  getGeneratedAudioOwner,
} from "../api/generated-audio-owner";
import type { ComposedKind } from "../composers/drafts";
import { SamplePickerSlot } from "../composers/songs/audio-input/sample-picker-slot";
import { AppSettingsProvider } from "../page-kit/app-settings";
import { AppUpdatesProvider } from "../page-kit/app-updates";
import { DiskSpaceProvider } from "../page-kit/disk-space";
import { lazyComponent } from "../page-kit/lazy-component";
import { MessageRegion } from "../page-kit/notify";
import { OnboardingGate, OnboardingProvider } from "../page-kit/onboarding";
import { FullWindow, MissingPage, PageFailure } from "../page-kit/plain-views";
import { GeneratedAudioPresetGuardProvider } from "../page-kit/preset-guard";
import { OnboardingPage } from "../settings/setup/onboarding-page";
import { TooltipProvider } from "../ui/tooltip";
import { AppLayout } from "./app-layout";
import { HomePage } from "./home/home-page";
import {
  GENERATED_AUDIO_ROUTE_LOADERS,
  loadAboutModule,
  loadAudiogramModule,
  loadColliderModule,
  loadDocumentationModule,
  loadEditorSpikeModule,
  loadFeedbackModule,
  loadJamModule,
  loadLibraryModule,
  loadLicensesModule,
  loadModelsModule,
  loadPlaylistsModule,
  loadProjectsModule,
  loadSamplePickerModule,
  loadSettingsModule,
  loadVorelModule,
} from "./module-loaders";
import { StudioPage } from "./studio-page";
import { InstrumentThemeProvider, ThemeProvider } from "./theme-provider";

/**
 * Made once at module level so that the component keeps one identity. A component type created
 * during a render would be a new one each time, and React would remount the dialog and lose its
 * state.
 */
const SamplePicker = lazyComponent(loadSamplePickerModule, (m) => m.SongSamplePickerDialog);

/** The pages inside the main window's frame. */
const FRAMED_PAGES: RouteObject[] = [
  { path: "/", Component: HomePage },
  { path: "/studio", Component: StudioPage },
  {
    element: (
      <SamplePickerSlot value={SamplePicker}>
        <Outlet />
      </SamplePickerSlot>
    ),
    children: pagesOfKind("song", "SongsPage"),
  },
  ...pagesOfKind("sample", "SamplesPage"),
  ...pagesOfKind("sound-fx", "SoundFxPage"),
  ...pagesOfKind("tone", "TonesPage"),
  {
    path: AUDIOGRAM_ROUTE_PATTERN,
    Component: lazyComponent(loadAudiogramModule, (m) => m.AudiogramPage),
  },
  { path: "/projects", Component: lazyComponent(loadProjectsModule, (m) => m.ProjectsPage) },
  {
    path: "/projects/:projectId",
    Component: lazyComponent(loadProjectsModule, (m) => m.ProjectDetailPage),
  },
  { path: "/playlists", Component: lazyComponent(loadPlaylistsModule, (m) => m.PlaylistsPage) },
  { path: "/instruments", Component: lazyComponent(loadLibraryModule, (m) => m.InstrumentsPage) },
  { path: "/voices", Component: lazyComponent(loadLibraryModule, (m) => m.VoicesPage) },
  { path: "/musicians", Component: lazyComponent(loadLibraryModule, (m) => m.MusiciansPage) },
  { path: "/effects", Component: lazyComponent(loadLibraryModule, (m) => m.EffectsPage) },
  { path: "/models", Component: lazyComponent(loadModelsModule, (m) => m.ModelsPage) },
  { path: "/settings", Component: lazyComponent(loadSettingsModule, (m) => m.SettingsPage) },
  { path: "*", element: <MissingPage leadsHome /> },
];

/** The pages that have a window to themselves, and none of the main window's providers. */
const SECONDARY_PAGES: RouteObject[] = [
  {
    path: "/documentation",
    Component: lazyComponent(loadDocumentationModule, (m) => m.DocumentationPage),
  },
  {
    path: EDITOR_SPIKE_PATH,
    Component: lazyComponent(loadEditorSpikeModule, (m) => m.EditorSpikePage),
  },
  { path: "/about", Component: lazyComponent(loadAboutModule, (m) => m.AboutPage) },
  { path: "/licenses", Component: lazyComponent(loadLicensesModule, (m) => m.LicensesPage) },
  { path: "/feedback", Component: lazyComponent(loadFeedbackModule, (m) => m.FeedbackPage) },
];

/**
 * The last entry catches addresses such as /instrument/unknown. Its fixed first segment outranks
 * the bare "*" of the framed pages, so a wrong instrument address stays in the instrument tree
 * instead of opening the main window's frame.
 */
const INSTRUMENT_PAGES: RouteObject[] = [
  { path: "/instrument/jam", Component: lazyComponent(loadJamModule, (m) => m.JamPage) },
  {
    path: "/instrument/collider",
    Component: lazyComponent(loadColliderModule, (m) => m.ColliderPage),
  },
  { path: "/instrument/vorel", Component: lazyComponent(loadVorelModule, (m) => m.VorelPage) },
  { path: "/instrument/*", Component: MissingPage },
];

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
      ...SECONDARY_PAGES,
    ],
  },
  {
    Component: InstrumentWindow,
    children: [{ ErrorBoundary: PageFailure, children: INSTRUMENT_PAGES }],
  },
];

/** A kind's library, its create page and the editor of one item. */
function pagesOfKind(
  kind: ComposedKind,
  library: "SongsPage" | "SamplesPage" | "SoundFxPage" | "TonesPage",
): RouteObject[] {
  // This runs while FRAMED_PAGES is being evaluated, further up in the module. A hoisted function
  // declaration allows that; an arrow function held in a const down here would throw as the module
  // loads.
  const { loadLibrary, loadCreate, loadEditor } = GENERATED_AUDIO_ROUTE_LOADERS[kind];
  // The name of the library's export differs from kind to kind, which is why the caller passes it
  // in.
  const Library = lazyComponent(loadLibrary, (m) => m[library]);
  // The create and editor modules use the same export name for each kind, so these pages learn
  // their kind from the projectKind prop given below.
  const Create = lazyComponent(loadCreate, (m) => m.GeneratedAudioCreatePage);
  const Editor = lazyComponent(loadEditor, (m) => m.GeneratedAudioEditorPage);
  return [
    { path: getGeneratedAudioOwner(kind).libraryPath, element: <Library /> },
    { path: generatedAudioCreatePath(kind), element: <Create projectKind={kind} /> },
    { path: generatedAudioEditorRoutePattern(kind), element: <Editor projectKind={kind} /> },
  ];
}

/**
 * ThemeProvider holds back its children until the theme is known, so no page under this route, and
 * none of the main window's providers, mounts or starts an effect before then.
 */
function ThemedWindow() {
  return (
    <ThemeProvider>
      <TooltipProvider>
        <Outlet />
      </TooltipProvider>
    </ThemeProvider>
  );
}

/**
 * As a layout route this stays mounted while its child routes change, so the providers keep their
 * state from onboarding through to the framed pages. MessageRegion stands beside the Outlet, so a
 * change of page doesn't unmount it.
 */
function MainWindow() {
  return (
    <AppSettingsProvider>
      <OnboardingProvider>
        <AppUpdatesProvider>
          <DiskSpaceProvider>
            <GeneratedAudioPresetGuardProvider>
              <Outlet />
            </GeneratedAudioPresetGuardProvider>
            <MessageRegion />
          </DiskSpaceProvider>
        </AppUpdatesProvider>
      </OnboardingProvider>
    </AppSettingsProvider>
  );
}

/**
 * The onboarding page is a sibling of this route and is therefore drawn without passing the gate.
 * The error boundary for framed pages sits on the route beneath this one, so a page that throws is
 * replaced inside the layout and the layout itself stays.
 */
function GatedLayout() {
  return (
    <OnboardingGate>
      <AppLayout />
    </OnboardingGate>
  );
}

/**
 * Takes its theme from a constant, so unlike ThemedWindow it has nothing to wait for. The column
 * is as high as the window, and a failed page's message appears inside it too, because the
 * boundary is on the child route.
 */
function InstrumentWindow() {
  return (
    <InstrumentThemeProvider>
      <TooltipProvider>
        <div className="flex h-dvh flex-col">
          <Outlet />
        </div>
      </TooltipProvider>
    </InstrumentThemeProvider>
  );
}

/**
 * Drawn in place of ThemedWindow when an error gets past the inner boundary, for instance from a
 * secondary page or one of the main window's providers. The ThemeProvider above the failed page is
 * gone by then, so this view brings its own.
 */
function WindowFailure() {
  return (
    <ThemeProvider>
      <FullWindow>
        <PageFailure />
      </FullWindow>
    </ThemeProvider>
  );
}
