import { rebuildWordLists } from "./wordLists.ts";

export interface ClipboardHtml {
  hasText: boolean;
  hasFormatting: boolean;
  /** The document with its lists rebuilt, when it came from a word processor and had any. */
  wordDocument: Document | null;
}

const FORMATTING_ELEMENTS =
  "b, strong, em, i, s, a[href], code, pre, blockquote, ol, ul, h1, h2, h3, h4, h5, h6, span[style]";

export function analyseClipboardHtml(html: string): ClipboardHtml {
  if (html === "") return { hasText: false, hasFormatting: false, wordDocument: null };
  // A parsed document is inert: it runs no script and loads no picture.
  const document = new DOMParser().parseFromString(html, "text/html");
  const wordDocument = rebuildWordLists(document) ? document : null;
  for (const element of document.querySelectorAll("script, style, template")) element.remove();

  const hasText = document.body.textContent.trim() !== "";
  const hasFormatting = hasText && [...document.querySelectorAll<HTMLElement>(FORMATTING_ELEMENTS)].some(formatsText);
  return { hasText, hasFormatting, wordDocument };
}

function formatsText({ textContent, tagName, style }: HTMLElement): boolean {
  if (textContent.trim() === "") return false;
  const bold = style.fontWeight === "bold" || style.fontWeight === "700";
  if (bold || style.fontStyle === "italic" || style.textDecoration.includes("line-through")) return true;
  // Online editors wrap a whole copy in a <b> of normal weight.
  return tagName !== "SPAN" && !(tagName === "B" && style.fontWeight === "normal");
}
