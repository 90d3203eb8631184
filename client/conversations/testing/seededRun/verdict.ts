import { expect, vi } from "vitest";
import { isUnsentMessage } from "../../../records/message.ts";
import { draftStore } from "../../drafts/draftStore.ts";
import type { LocalServer } from "../runningClient.ts";
import type { Writer } from "./Writer.ts";

/** Something that a person has written or forwarded, known by a text that occurs nowhere else. */
export interface Written {
  mark: string;
  writer: Writer;
  chatId: string;
}

export const forwardMark = (senderId: string, sourceId: string) => `«${senderId} forwards ${sourceId}»`;

/** One text for each message of the chat, in which its marks can be looked for. A forward doesn't repeat its source's. */
export function textsOnServer(server: LocalServer, chatId: string): string[] {
  return server
    .messages(chatId)
    .map((stored) =>
      stored.forwardedFrom ? forwardMark(stored.senderId, stored.forwardedFrom.message_id) : JSON.stringify(stored),
    );
}

/** The open thread comes to show what the server holds, and nothing is on its way any more. */
export async function expectSameAsServer(server: LocalServer, writer: Writer) {
  const shown = () =>
    writer.messages
      .filter(({ delivery_status }) => delivery_status !== "failed")
      .map((message) => ({
        id: isUnsentMessage(message) ? "pending" : message.id,
        body: message.body,
        files: (message.attachments ?? []).map(({ filename }) => filename),
        reactions: (message.reactions ?? []).reduce((sum, { count }) => sum + count, 0),
      }));
  const held = () =>
    server
      .messages(writer.chatId)
      .filter(({ deleted }) => !deleted)
      .map(({ id, body, attachments, reactions }) => ({
        id,
        body,
        files: attachments.map(({ name }) => name),
        reactions: reactions.length,
      }));
  async function compare() {
    const { paging } = writer.app.do;
    await writer.act(() => Promise.all([paging.loadOlderMessages(), paging.loadNewerMessages()]));
    expect(shown()).toEqual(held());
  }
  await vi.waitFor(compare, { interval: 10, timeout: 30_000 });
}

/** Of what was written into the writer's open chat. Empty when each thing arrived once, shows as failed, or is a draft. */
export function faultsOf(server: LocalServer, writer: Writer, written: Iterable<Written>): string[] {
  const { chatId, app } = writer;
  const onServer = textsOnServer(server, chatId);
  const failed = writer.messages.filter(({ delivery_status }) => delivery_status === "failed");
  const drafts = app
    .resource(draftStore)
    .draftsOf(chatId)
    .map(({ body, attachments, sticker, forward }) => [
      [body, sticker, attachments.map(({ name }) => name)],
      forward?.queue.map(({ message }) => forwardMark(writer.id, message.id)),
    ]);
  const onDevice = JSON.stringify([failed.map((message) => ({ ...message, reply_preview: null })), drafts]);

  return [...written].flatMap(({ mark, ...place }) => {
    if (place.writer !== writer || place.chatId !== chatId) return [];
    const count = onServer.filter((text) => text.includes(mark)).length;
    if (count > 1) return `${mark} arrived twice`;
    return count === 0 && !onDevice.includes(mark) ? `${mark} is lost` : [];
  });
}
