import { FORMAT } from "./formatSigns.ts";

/** Signs that must stay pass the Markdown parser as twins from the end of the last private plane. */
const TWIN_BASE = 0x10ff00;
const TWINS = /[\u{10ff00}-\u{10ff7f}]/gu;

/** Keeps its signs: to the parser, `a_b@mail.ru` would begin behind a twin. */
const MAILBOX = /((?<![\w.+-])[\w.+-]+@)/;
/** Such as make no format. The star of a list stands alone. */
const STRAY_SIGNS = /(?<=\S)[*_~]+|[*_~]+(?=\S)/;
/** As above an e-mail's signature, where Markdown would make a heading of the line before, or the answer in `3. -`. */
const DRAWN_LINE = /(?<=.\n|\d\.[ \t]+)(?:-+|=+)(?=\s*$)/;
/** `handlers[type](event)` is no link. */
const INDEX = /\[(?=[^\][]*\]\((?!\w+:|[/#]))/;
/** As in `Иван <ivan@mail.ru>`, which goes on into an e-mail's "Кому". */
const ADDRESSEE = /<(?=[^\s<>]+@[^\s<>]+>)/;
const OTHERS = [MAILBOX, STRAY_SIGNS, DRAWN_LINE, INDEX, ADDRESSEE, /[\\&]/].map(({ source }) => source);
const SIGNS = new RegExp([FORMAT, ...OTHERS].join("|"), "gmu");

/** Keeps the signs of `\\srv\docs`, `120*60*75`, `__init__` and `&amp;` from being read as Markdown. */
export function protectLiteralSigns(text: string): string {
  return text.replace(SIGNS, (found, sign?: string, words = "", mailbox?: string) =>
    sign ? sign + protectLiteralSigns(words) + sign : (mailbox ?? twinsOf(found)),
  );
}

export function twinsOf(signs: string): string {
  return signs.replace(/./g, (sign) => String.fromCodePoint(TWIN_BASE + sign.charCodeAt(0)));
}

export function restoreLiteralSigns(text: string): string {
  return text.replace(TWINS, (twin) => String.fromCharCode((twin.codePointAt(0) ?? TWIN_BASE) - TWIN_BASE));
}
