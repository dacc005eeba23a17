// The bridge script of the About, Documentation and Licenses windows.
import { exposeAppThemeBridge } from "./theme-bridge";

exposeAppThemeBridge();
