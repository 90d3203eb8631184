import { memo, useMemo, useRef, useState, type SyntheticEvent } from "react";
import { TextButton } from "../../look/controls/Button.tsx";
import { useApp } from "../../runtime/context.ts";
import { MarkdownCodeBlock } from "../markdown/MarkdownCodeBlock.tsx";
import { chartLegendItems } from "./chartLegend.ts";
import { DiagramLegend } from "./DiagramLegend.tsx";
import { isDiagramSource, normalizeDiagramSource, toFencedCode } from "./diagramSource.ts";
import { diagramStore, type DiagramView } from "./DiagramStore.ts";
import { diagramPalette } from "./diagramTheme.ts";
import { DiagramViewer } from "./DiagramViewer.tsx";
import { useDiagram } from "./useDiagram.ts";
import "./MermaidBlock.css";

interface MermaidBlockProps {
  /** What stands between the fences. */
  source: string;
  variant: "message" | "document";
}

export const MermaidBlock = memo(function MermaidBlock({ source, variant }: MermaidBlockProps) {
  const prepared = useMemo(() => normalizeDiagramSource(source), [source]);
  if (!isDiagramSource(prepared)) return <DiagramCode source={source} />;
  return <Diagram source={source} prepared={prepared} variant={variant} />;
});

function Diagram({ source, prepared, variant }: MermaidBlockProps & { prepared: string }) {
  const block = useRef<HTMLDivElement>(null);
  const { picture, error, canRetry, theme, retry } = useDiagram(prepared, block);
  const legend = useMemo(
    () => (picture ? chartLegendItems(prepared, diagramPalette[theme]) : []),
    [picture, prepared, theme],
  );
  const store = useApp().resource(diagramStore);
  const viewKey = `${variant}::${source}`;
  const [view, setView] = useState(() => store.view(viewKey));
  const failed = error !== undefined;

  function changeView(change: Partial<DiagramView>) {
    const changed = { ...view, ...change };
    store.keepView(viewKey, changed);
    setView(changed);
  }

  return (
    <div ref={block} className={`diagramBlock diagramBlock-${variant}`} data-selection-ignore>
      <div className="diagramFrame">
        {failed ? (
          <div className="diagramFailure scrolls" role="group" aria-label="Диаграмма" tabIndex={0}>
            <strong>Не удалось построить диаграмму</strong>
            <samp>{error}</samp>
            {canRetry && <TextButton onClick={retry}>Повторить</TextButton>}
            <DiagramCode source={source} />
          </div>
        ) : (
          <>
            <header>
              {picture && <TextButton onClick={() => changeView({ zoom: 1 })}>Развернуть</TextButton>}
              <TextButton onClick={() => changeView({ showsCode: !view.showsCode })}>
                {view.showsCode ? "Скрыть код" : "Показать код"}
              </TextButton>
            </header>
            {picture ? (
              <img src={picture.url} alt="Диаграмма" />
            ) : (
              <span className="diagramWait">Строим диаграмму…</span>
            )}
            <DiagramLegend items={legend} />
          </>
        )}
      </div>
      {view.showsCode && !failed && <DiagramCode source={prepared} />}
      {picture && view.zoom !== null && (
        <div hidden onMouseDown={keepFromThread} onContextMenu={keepFromThread}>
          <DiagramViewer
            picture={picture}
            legend={legend}
            zoom={view.zoom}
            onZoom={(zoom) => changeView({ zoom })}
            onClose={() => changeView({ zoom: null })}
          />
        </div>
      )}
    </div>
  );
}

function DiagramCode({ source }: { source: string }) {
  return <MarkdownCodeBlock text={toFencedCode(source, "mermaid")} language="mermaid" uncoloured />;
}

/** React hands the events of a dialog up to the message that opened it. */
function keepFromThread(event: SyntheticEvent): void {
  event.stopPropagation();
}
