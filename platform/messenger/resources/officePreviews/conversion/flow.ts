/** What is to be set on pages, whichever file it came from. All lengths are in points. */
export interface Flow {
  page: { width: number; height: number; top: number; right: number; bottom: number; left: number };
  blocks: Block[];
}

export type Block = Paragraph | Table;

export interface Paragraph {
  kind: "paragraph";
  inlines: Inline[];
  /** Gives an empty line its height, and the marker its look. */
  style: TextStyle;
  align?: string;
  indent?: number;
  /** Added to the indent of the first line. */
  firstLine?: number;
  /** A list's bullet or number. */
  marker?: string;
  before?: number;
  after?: number;
  lineSpacing?: number;
  startsPage?: boolean;
  keepsWithNext?: boolean;
}

export type Inline =
  | { kind: "text"; text: string; style: TextStyle }
  | { kind: "picture"; bytes: Uint8Array | undefined; width: number; height: number }
  | { kind: "lineBreak" | "pageBreak" | "tab" };

export interface TextStyle {
  size: number;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  colour?: string;
  link?: string;
}

export interface Table {
  kind: "table";
  columns: number[];
  rows: TableCell[][];
  ruled: boolean;
}

export interface TableCell {
  blocks: Block[];
  span: number;
  fill?: string;
  /** It is one with the cell above. */
  continues?: boolean;
}
