import { apiForwardMessages } from "../../core/endpoints/forwarding.ts";
import { apiSendMessage } from "../../core/endpoints/messages.ts";
import { fetchAttachmentAsFile } from "../../core/media/fetchAttachmentAsFile.ts";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import { inTransferPlace } from "../../core/requests/transferPlaces.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { loginSignal } from "../../session/login.ts";
import { requestIdOf } from "../messages/messageMerge.ts";
import { inputOf } from "../sending/delivery.ts";

/** Makes `copy`, the pending forward of `source`, real. The server does it where it can; else the content goes anew. */
export async function forwardOneMessage(app: AppRuntime, token: string, source: Message, copy: Message) {
  const targetId = copy.conversation_id;
  const clientRequestId = requestIdOf(copy);
  const origin = { forwardedFromConversationId: source.conversation_id, forwardedFromMessageId: source.id };
  if (source.content_kind === "poll") return apiSendMessage(token, targetId, { ...origin, clientRequestId });

  const request = {
    source_conversation_id: source.conversation_id,
    source_message_id: source.id,
    client_request_id: clientRequestId,
  };
  const signal = loginSignal(app);
  const forwarded = await apiForwardMessages(token, targetId, request, () =>
    askToConfirm({
      title: "Переслать опасный файл?",
      text: "В сообщении есть подозрительный или непроверенный файл. Он может быть опасен. Переслать его с сохранением предупреждения для получателей?",
      confirmLabel: "Переслать",
      danger: true,
      signal,
    }),
  );
  if (forwarded) return forwarded;

  const { attachments = [] } = source;
  async function sendAnew() {
    const files: File[] = [];
    for (const attachment of attachments) files.push(await fetchAttachmentAsFile(attachment, token));
    return apiSendMessage(token, targetId, { ...inputOf(copy), ...origin, files });
  }
  return attachments.length > 0 ? inTransferPlace(sendAnew, signal) : sendAnew();
}
