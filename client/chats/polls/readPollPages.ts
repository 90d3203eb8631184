import type { Message } from "../../records/message.ts";

export interface PollPages {
  readonly messages: readonly Message[];
  /** Empty when everything is loaded. */
  readonly cursor: string;
}

export type PollPageLoader = (cursor: string) => Promise<{ messages?: Message[]; next_cursor?: string }>;

export async function readNextPollPage(load: PollPageLoader, held: PollPages): Promise<PollPages> {
  const page = await load(held.cursor);
  const byId = new Map([...held.messages, ...(page.messages ?? [])].map((message) => [message.id, message]));
  return { messages: [...byId.values()], cursor: page.next_cursor ?? "" };
}

/** From the head, and at least as deep as the list that is shown. */
export async function rereadPollPages(load: PollPageLoader, shown: readonly Message[]): Promise<PollPages> {
  const lastId = shown.at(-1)?.id;
  const asked = new Set<string>();
  let pages: PollPages = { messages: [], cursor: "" };
  do {
    if (asked.has(pages.cursor)) throw new Error("Не удалось обновить список опросов. Повторите загрузку.");
    asked.add(pages.cursor);
    pages = await readNextPollPage(load, pages);
  } while (lastId && pages.cursor && fallsShort(pages, lastId, shown.length));
  return pages;
}

/** The last poll may be gone. Then the order of ids tells the depth, and the length where ids have no order. */
function fallsShort({ messages, cursor }: PollPages, lastId: string, length: number): boolean {
  return !messages.some(({ id }) => id === lastId) && (cursor > lastId || messages.length < length);
}
