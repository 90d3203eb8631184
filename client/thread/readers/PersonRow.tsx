import { Avatar } from "../../core/avatars/Avatar.tsx";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import type { ReactionUser } from "../../records/message.ts";
import { useSlice } from "../../runtime/context.ts";
import { contactBook, contactNameOf } from "../../session/contacts/contactBook.ts";
import "./people.css";

interface PersonProps {
  person: ReactionUser;
  assetToken: string;
}

export function PersonRow({ detail, ...props }: PersonProps & { detail?: string }) {
  const contactName = useSlice(contactBook, (book) => contactNameOf(book.contactsByUserId, props.person.user_id));
  return (
    <li className="personRow">
      <PersonAvatar {...props} />
      <span>
        <strong>{contactName || nameOf(props.person)}</strong>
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
