import { audience, tell, tellConversation } from "../../chats/announcements.ts";
import { messagesBefore, visibleMessage } from "../../chats/history.ts";
import { allowsComments, callerSeat, type Seat } from "../../chats/membership.ts";
import { messageRecord } from "../../chats/messageRecord.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, StoredMessage } from "../../organisation.ts";
import { requireManager } from "../groups/groupRules.ts";
import { ensureDiscussion } from "./ensureDiscussion.ts";

const MOST_TARGETS = 10;

/** A channel that was a group has talk among its posts. Its managers may put that under the post it was about. */
export function movingMessages(messenger: Messenger): void {
  const { organisation } = messenger;
  const doneRequests = messenger.keep("discussionMoves", () => new Set<string>());

  function selection(request: SignedRequest) {
    const seat = callerSeat(organisation, request);
    requireManager(seat);
    if (!seat.conversation.channel?.convertedFromGroup) {
      throw new Refusal(400, "move_unavailable", "Переносить сообщения можно только в канале, созданном из группы.");
    }
    if (!allowsComments(seat.conversation)) {
      throw new Refusal(403, "comments_disabled", "Сначала разрешите комментарии в настройках канала.");
    }
    const messages = [...new Set(request.body.texts("message_ids"))].map((id) =>
      visibleMessage(organisation, seat, id),
    );
    if (messages.length === 0) throw new Refusal(400, "messages_required", "Выберите сообщения.");
    if (messages.some(({ comments }) => comments?.discussion?.isThread || comments?.messages.length)) {
      throw new Refusal(
        409,
        "message_has_discussion",
        "Сообщение со своим обсуждением перенести нельзя. Снимите с него выбор.",
      );
    }
    const earliest = Math.min(...messages.map(({ createdAt }) => createdAt));
    return { seat, messages, targets: messagesBefore(seat, earliest).take(MOST_TARGETS).toArray() };
  }

  function move({ conversation: channel }: Seat, messages: StoredMessage[], comments: Conversation): void {
    const stays = (message: StoredMessage) => !messages.includes(message);
    const latest = Math.max(...messages.map(({ createdAt }) => createdAt));
    for (const member of channel.members.values()) {
      const reader = comments.members.get(member.user.id);
      if (!reader) continue;
      // What was read in the channel does not come back as unread.
      if (reader.readAt >= comments.lastPostedAt)
        reader.readAt = Math.max(reader.readAt, Math.min(member.readAt, latest));
      for (const message of messages) {
        if (member.hiddenIds.delete(message.id)) reader.hiddenIds.add(message.id);
        if (member.mentionedIn.delete(message)) reader.mentionedIn.add(message);
      }
      member.unseenReactions = member.unseenReactions.filter(
        ({ messageId }) => !messages.some(({ id }) => id === messageId),
      );
    }
    for (const message of messages) {
      message.conversationId = comments.id;
      if (message.replyToId === comments.discussion?.post.id) message.replyToId = undefined;
    }
    channel.messages = channel.messages.filter(stays);
    channel.pinnedMessages = channel.pinnedMessages.filter(stays);
    comments.messages = [...comments.messages, ...messages].sort((one, other) => one.createdAt - other.createdAt);
    comments.lastPostedAt = Math.max(comments.lastPostedAt, latest);
    if (comments.discussion) comments.discussion.revision += 1;
  }

  messenger.route("POST /v1/conversations/:id/messages/discussion-move-targets", (request) => {
    const { seat, targets } = selection(request);
    return targets.map((post) => messageRecord(organisation, seat, post));
  });

  messenger.route("POST /v1/conversations/:id/messages/move-to-discussion", (request) => {
    const requestId = request.body.text("client_request_id");
    const key = `${request.user.id} ${requestId}`;
    if (doneRequests.has(key)) return;
    const { seat, messages, targets } = selection(request);
    const post = targets.find(({ id }) => id === request.body.text("source_message_id"));
    if (!post) throw new Refusal(400, "invalid_move_target", "Эта публикация больше не подходит. Выберите другую.");
    const comments = ensureDiscussion(organisation, seat, post);
    move(seat, messages, comments);
    if (requestId) doneRequests.add(key);
    const payload = { message_ids: messages.map(({ id }) => id), discussion_id: comments.id };
    for (const other of audience(messenger, seat.conversation)) {
      tell(messenger, other, "channel.history.updated", payload);
      tellConversation(messenger, other);
    }
  });
}
