export interface ClipboardHtml {
  hasText: boolean;
  hasFormatting: boolean;
  /** All of it was copied in a code editor, a terminal, a review or a block of code. */
  isCode: boolean;
}

const FORMATTING_ELEMENTS =
  "b, strong, em, i, s, strike, del, a[href], code, pre, blockquote, ol, ul, h1, h2, h3, h4, h5, h6, .markdownHeading, p[style*='mso-list' i], span[style]";

/** A name that is marked as code is a part of any text. */
const CODE = 'pre, [style*="monospace" i]:not(code)';

export function analyseClipboardHtml(html: string): ClipboardHtml {
  // A parsed document is inert: it runs no script and loads no picture.
  const document = new DOMParser().parseFromString(html, "text/html");
  for (const element of document.querySelectorAll("script, style, template")) element.remove();

  const hasText = document.body.textContent.trim() !== "";
  const hasFormatting = [...document.querySelectorAll<HTMLElement>(FORMATTING_ELEMENTS)].some(formatsText);
  for (const code of document.body.querySelectorAll(CODE)) code.remove();
  const isCode = hasText && document.body.textContent.trim() === "";
  return { hasText, hasFormatting, isCode };
}

function formatsText({ textContent, tagName, style }: HTMLElement): boolean {
  const bold = style.fontWeight === "bold" || style.fontWeight === "700";
  const styled = bold || style.fontStyle === "italic" || style.textDecoration.includes("line-through");
  // Online editors wrap a whole copy in a <b> of normal weight.
  const named = tagName !== "SPAN" && !(tagName === "B" && style.fontWeight === "normal");
  return textContent.trim() !== "" && (styled || named);
}
