import type { ReactNode } from "react";
import type { Message, MessagePreview } from "../../records/message.ts";
import { quoteSourceMessageIds } from "../../core/messageText/citations.ts";
import type { MessageMarkdownCache } from "../../content/markdown/messageMarkdown.ts";
import { messageText } from "../../core/messageText/messageText.ts";
import { resolveReplyPreview } from "../message/replyPreview.ts";
import { regroup, regroupChapters, type Chapter } from "./rowBlocks.ts";
import { buildMessageTimelineRows, type MessageTimelineRow, type TimelineOptions } from "./timelineRows.ts";

/** A row with all that it needs from other messages, so that drawing it depends on nothing else. */
export interface ShownRow {
  readonly key: string;
  readonly row: MessageTimelineRow;
  readonly text: ReactNode;
  readonly replyPreview: MessagePreview | undefined;
}

/** Turns messages into chapters of blocks of rows, keeping each of them that has not changed. */
export class Timeline {
  readonly #markdown: MessageMarkdownCache;
  readonly #shown = new WeakMap<Message, ShownRow>();
  #chapters: readonly Chapter<ShownRow>[] = [];

  constructor(markdown: MessageMarkdownCache) {
    this.#markdown = markdown;
  }

  /** The messages of the window from `start` on. */
  chaptersOf(window: readonly Message[], start: number, options: TimelineOptions): readonly Chapter<ShownRow>[] {
    const rows = buildMessageTimelineRows(window.slice(start), options).map((row) => this.#show(row, window));
    const blocks = regroup(
      this.#chapters.flatMap((chapter) => chapter.rows),
      rows,
    );
    return (this.#chapters = regroupChapters(this.#chapters, blocks));
  }

  #show(row: MessageTimelineRow, window: readonly Message[]): ShownRow {
    const { message, key } = row;
    const held = this.#shown.get(message);
    if (held && isSameRow(held.row, row)) return held;
    const shown = held
      ? { ...held, row }
      : {
          key,
          row,
          text: renderMessageText(this.#markdown, message, window),
          replyPreview: resolveReplyPreview(message, window),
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
  const value = messageText(message);
  const citationSourceIds = value.includes(">") ? quoteSourceMessageIds(message, window) : undefined;
  return cache.render(message.id, { value, mentions: message.mentions ?? undefined, citationSourceIds });
}

function isSameRow(a: MessageTimelineRow, b: MessageTimelineRow): boolean {
  let field: keyof MessageTimelineRow;
  for (field in a) if (a[field] !== b[field]) return false;
  return true;
}
