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

const EDGE_TARGET_LABEL = /((?:-->|---|-\.->|==>) *[A-Za-z][\w-]*) *: *\[([^\]\n]*)\]/g;
/** What stands in quotes or on an edge is matched first, and so left alone. */
const NODE_LABEL = /"[^"\n]*"|\|[^|\n]*\||(?<![\p{L}\d_])(\p{L}[\p{L}\d_-]*)(?:\[([^\]\n]+)\]|\(([^)\n]+)\))/gu;
/** A label that is quoted already, or is itself a shape. */
const SETTLED_IN_SQUARE = /^["'`[]|^\(.*\)$|^[/\\].*[/\\]$/;
const SETTLED_IN_ROUND = /^["'`([]/;

export function isDiagramSource(source: string): boolean {
  return diagramKeywords.has(diagramKeyword(source));
}

export function diagramKeyword(source: string): string {
  const opening = stripFrontMatter(source).find((line) => line !== "" && !line.startsWith("%%"));
  return opening?.split(/\s/, 1)[0]?.toLowerCase() ?? "";
}

/** The trimmed lines after the front matter. */
export function stripFrontMatter(source: string): string[] {
  const lines = source.split("\n").map((line) => line.trim());
  return lines[0] === "---" ? lines.slice(lines.indexOf("---", 1) + 1) : lines;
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
  const quote = (whole: string, name?: string, square?: string, round?: string) => {
    if (square && !SETTLED_IN_SQUARE.test(square)) return `${name}[${quoteDiagramLabel(square)}]`;
    if (round && !SETTLED_IN_ROUND.test(round)) return `${name}(${quoteDiagramLabel(round)})`;
    return whole;
  };
  // The brackets of a style hold a colour: rgb(…).
  return source.replace(/^(?![ \t]*(?:style|classDef|linkStyle|%%)).+/gm, (line) => line.replace(NODE_LABEL, quote));
}

function quoteDiagramLabel(label: string): string {
  return `"${label.trim().replaceAll('"', "&quot;")}"`;
}
