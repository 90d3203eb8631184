import { randomUUID } from "node:crypto";
import type { Messenger } from "../messenger.ts";
import type { Conversation, Organisation, StoredMention, StoredMessage, User } from "../organisation.ts";
import { announceMessage, announceRead, tellConversation } from "./announcements.ts";
import { channelSettingsOf, type Seat } from "./membership.ts";

export type MessageContent = Pick<StoredMessage, "body"> &
  Partial<Omit<StoredMessage, "conversationId" | "senderId" | "reactions">>;

/** Stores a message and tells everyone. */
export function postMessage(messenger: Messenger, seat: Seat, content: MessageContent): StoredMessage {
  const { conversation, member: sender } = seat;
  const hadUnread = sender.readAt < conversation.lastPostedAt || sender.markedUnread;
  const message = storeMessage(messenger.organisation, seat, content);
  sender.markedUnread = undefined;

  const newcomers = [...conversation.members.values()].filter((member) => !member.listed);
  for (const member of newcomers) member.listed = true;
  // The message goes first: a client adds it to the counters, which a later snapshot may then confirm.
  announceMessage(messenger, conversation, "message.created", message);
  for (const member of newcomers) tellConversation(messenger, { conversation, member }, "conversation.created");
  if (hadUnread) announceRead(messenger, seat);

  messenger.changed();
  messenger.happenings.emit("posted", conversation, message);
  return message;
}

/** A request that comes again under its id is answered with the message that it made the first time. */
export function postOnce(messenger: Messenger, seat: Seat, requestId: string, content: () => MessageContent) {
  const { sends } = seat.conversation;
  const clientRequestId = requestId.trim() || undefined;
  const key = sendKey(seat, requestId);
  const message = sends.get(key) ?? postMessage(messenger, seat, { ...content(), clientRequestId });
  if (clientRequestId) sends.set(key, message);
  return message;
}

export function sendKey({ member }: Seat, requestId: string): string {
  return `${member.user.id} ${requestId.trim()}`;
}

/** Stores a message without a word to anyone. Whoever writes has read what came before. */
export function storeMessage(organisation: Organisation, seat: Seat, content: MessageContent): StoredMessage {
  const { conversation, member } = seat;
  const message: StoredMessage = {
    mentions: [],
    attachments: [],
    ...content,
    id: content.id ?? randomUUID(),
    conversationId: conversation.id,
    senderId: member.user.id,
    createdAt: Math.max(content.createdAt ?? Date.now(), conversation.lastPostedAt + 1),
    reactions: [],
    signedByChannel: conversation.type === "channel" && channelSettingsOf(conversation).authorMode === "channel",
  };
  if (conversation.discussion) conversation.discussion.revision += 1;
  conversation.lastPostedAt = member.readAt = message.createdAt;
  conversation.messages.push(message);
  organisation.messages.set(message.id, message);
  indexContent(organisation, conversation, message);
  return message;
}

/** Makes a message's mentions and attachments findable; again after each edit. */
export function indexContent(organisation: Organisation, conversation: Conversation, message: StoredMessage): void {
  for (const { id } of message.attachments) organisation.messagesByAttachment.set(id, message);
  for (const { userId } of message.mentions) {
    if (userId !== message.senderId) conversation.members.get(userId)?.mentionedIn.add(message);
  }
}

/** The mentions of those users whom the text names as "@Имя" or "@Имя Фамилия". */
export function mentionsIn(body: string, users: User[]): StoredMention[] {
  return users.flatMap(({ id, firstName, lastName }) => {
    const label = [`${firstName} ${lastName}`.trim(), firstName].find((name) => body.includes(`@${name}`));
    if (!label) return [];
    const start = body.indexOf(`@${label}`);
    return { userId: id, start, end: start + label.length + 1, label };
  });
}
