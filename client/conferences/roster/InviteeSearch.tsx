import { useState } from "react";
import { TextButton } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { SearchField } from "../../look/controls/SearchField.tsx";
import { CloseGlyph } from "../../look/icons/glyphs.ts";
import { RetryBanner } from "../../look/status/RetryBanner.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import type { RosterSnapshot } from "../../records/conferenceSession.ts";
import { RosterRow } from "./RosterRow.tsx";
import { mayInvite } from "./rosterRules.ts";
import { useInviteeSearch } from "./useInviteeSearch.ts";

interface InviteeSearchProps {
  roster: RosterSnapshot;
  busyUserId: string;
  onInvite: (userId: string) => void;
  onClose: () => void;
}

export function InviteeSearch({ roster, busyUserId, onInvite, onClose }: InviteeSearchProps) {
  const [query, setQuery] = useState("");
  const { people, isSearching, failed, retry } = useInviteeSearch(query);
  return (
    <section className="card rosterSearch" aria-label="Пригласить участника">
      <header>
        <SearchField
          label="Имя или номер телефона"
          placeholder="Найти пользователя Велмо"
          autoFocus
          value={query}
          onChange={setQuery}
        />
        <IconButton icon={CloseGlyph} label="Закрыть поиск" onClick={onClose} />
      </header>
      <p>Участник останется в чате и получит доступ к его истории.</p>
      {failed && (
        <RetryBanner retryLabel="Повторить поиск" onRetry={retry}>
          Не удалось найти пользователей. Попробуйте ещё раз.
        </RetryBanner>
      )}
      {isSearching && <p role="status">Поиск пользователей…</p>}
      {!isSearching && !failed && people.length === 0 && query.trim() && <p role="status">Пользователи не найдены</p>}
      <ul className="scrolls">
        {people.map((person) => {
          const listed = roster.participants?.find(({ user_id }) => user_id === person.user_id);
          const reason = listed?.can_add_and_ring === undefined ? listed?.disabled_reason : listed.add_disabled_reason;
          return (
            <RosterRow
              key={person.user_id}
              person={person}
              line={
                <TextButton
                  title={reason}
                  disabled={busyUserId !== "" || !mayInvite(roster, person.user_id, "add_and_ring")}
                  onClick={() => onInvite(person.user_id)}
                >
                  Добавить и позвонить
                </TextButton>
              }
              end={busyUserId === person.user_id && <Spinner label="Приглашаем" />}
            />
          );
        })}
      </ul>
    </section>
  );
}
