export interface ClipboardHtml {
  hasText: boolean;
  hasFormatting: boolean;
  /**
   * The editor misreads tables, lined-up blanks, those beside some elements, a word processor's list items, which are
   * indented paragraphs, and what messages are drawn with.
   */
  needsRebuilding: boolean;
}

const FORMATTING_ELEMENTS =
  "b, strong, em, i, s, strike, del, a[href], code, pre, blockquote, ol, ul, h1, h2, h3, h4, h5, h6, .markdownHeading, span[style]";

/** The editor takes them for paragraphs and drops the blanks beside them, which joins the words. */
export const INLINE_ELEMENTS = "font, small, big, strike, img, button";
const MISREAD_ELEMENTS = `td, th, del, [data-checked], .markdownHeading, [style*="break-spaces"], ${INLINE_ELEMENTS}`;

export function analyseClipboardHtml(html: string): ClipboardHtml {
  // A parsed document is inert: it runs no script and loads no picture.
  const document = new DOMParser().parseFromString(html, "text/html");
  const hasWordLists = document.querySelector('p[style*="mso-list" i]') !== null;
  for (const element of document.querySelectorAll("script, style, template")) element.remove();

  const hasText = document.body.textContent.trim() !== "";
  const hasFormatting = hasText && [...document.querySelectorAll<HTMLElement>(FORMATTING_ELEMENTS)].some(formatsText);
  const needsRebuilding = hasWordLists || (hasFormatting && document.querySelector(MISREAD_ELEMENTS) !== null);
  return { hasText, hasFormatting, needsRebuilding };
}

function formatsText({ textContent, tagName, style }: HTMLElement): boolean {
  if (textContent.trim() === "") return false;
  const bold = style.fontWeight === "bold" || style.fontWeight === "700";
  if (bold || style.fontStyle === "italic" || style.textDecoration.includes("line-through")) return true;
  // Online editors wrap a whole copy in a <b> of normal weight.
  return tagName !== "SPAN" && !(tagName === "B" && style.fontWeight === "normal");
}
