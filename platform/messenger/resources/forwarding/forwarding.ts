import { randomUUID } from "node:crypto";
import { visibleMessage } from "../../chats/history.ts";
import { callerSeat, canSend, requireRight, seatIn } from "../../chats/membership.ts";
import { messageRecord } from "../../chats/messageRecord.ts";
import { type MessageContent, postOnce } from "../../chats/posting.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredAttachment, StoredMessage } from "../../organisation.ts";
import { forwardOrigin } from "./forwardOrigin.ts";

/** Programs, scripts and documents with macros. A real server would look inside. */
const SUSPICIOUS_NAME = /\.(exe|msi|bat|cmd|com|scr|ps1|vbs|js|jar|sh|apk|docm|xlsm|pptm)$/i;

/** The server copies a message into another chat itself, so no file travels twice. */
export function forwarding(messenger: Messenger): void {
  const { organisation } = messenger;

  messenger.route("GET /v1/forwarding/capabilities", () => ({ server_side_forwarding: true, version: 1 }));

  messenger.route("POST /v1/conversations/:id/forwards", (request) => {
    const { body, user } = request;
    const seat = callerSeat(organisation, request);
    const message = postOnce(messenger, seat, body.text("client_request_id"), () => {
      requireRight(canSend(seat));
      const sourceSeat = seatIn(organisation, body.text("source_conversation_id"), user.id);
      const source = visibleMessage(organisation, sourceSeat, body.text("source_message_id"));
      if (source.attachments.some(isSuspicious) && !body.flag("warning_acknowledged")) {
        throw new Refusal(428, "forward_confirmation_required", "Подтвердите пересылку подозрительного файла.");
      }
      return { ...contentOf(source), forwardedFrom: forwardOrigin(organisation, source, user) };
    });
    return messageRecord(organisation, seat, message);
  });
}

function isSuspicious({ name, preview }: StoredAttachment): boolean {
  return SUSPICIOUS_NAME.test(name) || preview?.status === "blocked";
}

/** Mentions and the reply stay behind: they mean nothing in another chat. So does what an assistant thought. */
function contentOf({
  body,
  parts,
  gif,
  sticker,
  voiceDurationMs,
  transcript,
  attachments,
}: StoredMessage): MessageContent {
  return {
    body,
    parts: parts?.filter(({ type }) => type !== "thinking"),
    gif,
    sticker,
    voiceDurationMs,
    transcript: transcript && { ...transcript },
    // A file is read by whoever sees its message, so the copy needs ids of its own.
    attachments: attachments.map((attachment) => ({ ...attachment, id: randomUUID() })),
  };
}
