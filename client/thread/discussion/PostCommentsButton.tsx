import { useId } from "react";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { personPhotoSrc } from "../../core/media/personPhoto.ts";
import { ChatGlyph, ChevronRightGlyph } from "../../look/icons/glyphs.ts";
import { useApp } from "../../runtime/context.ts";
import type { ContentProps } from "../message/messageContent.ts";
import "./discussion.css";

const MOST_FACES = 3;

export function PostCommentsButton({ message, setting }: ContentProps) {
  const app = useApp();
  const dotId = useId();
  const { comment_count: count, unread_count: unread, recent_commenters: commenters } = message.discussion ?? {};
  const label = count ? `Комментарии · ${count}` : "Комментировать";

  function open() {
    const post = { parentChannelId: message.conversation_id, sourcePostId: message.id };
    void app.do.discussions.openDiscussion(post, app.do.navigation.beginNavigationIntent());
  }

  return (
    <button
      type="button"
      className="postComments"
      aria-label={label}
      aria-describedby={unread ? dotId : undefined}
      data-selection-ignore
      onClick={open}
    >
      {commenters?.length ? (
        <span className="avatarStack">
          {commenters.slice(0, MOST_FACES).map((person) => (
            <Avatar
              key={person.user_id}
              kind="dm"
              title={person.display_name}
              label={person.display_name}
              src={personPhotoSrc(person, setting.assetToken)}
            />
          ))}
        </span>
      ) : (
        <ChatGlyph />
      )}
      <span>{label}</span>
      {Boolean(unread) && <i id={dotId} role="img" aria-label="Есть непрочитанные комментарии" />}
      <ChevronRightGlyph />
    </button>
  );
}
