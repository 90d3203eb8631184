import type { Nodes, PhrasingContent } from "mdast";

/** Ends before what no address holds: angle brackets, quotation marks, the token of a mention. */
const ADDRESS = /(?<![A-Za-z\d])(?:https?:\/\/|www\.)[\p{L}\d][^\s<>"«»„“”⟦]*/giu;
const TRAILING_SIGNS = ".,:;!?…'*_~])";
/** What a reader's parser leaves out of an address by itself, up to the end of the word. */
const HARMLESS_TRAIL = /[.,:;!?)"']*(\s|$)/y;
/** With these the parser would end the address early, or not take it for one and read its signs as Markdown. */
const MISREAD = /^(?:https?:\/\/)?[^/]*[_*~`\\[]|]|&\w+$/i;

/**
 * A bare address runs up to the next blank for the reader, and takes along whatever touches it: an escape, the marker
 * of a format, a mention. Such an address is made a link, whose ends are spelt out. Changes the tree in place.
 */
export function isolateAddresses(node: Nodes): void {
  if (!("children" in node) || node.type === "link") return;
  const children: Nodes[] = node.children;
  const isEdge = (index: number) =>
    children[index] ? children[index].type === "break" : node.type === "paragraph" || node.type === "heading";
  const isolated = children.flatMap((child, index): Nodes[] => {
    if (child.type === "text") return splitText(child.value, isEdge(index - 1), isEdge(index + 1));
    isolateAddresses(child);
    return [child];
  });
  Object.assign(node, { children: isolated });
}

function splitText(text: string, beginsLine: boolean, endsLine: boolean): PhrasingContent[] {
  const nodes: PhrasingContent[] = [];
  let taken = 0;
  for (const { 0: word, index: start } of text.matchAll(ADDRESS)) {
    const address = withoutTrailingSigns(word);
    const end = start + address.length;
    const lacksScheme = /^w/i.test(address);
    const beginsFree = start === 0 ? beginsLine : !lacksScheme || /[ (]/.test(text.charAt(start - 1));
    HARMLESS_TRAIL.lastIndex = end;
    const after = HARMLESS_TRAIL.exec(text)?.[1];
    const endsFree = after === "" ? endsLine : after !== undefined;
    if (beginsFree && endsFree && !MISREAD.test(address)) continue;

    if (start > taken) nodes.push({ type: "text", value: text.slice(taken, start) });
    const url = lacksScheme ? `http://${address}` : address;
    nodes.push({ type: "link", url, children: [{ type: "text", value: address }] });
    taken = end;
  }
  return taken < text.length ? [...nodes, { type: "text", value: text.slice(taken) }] : nodes;
}

/** A closing bracket belongs to the address when it was opened there. */
function withoutTrailingSigns(word: string): string {
  let unopened = word.split(")").length - word.split("(").length;
  let end = word.length;
  while (TRAILING_SIGNS.includes(word.charAt(end - 1)) && (word[end - 1] !== ")" || unopened-- > 0)) end--;
  return word.slice(0, end);
}
