/*
 * Pasted text was rarely written as Markdown, even when it holds a list or an address. Signs that must stay in it
 * travel through the parser as twins from the end of the last private plane.
 */
const TWIN_BASE = 0x10ff00;
const TWINS = /[\u{10ff00}-\u{10ff7f}]/gu;

/** The backtick after it may be the end of a piece of code. */
const BACKSLASH = /\\[!-/:-@[-_{-~]?/;
const SIGNS_INSIDE_WORD = /(?<=[\p{L}\d)\]%.])[*~]+(?=[\p{L}\d(])/u;
/** As in `count(*)`, `logs/*` and `*.*`. */
const WILDCARD = /(?<=\()\*(?=\))|(?<=\/)\*(?=[/.])|\*\.\*(?![\p{L}*])/u;
const DUNDER_NAME = /(?<!\w)__[a-z][a-z\d_]{0,40}__(?!\w)/;
const ENTITY_START = /&(?=#?\w{1,32};)/;
const LITERAL_SIGNS = new RegExp(
  [BACKSLASH, SIGNS_INSIDE_WORD, WILDCARD, DUNDER_NAME, ENTITY_START].map(({ source }) => source).join("|"),
  "gu",
);

/** By sign, the ends of a typed text that close no format: `120*60*75`, `(2+3)*4*5`, `*.*`, `C:\_a_`, `__init__`. */
export const LITERAL_PAIRS = {
  "*": /(?:(?<=[\p{L}\d)\]%/.\\])\*+|(?<!\*)\*(?=[).]))[^*]+\*+$/u,
  "~": /(?<=[\p{L}\d)])~+[^~]+~+$/u,
  _: new RegExp(String.raw`(?:(?<=[\\/]|\p{L})_+[^_]+_+|${DUNDER_NAME.source})$`, "u"),
};

/** Keeps the signs of `\\srv\docs`, `120*60*75`, `__init__` and `&amp;` from being read as Markdown. */
export function protectLiteralSigns(text: string): string {
  return text.replace(LITERAL_SIGNS, (signs) =>
    signs.replace(/./g, (sign) => String.fromCodePoint(TWIN_BASE + sign.charCodeAt(0))),
  );
}

export function restoreLiteralSigns(text: string): string {
  return text.replace(TWINS, (twin) => String.fromCharCode((twin.codePointAt(0) ?? TWIN_BASE) - TWIN_BASE));
}
