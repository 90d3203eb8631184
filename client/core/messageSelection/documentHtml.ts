const WHOLES = "table, ul, ol";
/** The first words of a list's item stand on the line of its sign. */
const PARAGRAPH = "p:not(li > :first-child)";
const KEPT_TAGS = `${WHOLES}, thead, tbody, tr, th, td, li, ${PARAGRAPH}, div, pre, blockquote, hr, br, a, code, del, em, strong, sup`;
const KEPT_ATTRIBUTES = ["href", "start", "data-checked"];

/**
 * A piece of the thread for other programs: its structure, without our colours, sizes and pictures. Empty for a text
 * that has none, which then looks like what it is pasted into.
 */
export function documentHtml(range: Range): string {
  const page = pageOf(range);
  return page.querySelector(":not(div, p, br)") ? page.innerHTML : "";
}

/** With the numbers and dashes of lists, which the browser draws but doesn't copy: "3. нет", "- 5 градусов". */
export function selectedText(selection: Selection): string {
  const page = pageOf(selection.getRangeAt(0));
  const items = page.querySelectorAll("li");
  if (selection.isCollapsed || items.length === 0) return selection.toString();
  for (const item of items) {
    const list = item.parentElement;
    item.prepend(list instanceof HTMLOListElement ? `${list.start + [...list.children].indexOf(item)}. ` : "- ");
  }
  // Only what is on the page has lines.
  document.body.append(page);
  const text = page.innerText;
  page.remove();
  return text;
}

function pageOf(range: Range): HTMLElement {
  const page = document.createElement("div");
  page.append(...outermostPieces(range).flatMap((piece) => copyOf(piece, range)));
  return page;
}

function outermostPieces({ commonAncestorContainer: common }: Range): Node[] {
  const element = common instanceof Element ? common : common.parentElement;
  // Two rows of a table are a table, too, and two points of a list a list. A word of a program is still code.
  const isInWhole = common === element && element.matches(`${WHOLES}, thead, tbody, tr`);
  const whole = element?.closest(isInWhole ? WHOLES : "pre");
  if (whole) return [whole];
  // Several messages or paragraphs, or else a part of a line, which is only its words.
  return common.hasChildNodes() ? [...common.childNodes] : [common];
}

/** What the range holds of a node: our heading as `<h2>`, a cell as a bare `<td>`, a coloured name as its letters. */
function copyOf(node: Node, range: Range): (Node | string)[] {
  if (!range.intersectsNode(node)) return [];
  if (node instanceof Text) {
    const start = node === range.startContainer ? range.startOffset : 0;
    return [node.data.slice(start, node === range.endContainer ? range.endOffset : undefined)];
  }
  // Times, reactions and pictures. Safari knows the property only by this name.
  if (!(node instanceof HTMLElement) || getComputedStyle(node).webkitUserSelect === "none") return [];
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
  if (copy instanceof HTMLOListElement) {
    copy.start += [...node.children].findIndex((item) => range.intersectsNode(item));
  }
  return [copy];
}
