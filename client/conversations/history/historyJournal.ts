import type { Message } from "../../records/message.ts";
import { defineResource } from "../../runtime/runtime.ts";

/**
 * One change of a chat's messages, applicable to any stretch of its history. `reachesEnd` is false for a stretch that
 * stops before the chat does: a new message doesn't belong in it. Returns the same list when nothing changes.
 */
export type MessageChange = (messages: readonly Message[], reachesEnd: boolean) => readonly Message[];

export interface HistoryJournal {
  record(conversationId: string, change: MessageChange): void;
  /** Runs a request, and gives with its page the changes that happened meanwhile and that the page would undo. */
  read<Page>(
    conversationId: string,
    fetchPage: () => Promise<Page>,
  ): Promise<{ page: Page; replayHistoryJournal: MessageChange }>;
}

const MAX_CHANGES = 1000;
const MAX_TRIES = 3;

export const historyJournal = defineResource("historyJournal", "account", createHistoryJournal);

export function createHistoryJournal(): HistoryJournal {
  const reads = new Set<{ conversationId: string; changes: MessageChange[] }>();
  return {
    record(conversationId, change) {
      for (const read of reads) {
        // A read that falls too far behind is given up, which bounds the memory; it asks again.
        if (read.conversationId === conversationId && read.changes.push(change) > MAX_CHANGES) reads.delete(read);
      }
    },
    async read(conversationId, fetchPage) {
      for (let tries = 0; tries < MAX_TRIES; tries++) {
        const read = { conversationId, changes: [] as MessageChange[] };
        reads.add(read);
        try {
          const page = await fetchPage();
          const replayHistoryJournal: MessageChange = (messages, reachesEnd) =>
            read.changes.reduce((list, change) => change(list, reachesEnd), messages);
          if (reads.has(read)) return { page, replayHistoryJournal };
        } finally {
          reads.delete(read);
        }
      }
      throw new Error("История изменилась во время загрузки. Повторите загрузку сообщений.");
    },
  };
}
