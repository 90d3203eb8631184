import type { AttachmentViewerState, ViewerMediaItem } from "../../content/viewer/viewerState.ts";
import { fileViewerState } from "../../content/viewer/viewerItems.ts";
import { formatMessageSender } from "../../conversations/display/conversationTexts.ts";
import { userFactsOf } from "../../conversations/display/userFacts.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import type { Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { sharedDateText, type SharedAttachment, type SharedContentItem } from "./collectSharedContent.ts";

/** A link leads to its message, where one reads what it is about. Anything else opens in the viewer. */
export function openSharedItem(app: AppRuntime, item: SharedContentItem, media: readonly SharedAttachment[]): void {
  const { conversation_id: conversationId, id } = item.message;
  const openSharedContentMessage = (messageId: string) =>
    app.do.opening.selectConversation(conversationId, { targetMessageId: messageId });
  if (item.kind === "link") return openSharedContentMessage(id);

  const chat = findConversation(app, conversationId);
  const user = userFactsOf(app);
  app.do.viewer.openViewer({
    ...viewerStateForSharedItem(item, media, (message) => formatMessageSender(message, chat, user)),
    onGoToMessage: openSharedContentMessage,
    onOpenMessageLink: (href) => app.do.opening.openMessageLink(href),
  });
}

function viewerStateForSharedItem(
  item: SharedAttachment,
  media: readonly SharedAttachment[],
  senderOf: (message: Message) => string,
): AttachmentViewerState {
  const viewerItem = ({ attachment, message }: SharedAttachment): ViewerMediaItem => ({
    attachment,
    originLabel: `${senderOf(message)} · ${sharedDateText(message)}`,
    messageId: message.id,
  });
  const index = media.findIndex(({ id }) => id === item.id);
  return index < 0 ? fileViewerState(viewerItem(item)) : { kind: "media", items: media.map(viewerItem), index };
}
