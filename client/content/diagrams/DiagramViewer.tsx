import { clamp } from "../../../shared/untrusted.ts";
import { Button } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { MinusGlyph, PlusGlyph } from "../../look/icons/glyphs.ts";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import type { LegendItem } from "./chartLegend.ts";
import { DiagramLegend } from "./DiagramLegend.tsx";
import type { DiagramPicture } from "./diagramRenderer.ts";

interface DiagramViewerProps {
  picture: DiagramPicture;
  legend: readonly LegendItem[];
  zoom: number;
  onZoom: (zoom: number) => void;
  onClose: () => void;
}

const ZOOM = { least: 0.5, most: 3, step: 0.1 };

export function DiagramViewer({ picture, legend, zoom, onZoom, onClose }: DiagramViewerProps) {
  const zoomBy = (change: number) => onZoom(clamp(Math.round((zoom + change) * 100) / 100, ZOOM.least, ZOOM.most));
  // Fits the window, but a very wide one only as far as it can still be zoomed to its own size.
  const width = `calc(clamp(${picture.width / ZOOM.most}px, 100%, ${picture.width}px) * ${zoom})`;
  const controls = (
    <>
      <IconButton
        icon={MinusGlyph}
        label="Уменьшить"
        disabled={zoom <= ZOOM.least}
        onClick={() => zoomBy(-ZOOM.step)}
      />
      <output aria-label="Масштаб">{Math.round(zoom * 100)}%</output>
      <IconButton icon={PlusGlyph} label="Увеличить" disabled={zoom >= ZOOM.most} onClick={() => zoomBy(ZOOM.step)} />
      <Button variant="quiet" title="Исходный масштаб" disabled={zoom === 1} onClick={() => onZoom(1)}>
        100%
      </Button>
      <Button onClick={onClose}>Закрыть</Button>
    </>
  );
  return (
    <Dialog
      title="Просмотр диаграммы"
      className="diagramViewer dialog-fullOnPhone"
      closeLabel="Закрыть полноэкранный просмотр"
      onClose={onClose}
      footer={controls}
    >
      <div className="diagramViewerStage scrolls" role="group" aria-label="Диаграмма" tabIndex={0} data-autofocus>
        <img src={picture.url} alt="Диаграмма" style={{ width }} />
      </div>
      <DiagramLegend items={legend} />
    </Dialog>
  );
}
