import { audience, tell } from "../../chats/announcements.ts";
import { findMessage, isVisibleTo } from "../../chats/history.ts";
import { callerSeat } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredMessage } from "../../organisation.ts";

const MOST_POSTS = 100;

/** A person counts once for each post, however often and on however many devices they see it. */
export function postViews(messenger: Messenger): void {
  const { organisation } = messenger;

  messenger.route("POST /v1/conversations/:id/message-views", (request) => {
    const seat = callerSeat(organisation, request);
    const ids = request.body.texts("message_ids");
    if (seat.conversation.type !== "channel") throw new Refusal(404, "channel_not_found", "Канал не найден.");
    if (ids.length > MOST_POSTS) throw new Refusal(400, "too_many_messages", "Слишком много публикаций за один раз.");
    const posts = ids
      .flatMap((id) => findMessage(organisation, seat, id) ?? [])
      .filter((post) => isVisibleTo(seat.member, post));
    const unseen = posts.filter((post) => !post.viewedAt?.has(request.user.id));
    for (const post of unseen) (post.viewedAt ??= new Map()).set(request.user.id, Date.now());
    if (unseen.length > 0) {
      const payload = viewCounts(unseen);
      for (const other of audience(messenger, seat.conversation)) {
        tell(messenger, other, "channel.views.updated", payload);
      }
    }
    return viewCounts(posts);
  });
}

function viewCounts(posts: StoredMessage[]) {
  return { view_counts: Object.fromEntries(posts.map(({ id, viewedAt }) => [id, viewedAt?.size ?? 0])) };
}
