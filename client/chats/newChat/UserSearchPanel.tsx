import { useMemo, useState } from "react";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { queryMatcher } from "../../conversations/display/layoutTolerantQuery.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { conversationList } from "../../conversations/list/conversationList.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { mergeUserLists, contactListName } from "../../core/userSearch/userLists.ts";
import { UserSearchStatus } from "../../core/userSearch/UserSearchStatus.tsx";
import { useUserSearch } from "../../core/userSearch/useUserSearch.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { TextField } from "../../look/controls/Field.tsx";
import { useOptionKeys } from "../../look/keyboard/useOptionKeys.ts";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import type { FoundUser } from "../../records/search.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { VirtualRows } from "../details/VirtualRows.tsx";
import { NOBODY_FOUND } from "../picker/pickerCandidates.ts";
import { useSearchSession } from "../picker/useSearchSession.ts";

/** The user's own contacts first, then whoever else the server finds. */
export function UserSearchPanel() {
  const app = useApp();
  const me = useUserFacts();
  const busy = useSlice(statusLine, (line) => line.busy);
  const [query, setQuery] = useState("");
  const search = useUserSearch({ ...useSearchSession(), scope: "new-chat", query });
  const matches = queryMatcher(query);
  const known = useContacts().filter(({ display_name, first_name, last_name }) =>
    matches([display_name, first_name, last_name].join(" ")),
  );
  const people = mergeUserLists(known, search.results, idOf, (user) => user);
  const open = (user: FoundUser) => busy || void app.do.opening.openDirectChat(user.user_id);
  const { listId, fieldProps, optionProps } = useOptionKeys({ query, found: people, idOf, choose: open });

  return (
    <>
      <TextField
        label="Имя или номер телефона"
        aria-label="Поиск пользователей Велмо"
        placeholder="Поиск по всем пользователям Велмо"
        autoComplete="off"
        autoFocus
        value={query}
        onChange={(event) => setQuery(event.target.value)}
        {...fieldProps}
      />
      <div id={listId}>
        <VirtualRows label="Пользователи" items={people} keyOf={idOf}>
          {(user) => (
            <ListRow
              start={<Avatar kind="dm" title={contactListName(user)} src={userAvatarSrc(user, me)} />}
              title={contactListName(user)}
              subtitle={user.phone_hint}
              end="Открыть диалог"
              onClick={() => open(user)}
              {...optionProps(user)}
            />
          )}
        </VirtualRows>
      </div>
      {/* Below, where it moves nobody away from under a finger. */}
      <UserSearchStatus {...search} />
      {people.length === 0 && !search.loading && !search.error && (
        <p className="newChatNobody" role="status">
          {query.trim().length >= 2
            ? `Ничего не найдено. ${NOBODY_FOUND}`
            : "Введите имя или номер телефона, чтобы найти пользователя Велмо."}
        </p>
      )}
    </>
  );
}

/** The address book has only names; the direct chat with a contact adds the face and the number. */
function useContacts(): FoundUser[] {
  const app = useApp();
  const { contacts } = useUserFacts();
  return useMemo(() => {
    const { conversations } = app.slice(conversationList).get();
    const chats = new Map(conversations.filter(({ type }) => type === "dm").map((chat) => [chat.peer_user_id, chat]));
    return Object.entries(contacts).map(([user_id, contact]) => {
      const chat = chats.get(user_id);
      return { ...contact, user_id, avatar_url: chat?.avatar_url, phone_hint: chat?.peer_phone_hint };
    });
  }, [app, contacts]);
}

function idOf(user: FoundUser): string {
  return user.user_id;
}
