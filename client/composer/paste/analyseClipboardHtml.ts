import { isBlockDomNode, isInlineDomNode } from "lexical";

export interface ClipboardHtml {
  hasText: boolean;
  hasFormatting: boolean;
  /** All of it was copied in a code editor, a terminal, a review or a block of code. */
  isCode: boolean;
  /**
   * The editor misreads tables, lined-up blanks, those beside unknown elements, a word processor's list items, which
   * are indented paragraphs, and what messages are drawn with.
   */
  needsRebuilding: boolean;
}

const FORMATTING_ELEMENTS =
  "b, strong, em, i, s, strike, del, a[href], code, pre, blockquote, ol, ul, h1, h2, h3, h4, h5, h6, .markdownHeading, span[style]";

const MISREAD_ELEMENTS = 'del, [data-checked], .markdownHeading, [style*="break-spaces"]';

/** A name that is marked as code is a part of any text. */
const CODE = 'pre, [style*="monospace" i]:not(code)';

/** Such as `font`, `nobr` or `img`: the editor drops the blanks beside them, which joins the words. */
export function isUnknown(element: Element): boolean {
  return !isInlineDomNode(element) && !isBlockDomNode(element) && element.tagName !== "BR";
}

export function analyseClipboardHtml(html: string): ClipboardHtml {
  // A parsed document is inert: it runs no script and loads no picture.
  const document = new DOMParser().parseFromString(html, "text/html");
  const hasWordLists = document.querySelector('p[style*="mso-list" i]') !== null;
  for (const element of document.querySelectorAll("script, style, template")) element.remove();

  const hasText = document.body.textContent.trim() !== "";
  const hasFormatting = [...document.querySelectorAll<HTMLElement>(FORMATTING_ELEMENTS)].some(formatsText);
  const isMisread =
    document.querySelector(MISREAD_ELEMENTS) !== null || [...document.body.querySelectorAll("*")].some(isUnknown);
  const needsRebuilding = hasWordLists || (hasFormatting && isMisread);
  for (const code of document.body.querySelectorAll(CODE)) code.remove();
  const isCode = hasText && document.body.textContent.trim() === "";
  return { hasText, hasFormatting, isCode, needsRebuilding };
}

function formatsText({ textContent, tagName, style }: HTMLElement): boolean {
  const bold = style.fontWeight === "bold" || style.fontWeight === "700";
  const styled = bold || style.fontStyle === "italic" || style.textDecoration.includes("line-through");
  // Online editors wrap a whole copy in a <b> of normal weight.
  const named = tagName !== "SPAN" && !(tagName === "B" && style.fontWeight === "normal");
  return textContent.trim() !== "" && (styled || named);
}
