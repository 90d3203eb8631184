import { useEffect, useRef, useState } from "react";
import { Tabs } from "../../../look/controls/Tabs.tsx";
import { SecurePreviewPages } from "../pages/SecurePreviewPages.tsx";
import type { PreviewViewProps } from "../previewView.ts";
import { SecurePreviewNotice } from "../SecurePreviewNotice.tsx";
import { clampColumnWidth } from "./axisRules.ts";
import { SecurePreviewSheetGrid, type ColumnWidths } from "./SecurePreviewSheetGrid.tsx";
import "./SecurePreviewWorkbook.css";

export type WorkbookViewMode = "grid" | "print";

interface WorkbookProps extends PreviewViewProps {
  viewMode: WorkbookViewMode;
  onViewModeChange(mode: WorkbookViewMode): void;
}

export function SecurePreviewWorkbook({ viewMode, onViewModeChange, ...view }: WorkbookProps) {
  const { sheets = [], pages = [], styles, chartCount = 0 } = view.manifest;
  const found = view.activeResult?.kind === "cell" ? view.activeResult : undefined;
  const [sheetId, setSheetId] = useState(sheets[0]?.id);
  const [followed, setFollowed] = useState(found);
  const [widths, setWidths] = useState<ReadonlyMap<string, ColumnWidths>>(new Map());
  const tabs = useRef<HTMLDivElement>(null);

  if (found !== followed) {
    setFollowed(found);
    if (found && sheets.some(({ id }) => id === found.sheetId)) setSheetId(found.sheetId);
  }
  useEffect(() => {
    for (const tab of tabs.current?.querySelectorAll('[aria-selected="true"]') ?? []) {
      tab.scrollIntoView({ block: "nearest", inline: "nearest" });
    }
  }, [sheetId, viewMode]);

  const sheet = sheets.find(({ id }) => id === sheetId);
  if (!sheet) return <SecurePreviewNotice title="Нет доступных листов" detail="В книге нет видимых листов." />;

  const setColumnWidth = (column: number, width: number | undefined) => {
    const own = new Map(widths.get(sheet.id));
    if (width === undefined) own.delete(column);
    else own.set(column, clampColumnWidth(width));
    setWidths(new Map(widths).set(sheet.id, own));
  };

  const printLabel = `Печатный вид · диаграммы ${chartCount > 0 ? `(${chartCount})` : "и оформление"}`;
  return (
    <>
      <div ref={tabs} className="workbookTabs">
        {pages.length > 0 && (
          <Tabs<WorkbookViewMode>
            className="workbookModes"
            label="Режим просмотра книги"
            options={[
              { value: "grid", label: "Таблица" },
              { value: "print", label: printLabel },
            ]}
            value={viewMode}
            onChange={onViewModeChange}
          />
        )}
        {viewMode === "grid" && (
          <Tabs
            label="Листы книги"
            options={sheets.map(({ id, name }) => ({ value: id, label: name }))}
            value={sheet.id}
            onChange={setSheetId}
          />
        )}
      </div>
      {viewMode === "print" ? (
        <SecurePreviewPages {...view} />
      ) : (
        <SecurePreviewSheetGrid
          key={sheet.id}
          sheet={sheet}
          styles={styles}
          accessToken={view.accessToken}
          zoom={view.zoom}
          query={view.query}
          activeCell={found?.sheetId === sheet.id ? found : undefined}
          columnWidths={widths.get(sheet.id)}
          onColumnWidth={setColumnWidth}
        />
      )}
    </>
  );
}
