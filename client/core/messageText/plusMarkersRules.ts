// People start a line with "+" to agree, so here it is text and never a list marker.

interface Fence {
  marker: string;
  quoteDepth: number;
}

// The composer writes leading blanks as character references.
const LIST_PREFIX = /^(?:[ \t]|&#32;|&#9;|>|(?:[-*]|\d+\.)(?=[ \t]))*/;
const QUOTE_MARKER = /^[ \t]*> ?/;
const OPENING_FENCE = /^(?:`{3,}(?!`)(?=[^`]*$)|~{3,})/;
const CLOSING_FENCE = /^[ \t]*(`{3,}|~{3,})[ \t\r]*$/;

/** How many characters at the start of a line are indentation and markers of quotes and lists. */
export function listPrefixLength(line: string): number {
  return LIST_PREFIX.exec(line)?.[0].length ?? 0;
}

export function escapeListPlusMarker(line: string): string {
  if (!line.includes("+")) return line;
  const at = listPrefixLength(line);
  return /^\+(\s|$)/.test(line.slice(at)) ? `${line.slice(0, at)}\\${line.slice(at)}` : line;
}

/** Escapes "+" markers everywhere but in fenced code. */
export function escapeMarkdownForPreview(text: string): string {
  if (!text.includes("+")) return text;
  return changeOutsideFences(text, (prose) => prose.replace(/[^\n]+/g, escapeListPlusMarker)).text;
}

/** Changes each stretch of lines between fenced code, and tells whether the last fence was closed. */
export function changeOutsideFences(text: string, change: (prose: string) => string) {
  const stretches: { isCode: boolean; lines: string[] }[] = [];
  let fence: Fence | null = null;
  for (const line of text.split("\n")) {
    const code: string | null = fence && withoutQuoteMarkers(line, fence.quoteDepth);
    if (!fence || code === null) fence = fenceOpenedBy(line);
    else if (CLOSING_FENCE.exec(code)?.[1]?.startsWith(fence.marker)) fence = null;
    const isCode = code !== null || fence !== null;
    const open = stretches.at(-1);
    if (open?.isCode === isCode) open.lines.push(line);
    else stretches.push({ isCode, lines: [line] });
  }
  const changed = stretches.map(({ isCode, lines }) => (isCode ? lines.join("\n") : change(lines.join("\n"))));
  return { text: changed.join("\n"), hasCompleteFences: !fence };
}

function fenceOpenedBy(line: string): Fence | null {
  const at = listPrefixLength(line);
  const marker = OPENING_FENCE.exec(line.slice(at))?.[0];
  return marker ? { marker, quoteDepth: line.slice(0, at).split(">").length - 1 } : null;
}

/** Null when the line has left the quote. */
function withoutQuoteMarkers(line: string, depth: number): string | null {
  let rest = line;
  for (let level = 0; level < depth; level++) {
    if (!QUOTE_MARKER.test(rest)) return null;
    rest = rest.replace(QUOTE_MARKER, "");
  }
  return rest;
}
