import { Stepper } from "../../look/controls/Stepper.tsx";
import { clampViewerZoom, VIEWER_MAX_ZOOM, VIEWER_MIN_ZOOM, VIEWER_ZOOM_STEP } from "./viewerRules.ts";
import "./ZoomStepper.css";

interface ZoomStepperProps {
  zoom: number;
  maxZoom?: number;
  /** What grows and shrinks, as it stands after «Увеличить». */
  subject: string;
  onZoom(zoom: number): void;
}

export function ZoomStepper({ zoom, maxZoom = VIEWER_MAX_ZOOM, subject, onZoom }: ZoomStepperProps) {
  // Larger where there is a longer way to go.
  const step = (VIEWER_ZOOM_STEP * maxZoom) / VIEWER_MAX_ZOOM;
  const percent = `${Math.round(zoom * 100)}%`;
  return (
    <Stepper
      className="zoomStepper"
      label="Масштаб"
      subject={subject}
      resetLabel={`Сбросить масштаб: ${percent}`}
      onLess={zoom > VIEWER_MIN_ZOOM ? () => onZoom(clampViewerZoom(zoom - step, maxZoom)) : undefined}
      onReset={() => onZoom(1)}
      onMore={zoom < maxZoom ? () => onZoom(clampViewerZoom(zoom + step, maxZoom)) : undefined}
    >
      {percent}
    </Stepper>
  );
}
