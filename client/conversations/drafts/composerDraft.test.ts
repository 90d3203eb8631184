import { expect, test } from "vitest";
import { type DraftContent, draftOf, formatDraftPreview, isWorthKeeping } from "./composerDraft.ts";

const file = new File([], "а.txt");

test.each<[string, Partial<DraftContent>, string | null]>([
  [" ", {}, null],
  ["", { mode: "edit", editingMessageId: "m" }, null],
  ["", { mode: "edit", editingMessageId: "m", removedAttachmentIds: [] }, "Редактирование"],
  ["**Вот**", { attachments: [file] }, "Вот"],
  ["", { sticker: { id: "s" }, replyToMessageId: "m" }, "Стикер"],
  ["", { replyToMessageId: "m", attachments: [file] }, "Ответ"],
  ["", { attachments: [file] }, "Файл"],
  ["", { attachments: [file, file] }, "Файлы: 2"],
])("the list shows the draft %j with %o as %j", (body, fields, preview) => {
  const draft = draftOf({ body, mentions: [] }, fields);
  expect(isWorthKeeping(draft) ? formatDraftPreview(draft) : null).toBe(preview);
});
