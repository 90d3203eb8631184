import type { Messenger } from "../messenger.ts";
import type { Conversation, Organisation, StoredMessage } from "../organisation.ts";
import { announceMessage, audience, tell, tellConversation } from "./announcements.ts";
import { forgetUnreachableReactions } from "./unread.ts";

/** A changed message also changes previews, pins and counters in the list. */
export function announceChange(messenger: Messenger, conversation: Conversation, message: StoredMessage): void {
  announceMessage(messenger, conversation, "message.updated", message);
  for (const seat of audience(messenger, conversation)) tellConversation(messenger, seat);
}

/** Deletes a message for everyone and tells them. */
export function deleteMessage(messenger: Messenger, conversation: Conversation, message: StoredMessage): void {
  erase(messenger.organisation, conversation, message);
  announceChange(messenger, conversation, message);
  for (const seat of message.comments ? audience(messenger, message.comments) : [])
    tell(messenger, seat, "unavailable", {});
}

function erase(organisation: Organisation, conversation: Conversation, message: StoredMessage): void {
  const nothing = { body: "", mentions: [], attachments: [], reactions: [], parts: undefined, gif: undefined };
  Object.assign(message, nothing, { poll: undefined, deleted: true, sticker: undefined });
  conversation.messages.splice(conversation.messages.lastIndexOf(message), 1);
  if (conversation.discussion) conversation.discussion.revision += 1;
  conversation.pinnedMessages = conversation.pinnedMessages.filter((pinned) => pinned !== message);
  for (const member of conversation.members.values()) {
    forgetUnreachableReactions({ conversation, member }, organisation.messages);
  }
}
