import { createElement, type ReactNode, useEffect, useState } from "react";
import { hasMarkdownSigns, MESSAGE_BUDGET, unescapeMarkdown } from "../../core/messageText/markdownParserRules.ts";
import { readMarkdown } from "../../core/messageText/readMarkdown.ts";
import type { Mention } from "../../records/message.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { extractQuoteBlocks, stripCitations } from "../../core/messageText/citations.ts";
import { breakableText, textInBlocks, turnsTooOften } from "./breakableText.tsx";
import {
  inlineText,
  messageMarkdownComponents,
  type MarkdownRenderContext,
  type MarkdownVariant,
} from "./messageMarkdownComponents.tsx";
import { prepareMarkdown } from "./prepareMarkdown.ts";

export interface MarkdownSource {
  readonly value: string;
  readonly mentions?: readonly Mention[];
  /** The source message of each quote, in order; empty where it is unknown. */
  readonly citationSourceIds?: readonly string[];
  readonly variant?: MarkdownVariant;
  readonly drawBlock?: MarkdownRenderContext["drawBlock"];
}

/** Bullets that the preparation turns into a list, although the parser sees no signs in them. */
const glyphBullets = /^[ \t]*[•▪◦‣⁃·🔹🔸🔷🔶]/mu;
const KEPT_MESSAGES = 1500;
/** A document is opened on purpose, and one at a time. */
const BUDGETS = { message: MESSAGE_BUDGET, document: 4 * MESSAGE_BUDGET };

/** Once the texts of one task have taken this long, the further ones that are not short get a task each. */
const TASK_ALLOWANCE_MS = 100;
const SHORT_TEXT = 400;
const CHARACTERS_LAID_OUT_PER_MS = 1000;

/** The last to come is drawn first: it is the newest message, and the likeliest to be on screen. */
const lateTexts: (() => void)[] = [];
/** Long enough for a frame and a key to get their turn. */
const PAUSE_MS = 20;

/** For a container with the class "messageMarkdown". Text without signs never meets the parser. */
export function renderMarkdown(source: MarkdownSource): ReactNode {
  const { value, mentions = [], citationSourceIds = [], variant = "message", drawBlock } = source;
  if (!value.trim()) return null;
  if (variant === "message" && turnsTooOften(value)) return inlineText(textInBlocks(unescapeMarkdown(value)));
  if (isPlain(value, mentions)) return inlineText(breakableText(value));
  const { text, hasCompleteFences } = prepareMarkdown(value, mentions);
  const tree = readMarkdown(text, BUDGETS[variant]);
  if (!tree) return inlineText(breakableText(unescapeMarkdown(stripCitations(value))));
  const quotes = citationSourceIds.length > 0 ? extractQuoteBlocks(text) : [];
  const citationSources = new Map(quotes.map(({ line }, index) => [line, citationSourceIds[index] ?? ""]));
  return messageMarkdownComponents(tree, { citationSources, mentions, variant, hasCompleteFences, drawBlock });
}

/** Keeps what was rendered by message id, so that opening a chat again parses nothing. */
export class MessageMarkdownCache {
  readonly #kept = new Map<string, { fingerprint: string; content: ReactNode }>();
  #spentMs = 0;

  render(messageId: string, source: MarkdownSource): ReactNode {
    const { value } = source;
    const draw = () => this.#recall(messageId, source);
    if (value.length <= SHORT_TEXT) return draw();
    if (this.#spentMs > TASK_ALLOWANCE_MS) {
      return createElement(LateText, { draw }, inlineText(`${value.slice(0, SHORT_TEXT)}…`));
    }
    if (this.#spentMs === 0) setTimeout(() => (this.#spentMs = 0));
    const started = performance.now();
    const content = draw();
    this.#spentMs += performance.now() - started + value.length / CHARACTERS_LAID_OUT_PER_MS;
    return content;
  }

  #recall(messageId: string, source: MarkdownSource): ReactNode {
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

/** Shows its children until the text has had a task of its own to be drawn in. */
function LateText({ draw, children }: { draw: () => ReactNode; children?: ReactNode }) {
  const [isDue, setDue] = useState(false);
  useEffect(() => {
    if (lateTexts.push(() => setDue(true)) === 1) setTimeout(giveTurn, PAUSE_MS);
  }, []);
  return isDue ? draw() : children;
}

function giveTurn(): void {
  lateTexts.pop()?.();
  if (lateTexts.length > 0) setTimeout(giveTurn, PAUSE_MS);
}
