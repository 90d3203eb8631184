import { messageText } from "./messageText.ts";
import { isVisibleMessage, type Message } from "../../records/message.ts";

export interface QuoteBlock {
  /** Without quote prefixes and reply links. */
  readonly text: string;
  /** Empty when the body does not name it. */
  readonly sourceMessageId: string;
  /** Where the block begins, counted from 1. */
  readonly line: number;
}

interface CitationText {
  /** Normalised. */
  readonly text: string;
  /** Those of at least three characters. */
  readonly words: ReadonlySet<string>;
}

export const REPLY_LINK_SCHEME = "velmo-message:";

const citationMarkerLine = /^[ \t]*<!--\s*velmo-cite:([\w.:-]+)\s*-->[ \t]*$/;
const citationMarkerLines = /^[ \t]*<!--\s*velmo-cite:[\w.:-]+\s*-->[ \t]*(?:\r?\n|$)/gm;
const replyLinks = /\[↩\]\(velmo-message:([^)\s]{0,500})\)[ \t]*/g;
const quotePrefix = /^[ \t]*>[ \t]?/;
const fenceLine = /^[ \t]*```/;

const SHORTEST_TRACEABLE_QUOTE = 4;
/** Every quote that names no source is compared with every earlier message, so both sides have their limits. */
const MOST_TRACED_QUOTES = 12;
const TRACED_QUOTE_LENGTH = 500;
const SEARCHED_TEXT_LENGTH = 10_000;
const citationTexts = new WeakMap<Message, CitationText>();

export function decodeReplyLinkId(encoded: string): string {
  try {
    return decodeURIComponent(encoded);
  } catch {
    return encoded;
  }
}

export function stripCitationMarkers(text: string): string {
  return text.replace(citationMarkerLines, "");
}

export function stripCitations(text: string): string {
  return stripCitationMarkers(text).replace(replyLinks, "");
}

/** Blanks at line ends do not count: the composer writes a line break as two blanks and a line feed. */
export function normalizeCitationText(text: string): string {
  return stripCitations(text)
    .replace(/\r\n?/g, "\n")
    .replace(/[ \t]+/g, " ")
    .replace(/(?: ?\n)+/g, "\n")
    .trim()
    .toLocaleLowerCase();
}

function citationTextMatches(quote: CitationText, candidate: CitationText): boolean {
  if (!quote.text || !candidate.text) return false;
  if (candidate.text.includes(quote.text) || quote.text.includes(candidate.text)) return true;
  const shared = [...quote.words].filter((word) => candidate.words.has(word));
  return shared.length > 0 && shared.length >= Math.min(4, quote.words.size);
}

export function extractQuoteBlocks(body: string): QuoteBlock[] {
  const blocks: QuoteBlock[] = [];
  let quoted: string[] = [];
  let markedId = "";
  let inFence = false;

  // The empty line at the end closes the last block.
  for (const [index, line] of [...body.split(/\r\n?|\n/), ""].entries()) {
    if (!inFence && quotePrefix.test(line)) {
      quoted.push(line.replace(quotePrefix, ""));
      continue;
    }
    if (quoted.length > 0) {
      const content = quoted.join("\n");
      const linkedId = content.matchAll(replyLinks).next().value?.[1];
      const text = content.replace(replyLinks, "").trim();
      const sourceMessageId = linkedId ? decodeReplyLinkId(linkedId) : markedId;
      if (text) blocks.push({ text, sourceMessageId, line: index - quoted.length + 1 });
      quoted = [];
      markedId = "";
    }
    if (fenceLine.test(line)) inFence = !inFence;
    else if (!inFence) markedId = citationMarkerLine.exec(line)?.[1] ?? markedId;
  }
  return blocks;
}

/** For each quote of a message, the message that it comes from: as named, else the newest earlier one that matches. */
export function quoteSourceMessageIds(message: Message, window: readonly Message[]): string[] {
  return extractQuoteBlocks(messageText(message)).map((block, index) => {
    if (block.sourceMessageId || index >= MOST_TRACED_QUOTES) return block.sourceMessageId;
    const quote = citationText(block.text.slice(0, TRACED_QUOTE_LENGTH));
    if (quote.text.length < SHORTEST_TRACEABLE_QUOTE) return "";
    const earlier = window.slice(0, Math.max(window.lastIndexOf(message), 0));
    const isSource = (other: Message) =>
      isVisibleMessage(other) && citationTextMatches(quote, messageCitationText(other));
    return earlier.findLast(isSource)?.id ?? "";
  });
}

function messageCitationText(message: Message): CitationText {
  const text = citationTexts.get(message) ?? citationText(messageText(message).slice(0, SEARCHED_TEXT_LENGTH));
  citationTexts.set(message, text);
  return text;
}

function citationText(written: string): CitationText {
  const text = normalizeCitationText(written);
  return { text, words: new Set(text.match(/\S{3,}/g)) };
}
