import type { ReactNode } from "react";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import type { Reaction, ReactionUser } from "../../records/message.ts";
import { withContactName } from "../../session/contacts/withContactName.ts";
import type { RowSetting } from "./messageContent.ts";

interface ReactionsProps {
  reactions: readonly Reaction[];
  setting: RowSetting;
  /** The message's foot, which shares the last line. */
  children: ReactNode;
}

const MOST_FACES = 2;

export function Reactions({
  reactions,
  setting: { assetToken, contacts = {}, reactionTitle },
  children,
}: ReactionsProps) {
  return (
    <div className="reactions">
      {reactions.map(({ emoji, count, reacted_by_me, users }) => {
        const faces = (count <= MOST_FACES ? (users ?? []) : [])
          .slice(0, MOST_FACES)
          .map((user) => withContactName(user, contacts));
        const names = faces.map(nameOf).join(", ");
        return (
          <button
            key={emoji}
            type="button"
            className="reaction fullTarget"
            data-reaction={emoji}
            aria-pressed={Boolean(reacted_by_me)}
            aria-label={`${emoji} ${names || count}`}
            title={names || reactionTitle}
          >
            <span className="reactionEmoji">{emoji}</span>
            {faces.length === 0 ? (
              count
            ) : (
              <span className="avatarStack">
                {faces.map((user) => (
                  <ReactionUserAvatar key={user.user_id} user={user} assetToken={assetToken} />
                ))}
              </span>
            )}
          </button>
        );
      })}
      {children}
    </div>
  );
}

function ReactionUserAvatar({ user, assetToken }: { user: ReactionUser; assetToken: string }) {
  const src = mediaUrl(user.avatar_url, assetToken);
  return <Avatar className="reactionUserAvatar" kind="dm" title={nameOf(user)} src={src} />;
}

function nameOf(user: ReactionUser): string {
  return user.display_name || user.user_id;
}
