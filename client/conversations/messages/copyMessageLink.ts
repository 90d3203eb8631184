import { copyTextToClipboard } from "../../core/desktop/clipboard.ts";
import { messageShareUrl } from "../../core/links/appLinks.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { openConversation } from "../history/openConversation.ts";
import { findConversation } from "../list/conversationList.ts";

export async function copyMessageLink(app: AppRuntime, { id: messageId, conversation_id }: Message): Promise<void> {
  const { activeConversationId, activeListEntryId } = app.slice(openConversation).get();
  const conversationId = conversation_id === activeConversationId ? activeListEntryId : conversation_id;
  const { parent_conversation_id: parentId, parent_message_id: postId = "" } =
    findConversation(app, conversation_id)?.discussion ?? {};
  const link = parentId
    ? messageShareUrl(parentId, postId, { discussionId: conversation_id, commentId: messageId })
    : messageShareUrl(conversationId, messageId);
  if (!link) return app.do.status.setErrorText("Ссылка сообщения недоступна");
  const { ok } = await copyTextToClipboard(link);
  if (ok) app.do.status.setNotice("Ссылка на сообщение скопирована.");
  else app.do.status.setErrorText("Не удалось скопировать ссылку");
}
