import type { ReactNode } from "react";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { classNames } from "../../look/classNames.ts";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import "./roster.css";

interface RosterRowProps {
  person: { user_id: string; display_name?: string; phone_hint?: string; avatar_url?: string };
  isHost?: boolean;
  /** What is going on with this person. */
  line: ReactNode;
  look?: "ringing" | "away";
  end?: ReactNode;
}

/** One person beside the call. */
export function RosterRow({ person, isHost, line, look, end }: RosterRowProps) {
  const me = useUserFacts();
  const name = person.display_name || person.phone_hint || person.user_id;
  return (
    <li>
      <ListRow
        className={classNames("rosterRow", look && `rosterRow-${look}`)}
        start={<Avatar kind="dm" title={name} src={userAvatarSrc(person, me)} />}
        title={
          <>
            {name}
            {isHost && <span> · host</span>}
          </>
        }
        subtitle={line}
        end={end}
      />
    </li>
  );
}
