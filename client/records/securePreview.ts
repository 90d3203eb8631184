// An office document as the server has converted it. Unlike other records, these come in camelCase.

export interface SecurePreviewManifest {
  /** "xlsx" is a workbook; anything else is shown as pages. */
  kind: string;
  displayName: string;
  capabilities: { search?: boolean; searchNavigation?: boolean };
  searchEndpoint?: string;
  chartCount?: number;
  pages?: PreviewPage[];
  sheets?: PreviewSheet[];
  styles?: PreviewCellStyle[];
}

export interface PreviewPage {
  id: string;
  order: number;
  width: number;
  height: number;
  imageEndpoint: string;
  thumbnailEndpoint: string;
  textEndpoint?: string;
}

/** Its place and size are fractions of the page. */
export interface PreviewTextRun {
  text: string;
  x: number;
  y: number;
  width: number;
  height: number;
  order: number;
  link?: string;
  direction?: string;
}

export interface PreviewAxisSize {
  index: number;
  size: number;
}

export interface PreviewSheet {
  id: string;
  name: string;
  rowCount: number;
  columnCount: number;
  defaultRowHeight?: number;
  defaultColumnWidth?: number;
  rowHeights?: PreviewAxisSize[];
  columnWidths?: PreviewAxisSize[];
  tileRows: number;
  tileColumns: number;
  tilesEndpoint: string;
  frozenRows?: number;
  frozenColumns?: number;
}

export interface PreviewCell {
  row: number;
  column: number;
  styleId?: number;
  display?: string;
  type?: string;
  number?: number;
  boolean?: boolean;
  text?: string;
}

/** Both ends are inclusive. */
export interface PreviewMerge {
  startRow: number;
  startColumn: number;
  endRow: number;
  endColumn: number;
}

export interface PreviewTile {
  cells: PreviewCell[];
  merges?: PreviewMerge[];
}

export interface PreviewCellStyle {
  id: number;
  fontSize?: number;
  fontFamily?: string;
  bold?: boolean;
  italic?: boolean;
  textColor?: string;
  backgroundColor?: string;
  horizontalAlign?: string;
  verticalAlign?: "top" | "center" | "bottom";
  wrapText?: boolean;
}

export interface PreviewSearchRequest {
  query: string;
  scope: "document" | "grid";
  direction: "forward" | "backward";
  cursor?: string;
  limit: number;
}

export type PreviewSearchResult =
  | { id: string; kind: "page"; pageId: string; runIndex: number }
  | { id: string; kind: "cell"; sheetId: string; row: number; column: number };

export interface PreviewSearchPage {
  results: PreviewSearchResult[];
  total: number;
  startPosition: number;
  nextCursor?: string;
  previousCursor?: string;
}
