export { ZoomIn as ZoomInIcon, ZoomOut as ZoomOutIcon } from "lucide-react";
