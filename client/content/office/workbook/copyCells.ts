import type { ClipboardEvent } from "react";

/** As a spreadsheet copies them. The browser would put every cell on a line of its own. */
export function copyCells(event: ClipboardEvent<HTMLElement>): void {
  const selection = getSelection();
  const cells = [...event.currentTarget.querySelectorAll(".sheetCell")].filter((cell) =>
    selection?.containsNode(cell, true),
  );
  if (cells.length < 2) return;
  const firstColumn = Math.min(...cells.map((cell) => Number(cell.ariaColIndex)));
  const lines = [...Map.groupBy(cells, (cell) => cell.ariaRowIndex).values()].map((row) => {
    const texts: string[] = [];
    for (const cell of row) texts[Number(cell.ariaColIndex) - firstColumn] = cell.textContent.replace(/\s+/g, " ");
    return texts.join("\t");
  });
  event.preventDefault();
  event.clipboardData.setData("text/plain", lines.join("\n"));
}
