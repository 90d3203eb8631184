import { SAMPLE_GIF } from "../../../../platform/messenger/resources/attachments/sampleMedia.ts";
import type { Writer } from "./Writer.ts";

/** Starts to send something in the writer's open chat, whose composer is empty. */
type Kind = (writer: Writer, mark: string) => unknown;

const fileNamed = (name: string, type: string) => new File([`внутри ${name}`], name, { type });

/**
 * A new kind of message is one entry here. Its `mark` must stand somewhere in it, once: in the text, a file's name,
 * an id. The run then looks for the mark on the server, among the failed messages and in the drafts.
 */
export const KINDS: Record<string, Kind> = {
  text: ({ client }, mark) => client.send(mark),

  draft: ({ app }, mark) => app.do.drafts.applyComposerSnapshot({ body: mark, mentions: [] }),

  files({ app, client }, mark) {
    app.do.drafts.setComposerFiles([fileNamed(`${mark}.txt`, "text/plain"), fileNamed("ещё.txt", "text/plain")]);
    return client.send("Файлы");
  },

  voice({ app, chatId }, mark) {
    const file = fileNamed(`${mark}.webm`, "audio/webm");
    return app.do.sending.sendMessage(chatId, { kind: "voice", file, durationMs: 1200 });
  },

  poll({ app, chatId }, mark) {
    const poll = { question: mark, options: ["Да", "Нет"], anonymous: true };
    return app.do.sending.sendMessage(chatId, { kind: "poll", poll });
  },

  sticker: ({ app, chatId }, mark) =>
    app.do.sending.sendMessage(chatId, { kind: "sticker", sticker: { id: "beast-fox" }, clientRequestId: mark }),

  gif: ({ app, chatId }, mark) =>
    app.do.sending.sendMessage(chatId, { kind: "gif", gif: SAMPLE_GIF, clientRequestId: mark }),
};
