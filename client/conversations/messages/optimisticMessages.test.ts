import { expect, test } from "vitest";
import { ApiRequestError } from "../../core/requests/ApiRequestError.ts";
import type { Message } from "../../records/message.ts";
import { message } from "../testing/sampleRecords.ts";
import { buildOptimisticForward } from "../forwarding/forwardCopy.ts";
import { buildOptimisticMessage, fileTooLargeMessage, type OutgoingMessage } from "./optimisticMessages.ts";

const ME = { id: "me" };
const photo = new File(["ab"], "a.png", { type: "image/png" });
const unknown = new File(["cde"], "b");

test.each<[string, Partial<OutgoingMessage>, object]>([
  [
    "files",
    { files: [photo, unknown] },
    {
      upload_progress: { loaded: 0, total: 5 },
      attachments: [{ kind: "image" }, { id: "local-r-attachment-1", kind: "file", thumbnail_url: undefined }],
    },
  ],
  ["a voice note", { files: [unknown], voiceDurationMs: 900 }, { voice: { attachment_id: "local-r-attachment-0" } }],
  ["a duration without a recording", { voiceDurationMs: 900 }, { content_kind: "message", sender_label: "Вы" }],
  [
    "a reply to a message without text",
    { replyTarget: message(1, { body: "" }) },
    { reply_to_message_id: "m1", reply_preview: { body: "Сообщение" } },
  ],
])("the unconfirmed copy of %s", (_, request, expected) => {
  expect(buildOptimisticMessage(ME, "chat", { clientRequestId: "r", ...request })).toMatchObject(expected);
});

test.each<[Message["content_kind"], Partial<Message>]>([
  ["poll", { content_kind: "message", body: "Сообщение 1" }],
  ["sticker", { content_kind: "sticker", body: "" }],
])("a forwarded %s", (content_kind, expected) => {
  expect(buildOptimisticForward(ME, "other", message(1, { content_kind }), "r")).toMatchObject(expected);
});

test.each([
  [new ApiRequestError(413, "request_failed", "Отказано"), true],
  [new Error("413 Request Entity Too Large"), true],
  [new Error("Request to /v1/conversations/0a413b77-4130/messages timed out"), false],
])("%s is a file that is too large: %s", (error, tooLarge) => {
  expect(fileTooLargeMessage(error) !== "").toBe(tooLarge);
});
