/*
 * Starts the renderer: finds the mount element, sets up error reports and the wheel handling, then
 * renders the routes. The listeners come before the render, so errors during it are reported too.
 */
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { createBrowserRouter } from "react-router";
import { RouterProvider } from "react-router/dom";
import { reportRendererDiagnostic } from "./api/renderer-diagnostics";
import { ROUTES } from "./app/routes";
import { BASE_TOKEN_STYLESHEET } from "./theme/theme-stylesheets";
import { keepWheelFromNumberFields } from "./ui/number-field-wheel";

const mount = document.getElementById("app");
if (!mount) throw new Error("The page document has no mount element.");

window.addEventListener("error", (event) => {
  // Some error events carry no error object, and then the message is reported.
  reportRendererDiagnostic("uncaught page error", event.error ?? event.message);
});
window.addEventListener("unhandledrejection", (event) => {
  reportRendererDiagnostic("unhandled page rejection", event.reason);
});

keepWheelFromNumberFields();

// An instrument window brings a whole stylesheet of its own, which the base one would undo in part.
const isInstrumentWindow = window.location.pathname.startsWith("/instrument/");

// Covers errors that an error boundary catches. React reports uncaught ones to the window, where
// the listener above receives them.
createRoot(mount, {
  onCaughtError: (error) =>
    reportRendererDiagnostic("page render failed", error, { path: window.location.pathname }),
}).render(
  <StrictMode>
    {!isInstrumentWindow && <style>{BASE_TOKEN_STYLESHEET}</style>}
    <RouterProvider router={createBrowserRouter(ROUTES)} />
  </StrictMode>,
);
