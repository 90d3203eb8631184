import { useState } from "react";
import { participantsCountLabel } from "../../conversations/display/conversationTexts.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import type { MeetingRecap, RecapProfile } from "../../records/recap.ts";
import type { FoundUser } from "../../records/search.ts";
import "../meetingParts.css";
import "./RecapParticipantsList.css";

interface RecapParticipantsProps {
  doc: MeetingRecap;
  assetToken: string;
  onOpenProfile(person: FoundUser): void;
}

const SHOWN_AT_FIRST = 10;

export function RecapParticipantsList({ doc, assetToken, onOpenProfile }: RecapParticipantsProps) {
  const [whole, setWhole] = useState(false);
  const people = doc.participants.map((name, position): RecapProfile => {
    const profile = doc.participant_profiles?.[position];
    return profile?.name === name ? profile : { name };
  });
  const rest = people.length - SHOWN_AT_FIRST;
  if (people.length === 0) return null;
  return (
    <section className="recapPeople">
      <h3>Участники · {people.length}</h3>
      <ul className="personChips">
        {people.slice(0, whole ? undefined : SHOWN_AT_FIRST).map((person, position) => (
          <li key={position}>
            <RecapPerson person={person} assetToken={assetToken} onOpenProfile={onOpenProfile} />
          </li>
        ))}
        {rest > 0 && (
          <li>
            <TextButton aria-expanded={whole} onClick={() => setWhole(!whole)}>
              {whole ? "Свернуть список" : `Ещё ${participantsCountLabel(rest)}`}
            </TextButton>
          </li>
        )}
      </ul>
    </section>
  );
}

function RecapPerson({
  person: { name, user_id, avatar_url },
  assetToken,
  onOpenProfile,
}: Omit<RecapParticipantsProps, "doc"> & { person: RecapProfile }) {
  const look = { className: "personChip", "data-tone": avatarTone(name, "dm") };
  const face = <Avatar kind="dm" title={name} src={mediaUrl(avatar_url, assetToken)} />;
  if (!user_id) {
    return (
      <span title="Профиль не привязан к записи" {...look}>
        {face}
        <span>{name}</span>
      </span>
    );
  }
  return (
    <button
      type="button"
      title={`Открыть профиль: ${name}`}
      {...look}
      onClick={() => onOpenProfile({ user_id, display_name: name, avatar_url })}
    >
      {face}
      <span>{name}</span>
    </button>
  );
}
