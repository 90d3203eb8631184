import type { Nodes, Parents, RootContent } from "mdast";

export function walkTree(node: Nodes, visit: (node: Nodes, parent?: Parents) => void, parent?: Parents) {
  visit(node, parent);
  if (!("children" in node)) return;
  for (const child of node.children) walkTree(child, visit, node);
}

export function sourceRange({ position }: Nodes): { start: number; end: number } {
  return { start: position?.start.offset ?? 0, end: position?.end.offset ?? 0 };
}

/** Drops empty links and whatever held nothing else. What was empty from the start, a blank paragraph say, stays. */
export function pruneEmptyContainers<Node extends RootContent>(nodes: readonly Node[]): Node[] {
  return nodes.flatMap((node) => {
    if (!("children" in node)) return [node];
    const children = pruneEmptyContainers<RootContent>(node.children);
    const isLink = node.type === "link" || node.type === "linkReference";
    return children.length === 0 && (isLink || node.children.length > 0) ? [] : [{ ...node, children }];
  });
}
