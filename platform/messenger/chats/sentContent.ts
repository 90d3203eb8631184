import type { MessageGif } from "../../../client/records/message.ts";
import type { FileStore } from "../fileStore.ts";
import { Refusal } from "../http/replies.ts";
import type { RequestBody } from "../http/requestBody.ts";
import type { Messenger } from "../messenger.ts";
import type { Organisation, StoredAttachment, StoredMention, StoredMessage } from "../organisation.ts";
import { SAMPLE_GIF } from "../resources/attachments/sampleMedia.ts";
import { storeAttachment } from "../resources/attachments/storedAttachment.ts";
import { forwardOrigin } from "../resources/forwarding/forwardOrigin.ts";
import { stickerById } from "../resources/stickers/knownPacks.ts";
import { newPollContent, sharePoll } from "../resources/polls/storedPoll.ts";
import { findMessage, messageNotFound, visibleMessage } from "./history.ts";
import { seatIn, type Seat } from "./membership.ts";
import type { MessageContent } from "./posting.ts";

const MAX_BODY_LENGTH = 65_536;

/** The checked content of a send. */
export function sentContent({ organisation, files }: Messenger, seat: Seat, request: RequestBody): MessageContent {
  const replyToId = request.text("reply_to_message_id") || undefined;
  // The target may have been deleted while the reply was being written.
  if (replyToId && !findMessage(organisation, seat, replyToId)) throw messageNotFound();
  if (request.has("poll")) return { ...newPollContent(seat, request.record("poll")), replyToId };
  const source = forwardSource(organisation, seat, request);
  const forwardedFrom = source && forwardOrigin(organisation, source, seat.member.user);
  if (source?.poll) return { body: source.body, poll: sharePoll(seat, source.poll), forwardedFrom };
  const attachments = uploadedAttachments(files, request);
  const voiceDurationMs = (attachments.length > 0 && request.number("voice_duration_ms")) || undefined;
  return checked({
    body: request.text("body"),
    mentions: mentionsOf(seat, request),
    attachments,
    parts: agentOptionsOf(request),
    gif: gifOf(request),
    sticker: request.text("sticker_id") ? stickerById(request.text("sticker_id")) : undefined,
    voiceDurationMs,
    transcript: voiceDurationMs ? { status: "queued" } : undefined,
    replyToId,
    forwardedFrom,
  });
}

/** The checked content of an edit. A mention that was read stays read. */
export function editedContent({ files }: Messenger, seat: Seat, message: StoredMessage, request: RequestBody) {
  const uploads = uploadedAttachments(files, request);
  const keptIds = request.texts("keep_attachment_ids");
  const replacements = request.record("attachment_replacements");
  const inPlace = message.attachments.flatMap((attachment) => {
    if (replacements.has(attachment.id)) return uploads[replacements.number(attachment.id)] ?? [];
    return keptIds.includes(attachment.id) ? attachment : [];
  });
  return checked({
    body: request.text("body"),
    mentions: mentionsOf(seat, request).map((mention) => ({
      ...mention,
      readAt: message.mentions.find(({ userId }) => userId === mention.userId)?.readAt,
    })),
    attachments: [...inPlace, ...uploads.filter((upload) => !inPlace.includes(upload))],
  });
}

/** The checked text of a message that is to be sent later. */
export function checkedText(seat: Seat, request: RequestBody) {
  return checked({ body: request.text("body"), mentions: mentionsOf(seat, request) });
}

function checked<Content extends MessageContent>(content: Content): Content {
  if (!content.body.trim() && !content.attachments?.length && !content.gif && !content.sticker) {
    throw new Refusal(400, "empty_message", "Сообщение не может быть пустым.");
  }
  if (content.body.length > MAX_BODY_LENGTH) {
    throw new Refusal(400, "message_too_long", "Сообщение слишком длинное. Разделите его на несколько.");
  }
  return content;
}

/** Only members can be mentioned, and only within the text. */
function mentionsOf({ conversation }: Seat, request: RequestBody): StoredMention[] {
  const { length } = request.text("body");
  return request
    .records("mentions")
    .map((mention) => ({
      userId: mention.text("user_id"),
      start: mention.number("start"),
      end: mention.number("end"),
      label: mention.text("label"),
    }))
    .filter(({ userId, start, end }) => conversation.members.has(userId) && start >= 0 && start < end && end <= length);
}

function uploadedAttachments(files: FileStore, request: RequestBody): StoredAttachment[] {
  const documents = request
    .records("attachment_metadata")
    .filter((entry) => entry.flag("as_file"))
    .map((entry) => entry.number("index"));
  return request.files("attachments").map((file, index) => storeAttachment(files, file, documents.includes(index)));
}

/** The only parts that a person may send: cards and keyboards come from assistants and bots alone. */
function agentOptionsOf(request: RequestBody): StoredMessage["parts"] {
  const options = request.records("parts").filter((part) => part.text("type") === "agent_options");
  if (options.length === 0) return undefined;
  return options.map((part) => ({ type: "agent_options", data: part.record("data").fields }));
}

/** Whoever opens the chat loads its address, so it comes from the catalogue. */
function gifOf(request: RequestBody): MessageGif | undefined {
  const url = request.text("gif_url");
  if (url && url !== SAMPLE_GIF.url)
    throw new Refusal(400, "unknown_gif", "Этого GIF нет в каталоге. Выберите другой.");
  return url ? SAMPLE_GIF : undefined;
}

function forwardSource(organisation: Organisation, seat: Seat, request: RequestBody): StoredMessage | undefined {
  const messageId = request.text("forwarded_from_message_id");
  if (!messageId) return undefined;
  const sourceSeat = seatIn(organisation, request.text("forwarded_from_conversation_id"), seat.member.user.id);
  return visibleMessage(organisation, sourceSeat, messageId);
}
