import type { ReactNode } from "react";
import { hasMarkdownSigns, parseMarkdown } from "../../core/messageText/markdownParser.ts";
import type { Mention } from "../../records/message.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { extractQuoteBlocks } from "../../core/messageText/citations.ts";
import { inlineText, markdownElements } from "./markdownElements.tsx";
import { prepareMarkdown } from "./prepareMarkdown.ts";

export interface MarkdownSource {
  readonly value: string;
  readonly mentions?: readonly Mention[];
  /** The source message of each quote, in order; empty where it is unknown. */
  readonly citationSourceIds?: readonly string[];
}

/** Bullets that the preparation turns into a list, although the parser sees no signs in them. */
const glyphBullets = /^[ \t]*[•▪◦‣⁃·🔹🔸🔷🔶]/mu;
const KEPT_MESSAGES = 1500;

/** For a container with the class "messageMarkdown". Text without signs never meets the parser. */
export function renderMarkdown({ value, mentions = [], citationSourceIds = [] }: MarkdownSource): ReactNode {
  if (!value.trim()) return null;
  if (isPlain(value, mentions)) return inlineText(value);
  const text = prepareMarkdown(value, mentions);
  const quotes = citationSourceIds.length > 0 ? extractQuoteBlocks(text) : [];
  const citationSources = new Map(quotes.map(({ line }, index) => [line, citationSourceIds[index] ?? ""]));
  return markdownElements(parseMarkdown(text), { citationSources, mentions });
}

/** Keeps what was rendered by message id, so that opening a chat again parses nothing. */
export class MessageMarkdownCache {
  readonly #kept = new Map<string, { fingerprint: string; content: ReactNode }>();

  render(messageId: string, source: MarkdownSource): ReactNode {
    const { value, mentions = [], citationSourceIds = [] } = source;
    if (isPlain(value, mentions)) return renderMarkdown(source);
    const places = mentions.map(({ user_id, start, end, label }) => [user_id, start, end, label]);
    const fingerprint = [value, places, citationSourceIds].join("\0");
    const held = this.#kept.get(messageId);
    const entry = held?.fingerprint === fingerprint ? held : { fingerprint, content: renderMarkdown(source) };
    this.#kept.delete(messageId);
    this.#kept.set(messageId, entry);
    if (this.#kept.size > KEPT_MESSAGES) this.#kept.delete(this.#kept.keys().next().value ?? "");
    return entry.content;
  }
}

export const messageMarkdownCache = defineResource("messageMarkdown", "account", () => new MessageMarkdownCache());

function isPlain(value: string, mentions: readonly Mention[]): boolean {
  return mentions.length === 0 && !hasMarkdownSigns(value) && !glyphBullets.test(value);
}
