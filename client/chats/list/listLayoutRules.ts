import type { ConversationSummary } from "../../records/conversation.ts";

/** A row with the gap under it. All heights are fixed, so places are arithmetic and nothing is ever measured. */
export const ROW_PITCH = 78;
export const HEADER_HEIGHT = 36;

export interface ListSection {
  readonly header?: string;
  readonly conversations: readonly ConversationSummary[];
}

/** Rows are numbered through all sections; headers only take room. */
export interface ListLayout {
  readonly count: number;
  readonly height: number;
  chatAt(index: number): ConversationSummary | undefined;
  /** The header that stands right above this row. */
  headerAbove(index: number): string | undefined;
  topOf(index: number): number;
  indexAt(y: number): number;
}

export function layOutList(sections: readonly ListSection[]): ListLayout {
  let count = 0;
  let height = 0;
  const placed = sections.map((section) => {
    const place = { ...section, first: count, top: height + (section.header ? HEADER_HEIGHT : 0) };
    count += section.conversations.length;
    height = place.top + section.conversations.length * ROW_PITCH;
    return place;
  });
  const sectionOf = (index: number) => placed.findLast((section) => section.first <= index);

  return {
    count,
    height,
    chatAt(index) {
      const section = sectionOf(index);
      return section?.conversations[index - section.first];
    },
    headerAbove: (index) => placed.find((section) => section.first === index)?.header,
    topOf(index) {
      const section = sectionOf(index);
      return section ? section.top + (index - section.first) * ROW_PITCH : 0;
    },
    indexAt(y) {
      const section = placed.findLast(({ top }) => top <= y);
      if (!section) return 0;
      return section.first + Math.min(Math.floor((y - section.top) / ROW_PITCH), section.conversations.length - 1);
    },
  };
}

/** Looks outwards from where the chat last stood, and from the top, where chats go: few steps in the usual case. */
export function findRow(layout: ListLayout, id: string, lastIndex: number): number | undefined {
  for (let step = 0; step < layout.count; step++) {
    const found = [lastIndex + step, lastIndex - step, step].find((index) => layout.chatAt(index)?.id === id);
    if (found !== undefined) return found;
  }
  return undefined;
}

/** How far the rows at `y` have moved. The median of three, since one of them may be the chat that left for the top. */
export function driftAt(y: number, before: ListLayout, after: ListLayout): number {
  const first = before.indexAt(y);
  const drifts = [first, first + 1, first + 2].flatMap((index) => {
    const chat = before.chatAt(index);
    const now = chat && findRow(after, chat.id, index);
    return now === undefined ? [] : [after.topOf(now) - before.topOf(index)];
  });
  return drifts.sort((a, b) => a - b)[drifts.length >> 1] ?? 0;
}
