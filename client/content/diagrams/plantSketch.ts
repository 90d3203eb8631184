// Assistants sometimes put a PlantUML sketch into a diagram's fence. Its simple lines have a flowchart's equal.

const MARKER = /@startuml|@enduml|!define/i;
const TITLE = /^title\s+(.+)$/i;
const PACKAGE = /^package\s+"([^"]+)"\s*\{$/;
const ELEMENT = /^(actor|system|component|database|rectangle|node)\s+"([^"]+)"\s+as\s+([A-Za-z][\w-]*)$/i;
const LABELLED_ARROW = /^([A-Za-z][\w-]*)\s*-->\s*([A-Za-z][\w-]*)\s*:\s*(.+)$/;

export function isPlantSketch(source: string): boolean {
  return MARKER.test(source) || ELEMENT.test(source.trim()) || PACKAGE.test(source.trim());
}

/** Null when no node comes of it. */
export function plantSketchToFlowchart(source: string): string | null {
  const lines: string[] = [];
  let groups = 0;
  let openGroups = 0;
  for (const line of source.split("\n").map((written) => written.trim())) {
    const title = TITLE.exec(line)?.[1];
    const group = PACKAGE.exec(line)?.[1];
    if (title) lines.push(`%% ${title}`);
    else if (group) {
      groups += 1;
      openGroups += 1;
      // A name with blanks or punctuation is no identifier.
      lines.push(`subgraph ${/^[\p{L}\w]+$/u.test(group) ? group : `group_${groups}`}["${group}"]`);
    } else if (line === "}" && openGroups > 0) {
      openGroups -= 1;
      lines.push("end");
    } else lines.push(plantElementNode(line) || labelledArrow(line));
  }
  const body = [...lines.filter(Boolean), ...Array<string>(openGroups).fill("end")];
  if (body.every((line) => line.startsWith("%%"))) return null;
  return ["flowchart TD", ...body].join("\n    ");
}

function plantElementNode(line: string): string {
  const [, kind, label, alias] = ELEMENT.exec(line) ?? [];
  if (!kind) return "";
  if (kind.toLowerCase() === "database") return `${alias}[("${label}")]`;
  return kind.toLowerCase() === "actor" ? `${alias}(["${label}"])` : `${alias}["${label}"]`;
}

function labelledArrow(line: string): string {
  const [, from, to, label] = LABELLED_ARROW.exec(line) ?? [];
  return label ? `${from} -->|"${label.replaceAll('"', "&quot;")}"| ${to}` : "";
}
