import { useState, type ChangeEvent, type FormEvent } from "react";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { contactDisplayName } from "../../conversations/display/conversationTexts.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { statusLine } from "../../frame/status/statusLine.ts";
import { Button } from "../../look/controls/Button.tsx";
import { TextAreaField, TextField } from "../../look/controls/Field.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import type { FoundUser } from "../../records/search.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { memberSelection } from "../picker/memberSelection.ts";
import { INVITE_FIRST, SOME_CONTACT } from "../picker/pickerCandidates.ts";
import { toggleGroupMemberCandidate } from "../picker/toggleGroupMemberCandidate.ts";
import { contactDiscovery } from "../../session/contacts/contactDiscovery.ts";

export function PhoneNumberForm({ takesList }: { takesList: boolean }) {
  const app = useApp();
  const [contactsInput, setContactsInput] = useState("");
  const [contactsErrors, setContactsErrors] = useState<readonly string[]>([]);
  const busy = useSlice(statusLine, (line) => line.busy);
  const field = {
    autoFocus: true,
    value: contactsInput,
    error: contactsErrors.length > 0 && `Не удалось распознать: ${contactsErrors.join(", ")}`,
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => setContactsInput(target.value),
  };

  async function submit(event: FormEvent) {
    event.preventDefault();
    setContactsErrors(await app.do.discovery.discoverContacts(contactsInput));
  }

  return (
    <form className="newChatNumbers" onSubmit={(event) => void submit(event)}>
      {takesList ? (
        <TextAreaField {...field} label="Контакты" rows={3} placeholder={"+79991234567\n+79990001122"} />
      ) : (
        <TextField {...field} label="Номер" type="tel" autoComplete="tel" placeholder="+79991234567" />
      )}
      <Button type="submit" variant="primary" busy={busy}>
        Найти совпадения
      </Button>
    </form>
  );
}

export function DiscoveredUsers({ forGroup }: { forGroup: boolean }) {
  const result = useSlice(contactDiscovery, (state) => state.contactsResult);
  if (!result) return null;
  const users = result.matched_users ?? [];
  const count = result.matched_count ?? users.length;
  return (
    <section className="newChatFound">
      <div className="newChatHeading">
        <h3>Найденные контакты</h3>
        <span role="status">
          Совпадений: {count} из {result.asked_count}
        </span>
      </div>
      {count < result.asked_count && <p>Проверьте, нет ли опечаток. {INVITE_FIRST}</p>}
      <ul aria-label="Найденные контакты">
        {users.map((user) => (
          <li key={user.user_id}>
            <DiscoveredUser user={user} forGroup={forGroup} />
          </li>
        ))}
      </ul>
    </section>
  );
}

function DiscoveredUser({ user, forGroup }: { user: FoundUser; forGroup: boolean }) {
  const app = useApp();
  const me = useUserFacts();
  const id = user.user_id;
  const label = contactDisplayName(me, id, user.display_name, user.phone_hint, SOME_CONTACT);
  const avatarSrc = userAvatarSrc(user, me);
  const isListed = useSlice(memberSelection, (state) => state.selectedGroupMembers.some((member) => member.id === id));
  const busy = useSlice(statusLine, (line) => line.busy);
  return (
    <ListRow
      start={<Avatar kind="dm" title={label} src={avatarSrc} />}
      title={label}
      subtitle={user.phone_hint || SOME_CONTACT}
      end={
        <>
          {forGroup && (
            <Button
              size="small"
              disabled={isListed}
              onClick={() => toggleGroupMemberCandidate(app, { id, label, avatarSrc })}
            >
              {isListed ? "В списке" : "В список"}
            </Button>
          )}
          <Button
            size="small"
            variant={forGroup ? "quiet" : undefined}
            disabled={busy}
            onClick={() => void app.do.opening.openDirectChat(id)}
          >
            Открыть диалог
          </Button>
        </>
      }
    />
  );
}
