const WHOLES = "table, ul, ol";
const KEPT_TAGS = `${WHOLES}, thead, tbody, tr, th, td, li, p, div, pre, blockquote, hr, br, a, code, del, em, strong, sup`;
const KEPT_ATTRIBUTES = ["href", "start", "data-checked"];

/**
 * A piece of the thread for other programs: its structure, without our colours, sizes and pictures. Empty for a text
 * that has none, which then looks like what it is pasted into.
 */
export function documentHtml(range: Range): string {
  const common = range.commonAncestorContainer;
  const element = common instanceof Element ? common : common.parentElement;
  // Some rows of a table are a table, too. A part of a line is only its words.
  const isInWhole = common === element && element.matches(`${WHOLES}, thead, tbody, tr`);
  const whole = element?.closest(isInWhole ? WHOLES : "pre");
  const pieces = whole ? [whole] : common.hasChildNodes() ? [...common.childNodes] : [common];
  const page = document.createElement("div");
  page.append(...pieces.flatMap((piece) => copyOf(piece, range)));
  return page.querySelector(":not(div, p, br)") ? page.innerHTML : "";
}

function copyOf(node: Node, range: Range): (Node | string)[] {
  if (!range.intersectsNode(node)) return [];
  if (node instanceof Text) {
    const start = node === range.startContainer ? range.startOffset : 0;
    return [node.data.slice(start, node === range.endContainer ? range.endOffset : undefined)];
  }
  if (!(node instanceof HTMLElement) || getComputedStyle(node).userSelect === "none") return [];
  const children = [...node.childNodes].flatMap((child) => copyOf(child, range));
  const level = /markdownHeading-(\d)/.exec(node.className)?.[1];
  const countsBlanks = node.matches(".markdownBlanks");
  if (!countsBlanks && !node.matches(KEPT_TAGS)) return children;
  const copy = document.createElement(level ? `h${level}` : node.tagName);
  copy.append(...children);
  if (countsBlanks) copy.style.whiteSpace = "break-spaces";
  for (const name of KEPT_ATTRIBUTES) {
    const value = node.getAttribute(name);
    if (value !== null) copy.setAttribute(name, value);
  }
  return [copy];
}
