// All that loads when somebody first draws: it is needed together, so it comes as one.
export { DrawingSessions } from "./DrawingSessions.tsx";
export { DrawingSheetTile } from "./DrawingSheetTile.tsx";
export { AnnotationLayer } from "./layer/AnnotationLayer.tsx";
