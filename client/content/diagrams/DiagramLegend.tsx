import type { LegendItem } from "./chartLegend.ts";

export function DiagramLegend({ items }: { items: readonly LegendItem[] }) {
  if (items.length < 2) return null;
  return (
    <div className="diagramLegend" role="list" aria-label="Легенда диаграммы">
      {items.map(({ kind, label, color }, index) => (
        <span key={index} role="listitem">
          <i data-kind={kind} style={{ backgroundColor: color }} />
          {label}
        </span>
      ))}
    </div>
  );
}
