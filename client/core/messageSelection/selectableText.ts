export interface TextEntry {
  node: Node;
  text: string;
  /** Characters of the node that are left out at its start. */
  dropped: 0 | 1;
}

export const IGNORED = "[data-selection-ignore]";

/** The pieces of a fragment's text in reading order, without buttons, reactions and times. */
export function selectableTextNodes(root: Node): TextEntry[] {
  return [...root.childNodes].flatMap((node): TextEntry[] => {
    if (node instanceof Text) {
      // Markdown writes a line break as an element followed by a line feed: one break, not two.
      const dropped = node.previousSibling instanceof HTMLBRElement && node.data.startsWith("\n") ? 1 : 0;
      return [{ node, text: node.data.slice(dropped), dropped }];
    }
    if (!(node instanceof Element) || node.matches(IGNORED)) return [];
    return node instanceof HTMLBRElement ? [{ node, text: "\n", dropped: 0 }] : selectableTextNodes(node);
  });
}

export function selectableTextOf(root: Node): string {
  return selectableTextNodes(root)
    .map((entry) => entry.text)
    .join("");
}

/** How much selectable text lies between the start of the element and a position in it. */
export function selectionTextOffset(element: Element, node: Node, offset: number): number {
  const before = new Range();
  before.setStart(element, 0);
  before.setEnd(node, offset);
  return selectableTextOf(before.cloneContents()).length;
}

/** Ranges over the characters from `start` up to, not including, `end`. */
export function selectableTextRanges(element: Element, start: number, end: number): Range[] {
  const ranges: Range[] = [];
  let position = 0;
  for (const { node, text, dropped } of selectableTextNodes(element)) {
    const from = Math.max(start - position, 0);
    const to = Math.min(end - position, text.length);
    position += text.length;
    if (from >= to || !(node instanceof Text)) continue;
    const range = new Range();
    range.setStart(node, from + dropped);
    range.setEnd(node, to + dropped);
    ranges.push(range);
  }
  return ranges;
}
