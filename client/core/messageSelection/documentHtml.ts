const KEPT_TAGS =
  "table, thead, tbody, tr, th, td, ul, ol, li, h1, h2, h3, h4, .messageMarkdown p:not(li > p), pre, blockquote, hr, br, a, code, del, em, s, strong, sup, u";
const KEPT_ATTRIBUTES = ["href", "start", "data-checked", "data-author"];
/** Lined up by the writer. */
const BLANKS = ".markdownBlanks, .botText";

/** The browser would take our colours along: in the dark theme, nearly white letters for a white page. */
export function copyWithoutLook(event: ClipboardEvent): void {
  const selection = getSelection();
  const isWriting = event.target instanceof Element && event.target.closest("input, textarea, [contenteditable]");
  if (event.defaultPrevented || isWriting || !selection || selection.isCollapsed) return;
  event.preventDefault();
  const { text, html } = documentOf(selection.getRangeAt(0));
  event.clipboardData?.setData("text/plain", text);
  if (html) event.clipboardData?.setData("text/html", html);
}

/** A piece of the page for other programs: its words and structure, without our colours, sizes and pictures. */
export function documentOf(range: Range): { text: string; html: string } {
  const { commonAncestorContainer: common, startContainer } = range;
  const element = common instanceof Element ? common : (common.parentElement ?? document.body);
  // Two points of a list are a list, too, and a word of a program is still code.
  const whole = element.closest(`table, ul, ol, pre, ${BLANKS}`);
  const page = document.createElement("div");
  page.append(...copiesIn(whole?.parentElement ?? element, range));
  // But a word of a table is only a word, and so is one point of several.
  const [item, ...others] = page.querySelectorAll(":is(li, th, td):not(:has(li))");
  if (item && others.length === 0 && item.textContent === page.textContent) {
    const isOnlyPoint = startContainer.parentElement?.closest("li:only-child")?.textContent === item.textContent;
    page.replaceChildren(...(isOnlyPoint && item.parentNode ? [item.parentNode] : item.childNodes));
  }
  nameAuthors(page);
  // As plain text, lines look like what they are pasted into, and tabs make columns.
  const isPlain = !page.querySelector(page.textContent.includes("\t") ? "table, pre" : ":not(div, p, span, br)");
  const html = isPlain ? "" : page.innerHTML.replaceAll("\n", "<br>");
  return { text: plainTextOf(page), html };
}

/** With the numbers and dashes of its lists. */
export function plainTextOf(page: HTMLElement): string {
  drawSigns(page);
  page.style.whiteSpace = "pre-line";
  // Only what is on the page has lines.
  document.body.append(page);
  const text = page.innerText.trimEnd();
  page.remove();
  return text;
}

function copiesIn(parent: Element, range: Range): (Node | string)[] {
  return [...parent.childNodes].map((node) => copyOf(node, range));
}

function copyOf(node: Node, range: Range): Node | string {
  if (!range.intersectsNode(node)) return "";
  if (node instanceof Text) return selectedWords(node, range);
  if (node instanceof HTMLInputElement && node.type === "checkbox") return boxSign(node.checked);
  if (!(node instanceof HTMLElement)) return "";
  const copy = document.createElement(tagOf(node));
  copy.append(...copiesIn(node, range));
  // Three clicks on a line also reach the next one, perhaps another point of a list.
  if (!copy.textContent && !copy.matches("th, td, hr, br")) return "";
  for (const name of KEPT_ATTRIBUTES) {
    const value = node.getAttribute(name);
    if (value !== null) copy.setAttribute(name, value);
  }
  if (copy instanceof HTMLOListElement) copy.start += [...copy.childNodes].findIndex((item) => item.textContent);
  if (node.matches(BLANKS)) copy.style.whiteSpace = "break-spaces";
  return copy;
}

/** None of a time, a reaction or a button. */
function selectedWords(node: Text, { startContainer, startOffset, endContainer, endOffset }: Range): string {
  const { parentElement } = node;
  // Safari knows the property only by this name.
  if (!parentElement?.checkVisibility() || getComputedStyle(parentElement).webkitUserSelect === "none") return "";
  return node.data.slice(node === startContainer ? startOffset : 0, node === endContainer ? endOffset : undefined);
}

function tagOf(node: HTMLElement): string {
  const level = /markdownHeading-(\d)/.exec(node.className)?.[1];
  if (level) return `h${level}`;
  if (node.matches(KEPT_TAGS)) return node.tagName;
  const { display, position } = getComputedStyle(node);
  // The words of an opened document have a place each.
  const isWithinLine = display.startsWith("inline") || position === "absolute" || node.matches("label *");
  return isWithinLine ? "span" : "div";
}

/** Where several wrote, since elsewhere nobody sees the sides and colours that tell them apart. */
function nameAuthors(page: HTMLElement): void {
  const messages = [...page.querySelectorAll<HTMLElement>("[data-author]")];
  const authors = messages.map(({ dataset }) => dataset.author ?? "");
  const areSeveral = new Set(authors).size > 1;
  for (const [index, message] of messages.entries()) {
    delete message.dataset.author;
    if (areSeveral && authors[index] !== authors[index - 1]) message.prepend(authors[index] ?? "");
  }
}

/** Those of lists, which the browser draws, but doesn't copy: "3. нет". */
function drawSigns(page: HTMLElement): void {
  // What isn't selected has left empty texts.
  page.normalize();
  for (const item of page.querySelectorAll("li")) {
    const words = document.createTreeWalker(item, NodeFilter.SHOW_TEXT).nextNode();
    // Of some points, only those below them are selected.
    if (words?.parentElement?.closest("li") !== item) continue;
    const list = item.parentElement;
    const { checked } = item.dataset;
    const number =
      list instanceof HTMLOListElement && `${item.value || list.start + [...list.children].indexOf(item)}. `;
    const sign = checked ? boxSign(checked === "true") : number || "- ";
    words.nodeValue = indentOf(item) + sign + words.nodeValue;
    item.style.whiteSpace = "pre-wrap";
  }
}

/** Of a sublist. Deep enough for Markdown below "10." as well. */
function indentOf(item: Element): string {
  const outer = item.parentElement?.closest("li");
  return outer ? `    ${indentOf(outer)}` : "";
}

function boxSign(isChecked: boolean): string {
  return isChecked ? "☑ " : "☐ ";
}
