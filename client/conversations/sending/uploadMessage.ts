import { apiEditMessage, apiSendMessage } from "../../core/endpoints/messages.ts";
import { inTransferPlace } from "../../core/requests/transferPlaces.ts";
import { UnsendableError } from "../../core/requests/ApiRequestError.ts";
import { uploadTransport } from "../../core/requests/uploadTransport.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { requestIdOf } from "../messages/messageMerge.ts";
import { inputOf } from "./delivery.ts";
import { outbox } from "./outbox.ts";

/** For each file of an edit that has been tried, the attachments which its message was to keep then. */
const keptBeside = new WeakMap<File, readonly string[]>();

/** Posts an unsent message with its files, and has its bubble show how much of them has left. Refuses a lost poll. */
export async function uploadMessage(app: AppRuntime, copy: Message, accessToken: string, signal?: AbortSignal) {
  if (copy.content_kind === "poll" && !copy.pending_poll) {
    throw new UnsendableError("Не удалось восстановить опрос. Откройте черновик опроса в меню вложений.");
  }
  const { account } = app;
  const unsent = app.resource(outbox);
  const requestId = requestIdOf(copy);
  const files = await unsent.filesOf(requestId);
  if (!files) {
    throw new UnsendableError("Не удалось восстановить вложения. Прикрепите файлы заново и отправьте сообщение.");
  }
  const total = copy.upload_progress?.total ?? 0;
  const transport = uploadTransport((percent) => {
    const upload_progress = { loaded: Math.round((total * percent) / 100), total, percent };
    if (app.account === account) app.quietly(() => unsent.patch(requestId, { upload_progress }));
  });
  const input = { ...inputOf(copy), files };
  return inTransferPlace(() => apiSendMessage(accessToken, copy.conversation_id, input, { signal, transport }), signal);
}

/** As `apiEditMessage`, for one with new files. */
export const uploadEdit: typeof apiEditMessage = (token, conversationId, messageId, input, signal) => {
  const { files = [], keepAttachmentIds = [] } = input;
  // A try whose answer alone was lost has attached these files already: the new copies take the place of those.
  const ownIds = files.map((file) => keptBeside.get(file)).find(Boolean) ?? keepAttachmentIds;
  for (const file of files) keptBeside.set(file, ownIds);
  const kept = { ...input, keepAttachmentIds: keepAttachmentIds.filter((id) => ownIds.includes(id)) };
  return inTransferPlace(() => apiEditMessage(token, conversationId, messageId, kept, signal), signal);
};
