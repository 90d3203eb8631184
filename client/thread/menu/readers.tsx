import { isExternalServiceChat } from "../../conversations/display/serviceChats.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { CheckDoubleGlyph } from "../../look/icons/glyphs.ts";
import { MenuItem, SubmenuTrigger } from "../../look/overlays/Menu.tsx";
import { isConfirmedMessage, isOwnMessage } from "../../records/message.ts";
import { PersonAvatar } from "../readers/PersonRow.tsx";
import { ReadersList } from "../readers/ReadersList.tsx";
import { useKnownReaders } from "../readers/readersState.ts";
import type { MessageFacts, MessageMenuView } from "./messageFacts.ts";

const MOST_FACES = 3;

export const readers: MessageMenuView = {
  isOffered: ({ message, activeConversation, currentUserId }) =>
    activeConversation?.type === "group" &&
    Boolean(message && isConfirmedMessage(message) && isOwnMessage(message, currentUserId)),
  Item: ReadersItem,
};

function ReadersItem({ facts: { activeConversation, message, messageId, assetToken } }: { facts: MessageFacts }) {
  const me = useUserFacts();
  const count = message?.read_by_count ?? 0;
  const known = useKnownReaders(messageId, count);
  const label = `Прочитано ${count} из ${message?.read_recipient_count ?? 0}`;
  // Who works for a service is not for its customers to know.
  const isNameless = activeConversation !== undefined && isExternalServiceChat(activeConversation, me);
  if (!message || count <= 0 || isNameless) {
    return (
      <MenuItem icon={CheckDoubleGlyph} disabled onSelect={() => undefined}>
        {label}
      </MenuItem>
    );
  }
  const faces = known && (
    <span className="avatarStack readersFaces" aria-hidden>
      {known.slice(0, MOST_FACES).map((person) => (
        <PersonAvatar key={person.user_id} person={person} assetToken={assetToken} />
      ))}
    </span>
  );
  return (
    <SubmenuTrigger
      icon={CheckDoubleGlyph}
      label={label}
      end={faces}
      popover={{ role: "dialog", label: "Кто прочитал сообщение", className: "peoplePopover", initialFocus: "ul" }}
    >
      <ReadersList message={message} count={count} assetToken={assetToken} />
    </SubmenuTrigger>
  );
}
