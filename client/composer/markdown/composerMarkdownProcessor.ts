import type { Link, Literal, Parents, PhrasingContent, Root, Text } from "mdast";
import { gfmToMarkdown } from "mdast-util-gfm";
import { defaultHandlers, toMarkdown, type Info, type Options, type State } from "mdast-util-to-markdown";
import { parseMarkdown } from "../../core/messageText/markdownParserRules.ts";
import { isolateAddresses } from "./isolateAddresses.ts";

/** Markdown that is written as it stands. */
interface Source extends Literal {
  type: "source";
}

declare module "mdast" {
  interface PhrasingContentMap {
    source: Source;
  }
  interface RootContentMap {
    source: Source;
  }
}

const EMAIL_WORD = /(?<![\w.+@-])[A-Za-z\d][\w.+-]*@[A-Za-z\d](?:[A-Za-z\d.-]*[A-Za-z\d])?(?![\w@-])/;
const WEB_ADDRESS = /(?<![A-Za-z\d])(?:https?:\/\/|www\.)[\p{L}\d][^\s<]*/u;
const VERBATIM_WORD = new RegExp(`(${WEB_ADDRESS.source}|${EMAIL_WORD.source})`, "iu");
const VERBATIM_WORD_IN_LINK = new RegExp(`(${EMAIL_WORD.source})`);
const STRICT_EMAIL = /^[a-z\d][\w.+-]*@(?:[a-z\d](?:[a-z\d-]*[a-z\d])?\.)+[a-z](?:[a-z\d-]*[a-z])?$/i;
const BRACKETABLE_URL = /^https?:\/\/[^\s()[\]<>\\\u0000-\u001f\u007f]*$/;
const FORMAT_MARKERS = { strong: "**", emphasis: "*", delete: "~~" };

/** The whole text is written anew at every key; its links need not be parsed anew each time. */
const readsBack = new Map<string, boolean>();
const READS_BACK_LIMIT = 10_000;

/** The toolkit's escaping takes quadratic time in the signs of one text, so a long one is given to it in stretches. */
const STRETCHES = /[^]{1,1000}/g;

const DIALECT: Options = {
  extensions: [gfmToMarkdown()],
  bullet: "-",
  emphasis: "*",
  strong: "*",
  listItemIndent: "one",
  incrementListMarker: true,
  fences: true,
  handlers: { break: () => "  \n", text: writeText, link: writeLink, source: ({ value }: Source) => value },
};

/** Writes the composer's dialect; reading is the business of the parser that the thread uses too. */
export const composerMarkdownProcessor = {
  stringify(tree: Root): string {
    isolateAddresses(tree);
    return toMarkdown(tree, DIALECT);
  },
};

/** Addresses go out as typed: a backslash inside one would reach the reader. So do "+", and all blanks but an indent. */
function writeText(node: Text, parent: Parents | undefined, state: State, info: Info): string {
  const standard = state.unsafe;
  const isIndented = /^(?: {4}| *\t)/.test(node.value);
  // Rules for characters that the text does not hold are left out as well: most texts then need next to none.
  state.unsafe = standard.filter(({ character, before }) => {
    const isNeeded = character.trim() ? character !== "+" : isIndented && before;
    return isNeeded && node.value.includes(character);
  });

  const pieces = node.value
    .split(state.stack.includes("label") ? VERBATIM_WORD_IN_LINK : VERBATIM_WORD)
    .flatMap((piece, index) => {
      const verbatim = index % 2 === 1;
      return (piece.match(STRETCHES) ?? []).map((value) => ({ value, verbatim }));
    });
  const written = pieces.map(({ value, verbatim }, index) => {
    if (verbatim) return value;
    const before = pieces[index - 1]?.value.slice(-1) ?? info.before;
    const after = pieces[index + 1]?.value.charAt(0) ?? info.after;
    return defaultHandlers.text({ type: "text", value }, parent, state, { ...info, before, after });
  });

  state.unsafe = standard;
  return written.join("");
}

function writeLink(node: Link, parent: Parents | undefined, state: State, info: Info): string {
  return bareEmail(node, parent, info) ?? bracketedUrl(node) ?? defaultHandlers.link(node, parent, state, info);
}

/** The address alone, where a reader's parser is sure to make the same link of it again. */
function bareEmail(link: Link, parent: Parents | undefined, { before, after }: Info): string | null {
  const address = /^mailto:(.+)$/i.exec(link.url)?.[1];
  if (link.title || !address || !STRICT_EMAIL.test(address)) return null;

  const siblings: readonly { type: string; value?: string }[] = parent?.children ?? [];
  const following = siblings[siblings.indexOf(link) + 1];
  const sentenceEnds = following?.type === "text" && /^\.(?![a-z\d])/i.test(following.value ?? "");
  const standsFree = /(?:^|[\s([{>])$/.test(before) && (/^(?:$|[\s),;:!?\]}>])/.test(after) || sentenceEnds);
  return standsFree ? addressInMarkers(link.children, address) : null;
}

function addressInMarkers([only, ...others]: PhrasingContent[], address: string): string | null {
  if (!only || others.length > 0) return null;
  if (only.type === "text") return only.value === address ? address : null;
  if (only.type !== "strong" && only.type !== "emphasis" && only.type !== "delete") return null;
  const inner = addressInMarkers(only.children, address);
  return inner && FORMAT_MARKERS[only.type] + inner + FORMAT_MARKERS[only.type];
}

/** A link that shows its own address is written with the address twice, never in angle brackets. */
function bracketedUrl(link: Link): string | null {
  if (link.title || !showsOwnAddress(link) || !BRACKETABLE_URL.test(link.url)) return null;
  const written = `[${link.url}](${link.url})`;
  if (readsBack.size > READS_BACK_LIMIT) readsBack.clear();
  if (!readsBack.has(written)) readsBack.set(written, parsesAsOwnLink(written, link.url));
  return readsBack.get(written) ? written : null;
}

function parsesAsOwnLink(written: string, url: string): boolean {
  const [paragraph] = parseMarkdown(written)?.children ?? [];
  const [read, ...others] = paragraph?.type === "paragraph" ? paragraph.children : [];
  return read?.type === "link" && others.length === 0 && read.url === url && showsOwnAddress(read);
}

function showsOwnAddress({ children: [only, ...others], url }: Link): boolean {
  return others.length === 0 && only?.type === "text" && only.value === url;
}
