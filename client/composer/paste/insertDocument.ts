import { $generateNodesFromDOM } from "@lexical/html";
import { $isHeadingNode } from "@lexical/rich-text";
import { $getEditor, $insertNodes, isBlockDomNode, isInlineDomNode } from "lexical";
import { insertBlocksAtSelection } from "../editing/insertMarkdownAtSelection.ts";

/** A paragraph that a word processor drew as a list item: indented, with its bullet or number as text. */
interface ListParagraph {
  depth: number;
  instance: string;
  ordered: boolean;
  number: number | null;
  marker: Element;
}

interface OpenList {
  depth: number;
  instance: string;
  ordered: boolean;
  element: Element;
  nextNumber: number | null;
}

/** A word processor's indented paragraphs become nested lists again, and a table's rows become lines. */
export function insertDocument(html: string): void {
  const document = new DOMParser().parseFromString(html, "text/html");
  rebuildWordLists(document.body, numberFormats(document));
  const unwanted = "head, script, style, template, .Apple-interchange-newline";
  for (const element of document.querySelectorAll(unwanted)) element.remove();
  // Many sites and mail programs draw emoji as pictures.
  for (const picture of document.querySelectorAll("img")) {
    if (/^\p{RGI_Emoji}+$/v.test(picture.alt)) picture.replaceWith(picture.alt);
  }
  // Below a line that three clicks have selected, the browser also copies the empty beginning of a list or quotation.
  for (const block of document.querySelectorAll("ul, ol, li, blockquote")) {
    if (!block.textContent.trim()) block.remove();
  }
  for (const table of document.querySelectorAll("table")) if (holdsData(table)) table.replaceWith(linesOf(table));
  // As messages are drawn. The editor knows only the older word for blanks that count.
  for (const element of document.querySelectorAll<HTMLElement>('[style*="break-spaces"]')) {
    element.style.whiteSpace = "pre-wrap";
  }
  // The editor knows no heads of columns, and would join their words.
  for (const head of document.querySelectorAll("th")) rename(head, "td");
  for (const element of document.body.querySelectorAll<HTMLElement>(":not(caption, thead, tbody, tr)")) {
    if (isUnknown(element)) element.style.display = "inline";
  }
  // What is typed behind a block within a link, such as a headline, would be lost.
  for (const element of document.querySelectorAll("a *")) {
    if (!isBlockDomNode(element)) continue;
    element.before(" ");
    rename(element, "span");
  }
  // They would be blocks within a block, out of which no new line leads.
  for (const code of document.querySelectorAll("pre code")) code.replaceWith(...code.childNodes);
  for (const paragraph of document.querySelectorAll("blockquote p")) rename(paragraph, "div");
  for (const element of document.querySelectorAll("del, strike")) rename(element, "s");
  for (const element of document.querySelectorAll("p.markdownHeading")) {
    rename(element, `h${/markdownHeading-(\d)/.exec(element.className)?.[1] ?? 1}`);
  }
  for (const item of document.querySelectorAll<HTMLElement>("li[data-checked]")) {
    item.ariaChecked = item.dataset.checked ?? null;
  }
  // Only within a block does the editor make paragraphs of words that stand in none.
  rename(document.body, "div");
  const blocks = $generateNodesFromDOM($getEditor(), document.documentElement);
  // Even a single word of a heading is copied as a heading.
  if (blocks.length === 1 && $isHeadingNode(blocks[0])) $insertNodes(blocks);
  else insertBlocksAtSelection(blocks);
}

/** Such as `font`, `nobr` or `img`: the editor drops the blanks beside them, which joins the words. */
function isUnknown(element: Element): boolean {
  return !isInlineDomNode(element) && !isBlockDomNode(element) && element.tagName !== "BR";
}

function rename(element: Element, name: string): void {
  const renamed = element.ownerDocument.createElement(name);
  renamed.append(...element.childNodes);
  element.replaceWith(renamed);
}

/** Many letters and pages are laid out with tables, whose cells hold whole texts. */
function holdsData(table: HTMLTableElement): boolean {
  const lastBlocks = ":is(p, div):not(:has(p, div))";
  return Array.from(table.querySelectorAll("td, th")).every(
    (cell) => !cell.querySelector("table, li, h1, h2, h3, pre") && cell.querySelectorAll(lastBlocks).length < 2,
  );
}

function linesOf(table: HTMLTableElement): HTMLElement {
  const lines = table.ownerDocument.createElement("p");
  for (const row of table.rows) {
    if (lines.hasChildNodes()) lines.append(table.ownerDocument.createElement("br"));
    for (const cell of row.cells) {
      if (cell.previousElementSibling) lines.insertAdjacentHTML("beforeend", '<span style="white-space:pre">\t</span>');
      for (const block of cell.querySelectorAll("p, div")) block.replaceWith(...block.childNodes);
      for (const lineEnd of cell.querySelectorAll("br")) lineEnd.replaceWith(" ");
      for (const edge of [cell.firstChild, cell.lastChild]) if (!edge?.textContent?.trim()) edge?.remove();
      lines.append(...cell.childNodes);
    }
  }
  return lines;
}

function numberFormats(document: Document): Map<string, string> {
  const styles = Array.from(document.querySelectorAll("style"), (style) => style.textContent).join("\n");
  const formats = new Map<string, string>();
  for (const [, list, level, rules = ""] of styles.toLowerCase().matchAll(/@list\s+(l\d+):level(\d+)[^{]*\{([^}]*)/g)) {
    const format = /mso-level-number-format\s*:\s*([^;\s]+)/.exec(rules)?.[1];
    if (format) formats.set(`${list}:${level}`, format);
  }
  return formats;
}

function rebuildWordLists(parent: Element, formats: Map<string, string>): void {
  const open: OpenList[] = [];
  for (const child of Array.from(parent.children)) {
    const paragraph = readListParagraph(child, formats);
    if (!paragraph) {
      open.length = 0;
      rebuildWordLists(child, formats);
      continue;
    }
    const list = listFor(paragraph, child, open);
    paragraph.marker.remove();
    list.element.appendChild(child.ownerDocument.createElement("li")).append(...child.childNodes);
    list.nextNumber = paragraph.number === null ? null : paragraph.number + 1;
    child.remove();
  }
}

function readListParagraph(element: Element, formats: Map<string, string>): ListParagraph | null {
  const place = element.tagName === "P" && /mso-list\s*:\s*(l\d+)\s+level(\d+)\s+(lfo\d+)/.exec(styleOf(element));
  const marker =
    place && [...element.querySelectorAll("span")].find((span) => /mso-list\s*:\s*ignore/.test(styleOf(span)));
  if (!place || !marker) return null;

  const [, list, level, override] = place;
  const sign = marker.textContent.trim();
  const digits = /^\(?(\d+)[.)]$/.exec(sign)?.[1];
  const format = formats.get(`${list}:${level}`);
  const ordered = format ? format !== "bullet" : /[\p{L}\d][.)]$/u.test(sign);
  if (ordered && !digits) {
    // Contracts are cited by "4.2." and "б)", which would become "1." and "2.".
    marker.textContent = `${sign} `;
    return null;
  }
  return {
    depth: Number(level),
    instance: `${list}:${override}`,
    ordered,
    number: digits ? Number(digits) : null,
    marker,
  };
}

/** Closes the lists that the paragraph does not continue, and opens one where none is left at its depth. */
function listFor({ depth, instance, ordered, number }: ListParagraph, at: Element, open: OpenList[]): OpenList {
  while ((open.at(-1)?.depth ?? -1) > depth) open.pop();
  const top = open.at(-1);
  if (top && top.instance !== instance) open.length = 0;
  else if (top?.depth === depth) {
    if (top.ordered === ordered && top.nextNumber === number) return top;
    open.pop();
  }

  const element = at.ownerDocument.createElement(ordered ? "ol" : "ul");
  if (ordered && number !== null) element.setAttribute("start", String(number));
  const outerItem = open.at(-1)?.element.lastElementChild;
  if (outerItem) outerItem.append(element);
  else at.before(element);
  const list = { depth, instance, ordered, element, nextNumber: null };
  open.push(list);
  return list;
}

function styleOf(element: Element): string {
  return element.getAttribute("style")?.toLowerCase() ?? "";
}
