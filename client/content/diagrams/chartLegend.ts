import { diagramKeyword, stripFrontMatter } from "./diagramSource.ts";

export interface LegendItem {
  kind: "bar" | "line";
  label: string;
  color: string;
}

const SERIES = /^(?:bar|line)\b(?:"[^"]*"|[^["])*\[/i;
const OWN_PALETTE = /plotColorPalette["']?[ \t]*:[ \t]*(?:"([^"\n]*)"|'([^'\n]*)'|(.*))/;

export function chartLegendItems(source: string, themePalette: readonly string[]): LegendItem[] {
  if (!/^xychart(?:-beta)?$/.test(diagramKeyword(source))) return [];
  const palette = paletteFromSource(source) ?? themePalette;
  const items: LegendItem[] = [];
  let comment = "";
  for (const line of stripFrontMatter(source)) {
    const opening = SERIES.exec(line)?.[0];
    if (opening) {
      const kind = /^bar/i.test(opening) ? "bar" : "line";
      const count = items.filter((item) => item.kind === kind).length + 1;
      const label =
        unquoted(opening.slice(kind.length, -1)) || comment || `${kind === "bar" ? "Bar" : "Line"} ${count}`;
      items.push({ kind, label, color: palette[items.length % palette.length] ?? "" });
    }
    comment = line.startsWith("%%") ? line.slice(2).trim() : "";
  }
  return items;
}

function paletteFromSource(source: string): string[] | null {
  const [, ...values] = OWN_PALETTE.exec(source) ?? [];
  const colors = values.join("").split(",").map(unquoted).filter(Boolean);
  return colors.length > 0 ? colors : null;
}

function unquoted(text: string): string {
  return text.trim().replace(/^["'`]|["'`]$/g, "");
}
