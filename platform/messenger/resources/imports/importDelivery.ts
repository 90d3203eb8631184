import { addUser, userById } from "../../accounts/users.ts";
import { announceGroupDetails, audience, tell, tellConversation } from "../../chats/announcements.ts";
import { insertMessages } from "../../chats/insertMessages.ts";
import { addConversation } from "../../chats/membership.ts";
import { indexContent } from "../../chats/posting.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, StoredMessage } from "../../organisation.ts";
import { dismissMember } from "../groups/groupRules.ts";
import { tellSpace } from "../spaces/spaceRules.ts";
import type { Delivery, PreparedImport } from "./importRun.ts";
import { knownMessages, type StoredImport } from "./storedImport.ts";

/** An open chat holds no more than this of its end, and reads that anew anyway. */
const TOLD_IDS = 1000;

/** Everything at once: a chat never shows half of its past. */
export function deliverImport(messenger: Messenger, job: StoredImport, { deliveries, shadows }: PreparedImport): void {
  const { organisation } = messenger;
  for (const [id, firstName] of shadows) if (!organisation.users.has(id)) addUser(organisation, { id, firstName });
  // All chats first: whatever is missing stops the import before it has changed anything.
  const addressed = deliveries.map((delivery) => ({
    delivery,
    chat: organisation.conversations.get(delivery.conversationId) ?? makeChat(messenger, job, delivery),
  }));
  for (const { chat, delivery } of addressed) {
    const known = knownMessages(messenger, chat.id);
    for (const { key, message } of [...delivery.added, ...delivery.restored]) {
      message.deleted = undefined;
      known.set(key, { message, isRolledBack: false });
    }
    for (const { message, attachment } of delivery.backfilled) {
      message.attachments = [attachment];
      indexContent(organisation, chat, message);
    }
    const messages = [...delivery.added, ...delivery.restored].map(({ message }) => message);
    insertMessages(organisation, chat, messages);
    job.messages.set(chat.id, messages);
    tellHistory(messenger, chat);
  }
}

/** Hides what this import has added, and only that. */
export function rollBackImport(messenger: Messenger, job: StoredImport, removesEmptyChats: boolean): void {
  const { organisation } = messenger;
  const { counts } = job.record;
  for (const [chatId, messages] of job.messages) {
    const chat = organisation.conversations.get(chatId);
    if (!chat) continue;
    const hidden = new Set(messages.filter(({ deleted }) => !deleted));
    for (const entry of knownMessages(messenger, chatId).values()) {
      if (hidden.has(entry.message)) entry.isRolledBack = true;
    }
    for (const message of hidden) {
      message.deleted = true;
      counts.rolled_back_messages += 1;
      counts.rolled_back_media += message.attachments.length;
    }
    chat.messages = chat.messages.filter((message) => !hidden.has(message));
    chat.pinnedMessages = chat.pinnedMessages.filter((message) => !hidden.has(message));
    tellHistory(messenger, chat, [...hidden]);
    if (removesEmptyChats && job.createdChatIds.includes(chatId) && chat.messages.length === 0) {
      for (const member of chat.members.values()) dismissMember(messenger, { conversation: chat, member });
    }
  }
}

/** Members who have the chat open read it again. */
function tellHistory(messenger: Messenger, chat: Conversation, removed: StoredMessage[] = []): void {
  const newcomers = [...chat.members.values()].filter(({ listed }) => !listed && chat.messages.length > 0);
  for (const member of newcomers) {
    member.listed = true;
    tellConversation(messenger, { conversation: chat, member }, "conversation.created");
  }
  const payload = { message_ids: removed.slice(-TOLD_IDS).map(({ id }) => id) };
  for (const seat of audience(messenger, chat)) tell(messenger, seat, "channel.history.updated", payload);
}

function makeChat(messenger: Messenger, job: StoredImport, { conversationId: id, topic }: Delivery): Conversation {
  const { organisation } = messenger;
  const { target_space_id: spaceId = "", target_space_folder_id: folderId } = job.record;
  const space = organisation.spaces.get(spaceId);
  const folder = space?.folders.find((one) => one.id === folderId);
  if (!space || !folder) throw new Refusal(409, "target_gone", "Чат или папку, куда шел импорт, удалили.");
  const isPublic = topic?.mapping_kind === "create_public";
  const members = isPublic ? [...space.roles.keys()].map((userId) => userById(organisation, userId)) : [];
  const people = members.filter(({ isVirtual }) => !isVirtual);
  const title = topic?.title || "Telegram import";
  const chat = addConversation(organisation, { id, type: "group", title, spaceId }, [
    userById(organisation, job.ownerId),
    ...people,
  ]);
  chat.isPublic = isPublic;
  folder.conversationIds.push(id);
  job.createdChatIds.push(id);
  for (const seat of audience(messenger, chat)) tellConversation(messenger, seat, "conversation.created");
  announceGroupDetails(messenger, chat);
  tellSpace(messenger, space, "space.folders.updated");
  return chat;
}
