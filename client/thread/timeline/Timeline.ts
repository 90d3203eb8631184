import type { ReactNode } from "react";
import { shallow } from "zustand/shallow";
import type { Message } from "../../records/message.ts";
import { quoteSourceMessageIds } from "../../core/messageText/citations.ts";
import type { MessageMarkdownCache } from "../../content/markdown/messageMarkdown.ts";
import { messageText } from "../../core/messageText/messageText.ts";
import { resolveReplyPreview, type ReplyPreview } from "../message/replyPreview.ts";
import { regroup, regroupChapters, type Chapter } from "./rowBlocksRules.ts";
import { buildMessageTimelineRows, type MessageTimelineRow, type TimelineOptions } from "./timelineRowsRules.ts";

/** A row with all that it needs from other messages, so that drawing it depends on nothing else. */
export interface ShownRow {
  readonly key: string;
  readonly row: MessageTimelineRow;
  readonly text: ReactNode;
  readonly replyPreview: ReplyPreview | undefined;
}

interface HeldRow extends ShownRow {
  /** Whether the window still gives what the row took from it. Absent when it took nothing. */
  readonly fits?: (window: readonly Message[]) => boolean;
}

const QUOTE_LINE = /^[ \t]*>/m;

/** Turns messages into chapters of blocks of rows, keeping each of them that has not changed. */
export class Timeline {
  readonly #markdown: MessageMarkdownCache;
  readonly #shown = new WeakMap<Message, HeldRow>();
  #chapters: readonly Chapter<ShownRow>[] = [];
  #rows: readonly ShownRow[] = [];
  /** The message of each row, in a list of its own: comparing two lists reads none of their members. */
  #messages: readonly Message[] = [];
  #builtWith: readonly unknown[] = [];

  constructor(markdown: MessageMarkdownCache) {
    this.#markdown = markdown;
  }

  /** The messages of the window from `start` on. */
  chaptersOf(window: readonly Message[], start: number, options: TimelineOptions): readonly Chapter<ShownRow>[] {
    const rows = this.#rowsOf(window, start, options);
    const blocks = regroup(
      this.#chapters.flatMap((chapter) => chapter.rows),
      rows,
    );
    return (this.#chapters = regroupChapters(this.#chapters, blocks));
  }

  /** Rows before the first changed message stay as they are, but for the last of them: a row depends on its neighbours. */
  #rowsOf(window: readonly Message[], start: number, options: TimelineOptions): readonly ShownRow[] {
    const builtWith = [window[0], ...Object.values(options)];
    const held = shallow(builtWith, this.#builtWith) ? this.#rows : [];
    const messages = window.slice(start);
    let same = 0;
    while (same < held.length && this.#messages[same] === messages[same]) same++;
    const kept = Math.max(same - 1, 0);
    const lead = Math.min(kept, 1);
    const rest = buildMessageTimelineRows(messages.slice(kept - lead), options).slice(lead);
    this.#messages = messages;
    this.#builtWith = builtWith;
    return (this.#rows = held.slice(0, kept).concat(rest.map((row) => this.#show(row, window))));
  }

  #show(row: MessageTimelineRow, window: readonly Message[]): ShownRow {
    const { message, key } = row;
    const held = this.#shown.get(message);
    const isCurrent = held && (held.fits?.(window) ?? true);
    if (isCurrent && isSameRow(held.row, row)) return held;
    const shown = isCurrent
      ? { ...held, row }
      : {
          key,
          row,
          text: renderMessageText(this.#markdown, message, window),
          replyPreview: resolveReplyPreview(message, window),
          fits: dependenceOf(message, window),
        };
    this.#shown.set(message, shown);
    return shown;
  }
}

export function renderMessageText(
  cache: MessageMarkdownCache,
  message: Message,
  window: readonly Message[],
): ReactNode {
  try {
    const value = messageText(message);
    const citationSourceIds = value.includes(">") ? quoteSourceMessageIds(message, window) : undefined;
    return cache.render(message.id, { value, mentions: message.mentions ?? undefined, citationSourceIds });
  } catch (error) {
    // This runs for all rows at once, outside the boundary of each.
    console.error("[thread] a message's text was not drawn", error);
    return "Не удалось показать сообщение";
  }
}

/** The target of a reply, or the source of a quote, may come with an older page; a target may change or go. */
function dependenceOf(message: Message, window: readonly Message[]): HeldRow["fits"] {
  const targetId = message.reply_to_message_id;
  const target = targetId ? window.findLast(({ id }) => id === targetId) : undefined;
  // The server's preview has the words; only the small picture comes from the target.
  const isTold = message.reply_preview && target && !target.gif && !target.attachments?.length;
  if ((!targetId || isTold) && !message.parts && !QUOTE_LINE.test(message.body)) return undefined;
  const [first] = window;
  return (now) => now[0] === first && (!target || now.includes(target));
}

function isSameRow(a: MessageTimelineRow, b: MessageTimelineRow): boolean {
  let field: keyof MessageTimelineRow;
  for (field in a) if (a[field] !== b[field]) return false;
  return true;
}
