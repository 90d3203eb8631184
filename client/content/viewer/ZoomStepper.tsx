import { Stepper } from "../../look/controls/Stepper.tsx";
import { clampViewerZoom, VIEWER_MAX_ZOOM, VIEWER_MIN_ZOOM, VIEWER_ZOOM_STEP } from "./viewerRules.ts";
import "./ZoomStepper.css";

interface ZoomStepperProps {
  zoom: number;
  /** What grows and shrinks, as it stands after «Увеличить». */
  subject: string;
  onZoom(zoom: number): void;
}

export function ZoomStepper({ zoom, subject, onZoom }: ZoomStepperProps) {
  const percent = `${Math.round(zoom * 100)}%`;
  return (
    <Stepper
      className="zoomStepper"
      label="Масштаб"
      subject={subject}
      resetLabel={`Сбросить масштаб: ${percent}`}
      onLess={zoom > VIEWER_MIN_ZOOM ? () => onZoom(clampViewerZoom(zoom - VIEWER_ZOOM_STEP)) : undefined}
      onReset={() => onZoom(1)}
      onMore={zoom < VIEWER_MAX_ZOOM ? () => onZoom(clampViewerZoom(zoom + VIEWER_ZOOM_STEP)) : undefined}
    >
      {percent}
    </Stepper>
  );
}
