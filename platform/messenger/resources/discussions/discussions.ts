import type { DiscussionContext } from "../../../../client/core/endpoints/discussions.ts";
import { audience, tellConversation } from "../../chats/announcements.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { discussionBlock } from "../../chats/discussionFields.ts";
import { findMessage } from "../../chats/history.ts";
import {
  allowsComments,
  callerSeat,
  canRename,
  canSend,
  requireRight,
  seatIn,
  type Seat,
} from "../../chats/membership.ts";
import { messageRecord } from "../../chats/messageRecord.ts";
import { postOnce, sendKey } from "../../chats/posting.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, StoredMessage, User } from "../../organisation.ts";
import { titleOf } from "../groups/groupRules.ts";
import { ensureDiscussion, nameThread, threadHeadline } from "./ensureDiscussion.ts";

/** The comments of a channel's post, and the thread under a message of a group. */
export function discussions(messenger: Messenger): void {
  const { organisation } = messenger;

  function discussedPost(request: SignedRequest): { seat: Seat; post: StoredMessage } {
    const seat = callerSeat(organisation, request);
    const post = findMessage(organisation, seat, request.param("message"));
    if (!post || post.deleted) {
      throw new Refusal(404, "post_not_found", "Публикация удалена, и комментарии к ней больше недоступны.");
    }
    if (!post.comments?.discussion?.isThread && !allowsComments(seat.conversation)) {
      throw new Refusal(403, "comments_disabled", "Комментарии здесь отключены.");
    }
    return { seat, post };
  }

  function contextRecord(conversation: Conversation | undefined, user: User): DiscussionContext {
    if (!conversation?.discussion) throw new Refusal(404, "discussion_not_found", "Обсуждение не найдено.");
    const { parent, post } = conversation.discussion;
    return {
      conversation: conversationRecord(organisation, seatIn(organisation, conversation.id, user.id)),
      source: discussionBlock(conversation),
      post: messageRecord(organisation, seatIn(organisation, parent.id, user.id), post),
    };
  }

  function startThread(seat: Seat, post: StoredMessage, body: RequestBody): void {
    const title = titleOf(body);
    requireRight(canSend(seat));
    const thread = ensureDiscussion(organisation, seat, post);
    const starter = seatIn(organisation, thread.id, seat.member.user.id);
    const requestId = body.text("client_request_id");
    if (thread.sends.has(sendKey(starter, requestId))) return;
    if (thread.messages.length > 0) {
      throw new Refusal(409, "thread_exists", "У этого сообщения уже есть ветка. Откройте её под сообщением.");
    }
    nameThread(thread, title);
    for (const other of audience(messenger, thread)) tellConversation(messenger, other, "conversation.created");
    postOnce(messenger, starter, requestId, () => ({ body: threadHeadline(title) }));
  }

  messenger.route("GET /v1/conversations/:id/messages/:message/discussion", (request) =>
    contextRecord(discussedPost(request).post.comments, request.user),
  );

  messenger.route("POST /v1/conversations/:id/messages/:message/discussion", (request) => {
    const { seat, post } = discussedPost(request);
    if (seat.conversation.type === "channel") ensureDiscussion(organisation, seat, post);
    else if (request.body.has("title")) startThread(seat, post, request.body);
    return contextRecord(post.comments, request.user);
  });

  messenger.route("PATCH /v1/conversations/:id/discussion", (request) => {
    const seat = callerSeat(organisation, request);
    const { conversation: thread } = seat;
    requireRight(canRename(seat));
    if (request.body.number("revision") !== thread.discussion?.titleRevision) {
      const advice = `Ветку уже переименовали в «${thread.title}». Сохраните ещё раз, чтобы заменить это название.`;
      throw new Refusal(409, "discussion_title_conflict", advice);
    }
    nameThread(thread, titleOf(request.body));
    for (const other of audience(messenger, thread)) tellConversation(messenger, other);
    return contextRecord(thread, request.user);
  });
}
