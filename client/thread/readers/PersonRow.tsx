import { Avatar } from "../../core/avatars/Avatar.tsx";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import type { ReactionUser } from "../../records/message.ts";
import "./people.css";

interface PersonProps {
  person: ReactionUser;
  assetToken: string;
}

export function PersonRow({ detail, ...props }: PersonProps & { detail?: string }) {
  return (
    <li className="personRow">
      <PersonAvatar {...props} />
      <span>
        <strong>{nameOf(props.person)}</strong>
        {detail && <small>{detail}</small>}
      </span>
    </li>
  );
}

export function PersonAvatar({ person, assetToken }: PersonProps) {
  return <Avatar kind="dm" title={nameOf(person)} src={mediaUrl(person.avatar_url, assetToken)} />;
}

function nameOf(person: ReactionUser): string {
  return person.display_name || person.user_id;
}
