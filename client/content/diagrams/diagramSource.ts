import { plantSketchToFlowchart, isPlantSketch } from "./plantSketch.ts";

const diagramKeywords = new Set(
  (
    "flowchart graph sequencediagram classdiagram statediagram statediagram-v2 erdiagram journey gantt pie " +
    "quadrantchart requirementdiagram gitgraph mindmap timeline sankey-beta xychart-beta xychart c4context " +
    "c4container c4component c4dynamic c4deployment block-beta architecture-beta kanban packet-beta radar-beta " +
    "treemap-beta venn info zenuml wardley ishikawa"
  ).split(" "),
);
/** In all other kinds a bracket after a word is text or syntax of its own, which quotes would damage. */
const KINDS_WITH_BRACKET_LABELS = new Set(["flowchart", "graph", "mindmap", "kanban"]);

/** Laying out is one long task, and anyone can send a diagram. */
export const LONGEST_DIAGRAM_SOURCE = 10_000;

const FRONT_MATTER = /^[ \t]*---[ \t]*\n(?:[^]*?\n)?[ \t]*---[ \t]*(?:\n|$)/;
const DIRECTIVE = /%%\{[^]*?\}%%/g;
const EDGE_TARGET_LABEL = /((?:-->|---|-\.->|==>) *[A-Za-z][\w-]*) *: *\[([^\]\n]*)\]/g;
/** The longer ones first. */
const NODE_SHAPES = ["((( )))", "(( ))", "([ ])", "[[ ]]", "[( )]", "{{ }}", "[/ /]", "[/ \\]", "[\\ \\]", "[\\ /]"]
  .concat("[ ]", "( )", "{ }", "> ]")
  .map((shape) => shape.split(" "));
/** What stands in quotes or between the two halves of an arrow is matched first, and so left alone. */
const LABEL = new RegExp(
  String.raw`"[^"]*"|(?<![-=.])(?:--|==|-\.)(?![-=.xo>]).+?(?:--|==|\.-)` +
    String.raw`|(?<=[-=>][xo]? *)\|(?<onArrow>[^|]+)\|` +
    String.raw`|(?<![\p{L}\d_])(?<name>\p{L}[\p{L}\d_]*(?:-[\p{L}\d_]+)*)(?<shape>[[({>].+?[\])}])` +
    // Whatever brackets a label holds, its shape ends where the line goes on as a diagram does.
    String.raw`(?=\s*(?:$|[;&]|:::|@\{|(?:\w+@)?[<xo]?(?:--|==|-\.|~~~)))`,
  "gu",
);

export function isDiagramSource(source: string): boolean {
  return diagramKeywords.has(diagramKeyword(source));
}

export function diagramKeyword(source: string): string {
  const lines = stripFrontMatter(source.replace(DIRECTIVE, ""));
  const opening = lines.find((line) => line !== "" && !line.startsWith("%%"));
  return opening?.split(/[\s:]/, 1)[0]?.toLowerCase() ?? "";
}

/** The trimmed lines after the front matter. */
export function stripFrontMatter(source: string): string[] {
  const body = source.replace(FRONT_MATTER, "");
  return body.split("\n").map((line) => line.trim());
}

/** Mends the labels that people and assistants commonly get wrong. */
export function normalizeDiagramSource(source: string): string {
  if (source.length > LONGEST_DIAGRAM_SOURCE) return source;
  const isSketch = isPlantSketch(source);
  if (!isSketch && !KINDS_WITH_BRACKET_LABELS.has(diagramKeyword(source))) return source;
  const labelled = source.replace(
    EDGE_TARGET_LABEL,
    (_, edge: string, label: string) => `${edge}[${quoteDiagramLabel(label.replace(/^"(.*)"$/, "$1"))}]`,
  );
  const quoted = quoteBracketLabels(labelled);
  return isSketch ? (plantSketchToFlowchart(quoted) ?? labelled) : quoted;
}

export function toFencedCode(code: string, language: string): string {
  return `\`\`\`${language}\n${code}\n\`\`\``;
}

function quoteBracketLabels(source: string): string {
  const [front = ""] = FRONT_MATTER.exec(source) ?? [];
  // The brackets of a style hold a colour: rgb(…).
  const body = source.slice(front.length).replace(/^(?![ \t]*(?:style|classDef|linkStyle|%%)).+/gm, quoteLabels);
  return front + body;
}

function quoteLabels(line: string): string {
  return line.replace(LABEL, (whole, ...found) => {
    const { onArrow, name, shape = "" } = found.at(-1) as Partial<Record<"onArrow" | "name" | "shape", string>>;
    if (onArrow) return `|${quoteUnlessQuoted(onArrow)}|`;
    for (const [open = "", close = ""] of name ? NODE_SHAPES : []) {
      if (!shape.startsWith(open) || !shape.endsWith(close)) continue;
      return name + open + quoteUnlessQuoted(shape.slice(open.length, -close.length)) + close;
    }
    return whole;
  });
}

function quoteUnlessQuoted(label: string): string {
  return /^["'`]/.test(label) ? label : quoteDiagramLabel(label);
}

function quoteDiagramLabel(label: string): string {
  return `"${label.trim().replaceAll('"', "&quot;")}"`;
}
