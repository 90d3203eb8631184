import type { ClipboardEvent, KeyboardEvent } from "react";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { apiSearchConferenceInvitees } from "../../core/endpoints/conferencePlanning.ts";
import { personPhotoSrc } from "../../core/media/personPhoto.ts";
import { type UserSearch, useUserSearch } from "../../core/userSearch/useUserSearch.ts";
import { Button, TextButton } from "../../look/controls/Button.tsx";
import { FieldError } from "../../look/controls/Field.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CheckGlyph, CloseGlyph, EnvelopeGlyph } from "../../look/icons/glyphs.ts";
import { useOptionKeys } from "../../look/keyboard/useOptionKeys.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import type { FoundUser } from "../../records/search.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { sessionState } from "../../session/sessionState.ts";
import { withContacts } from "../roster/useInviteeSearch.ts";
import { looksLikeEmail, participantName } from "./inviteeRules.ts";
import type { Planner } from "./usePlanner.ts";

interface InviteesCardProps {
  planner: Planner;
  organizer: string;
  organizerPhoto?: string;
}

const LABEL = "Имя, телефон или email";

export function InviteesCard({ planner, organizer, organizerPhoto }: InviteesCardProps) {
  const { setup, fields, reading, maxInvitees } = planner;
  return (
    <section className="card meetingCard">
      <h3>Участники</h3>
      <div className="attendee plannerOrganizer">
        <Avatar kind="dm" title={organizer} src={organizerPhoto} />
        <span>
          <strong>{organizer}</strong> · организатор
        </span>
        {reading.invites && (
          <span className="plannerCount" role="group" aria-label="Количество приглашённых">
            {fields.users.length + fields.emails.length} / {maxInvitees}
          </span>
        )}
      </div>
      {reading.invites ? (
        <Invitees planner={planner} />
      ) : (
        <p>
          {setup.chat
            ? "Участникам чата поступит вызов."
            : setup.edited
              ? "Участники чата и ссылка приглашения сохранятся."
              : "После создания поделитесь ссылкой с участниками."}
        </p>
      )}
    </section>
  );
}

function Invitees({ planner }: { planner: Planner }) {
  const app = useApp();
  const { inviteeText, inviteeField, inviteeError, typeInvitee, commitInviteeInput } = planner;
  const { email_enabled: takesEmail } = planner.reading.offers.capabilities;
  const isEmail = looksLikeEmail(inviteeText);
  const query = isEmail ? "" : inviteeText;
  const search = useUserSearch({
    token: useToken(),
    sessionKey: "invitees",
    scope: "planner",
    query,
    search: async (token, text) => {
      const { users = [] } = await apiSearchConferenceInvitees(token, text);
      return { results: withContacts(app, text, users) };
    },
  });
  const { listId, fieldProps, optionProps } = useOptionKeys({
    query,
    // Enter only ever adds somebody.
    found: search.results.filter((user) => !isInvited(planner, user)),
    idOf: ({ user_id }) => user_id,
    choose: (user) => mayToggle(planner, user) && planner.toggleInvitee(user),
  });

  /** Enter never sends the whole form from here. */
  function commitByKey(event: KeyboardEvent) {
    fieldProps.onKeyDown(event);
    if (event.defaultPrevented) return;
    const isCommit = event.key === "Enter" || (isEmail && (event.key === "," || event.key === ";"));
    if (!isCommit || event.nativeEvent.isComposing) return;
    event.preventDefault();
    commitInviteeInput();
  }

  /** The field would drop the line breaks of a pasted list, and join its addresses. */
  function pasteList(event: ClipboardEvent<HTMLInputElement>) {
    const text = event.clipboardData.getData("text");
    if (!text.includes("@")) return;
    event.preventDefault();
    const field = event.currentTarget;
    const { selectionStart, selectionEnd } = field;
    field.setRangeText(text.replace(/\s*[\r\n]+/g, " "), selectionStart ?? 0, selectionEnd ?? 0, "end");
    typeInvitee(field.value);
  }

  return (
    <>
      <div className="inviteeEntry">
        <input
          ref={inviteeField}
          className="input"
          aria-label={LABEL}
          placeholder={LABEL}
          aria-invalid={inviteeError ? true : undefined}
          autoComplete="off"
          autoCapitalize="none"
          spellCheck={false}
          value={inviteeText}
          onChange={(event) => typeInvitee(event.target.value)}
          {...fieldProps}
          onKeyDown={commitByKey}
          onPaste={pasteList}
        />
        {isEmail && (
          <Button disabled={!takesEmail} onClick={() => commitInviteeInput()}>
            Добавить email
          </Button>
        )}
      </div>
      {inviteeError && (
        <div ref={showBelowField}>
          <FieldError>{inviteeError}</FieldError>
        </div>
      )}
      <FoundInvitees planner={planner} query={query} search={search} listId={listId} optionProps={optionProps} />
      <ChosenInvitees planner={planner} />
      <p>
        По имени — ваши контакты и участники общих пространств, по полному номеру — пользователи Велмо.
        {takesEmail && " Email можно вставить списком и нажать Enter."}
      </p>
      {!takesEmail && (
        <Banner>
          {planner.missingEmailText} Можно пригласить пользователей Велмо или поделиться ссылкой после создания.
        </Banner>
      )}
    </>
  );
}

/** The field may be the last thing in sight, and what answers the typing would stay under the page's edge. */
function showBelowField(answer: HTMLElement | null) {
  if (document.activeElement?.matches(".inviteeEntry > input")) answer?.scrollIntoView({ block: "nearest" });
}

function isInvited({ fields }: Planner, user: FoundUser): boolean {
  return fields.users.some(({ user_id }) => user_id === user.user_id);
}

function mayToggle(planner: Planner, user: FoundUser): boolean {
  const { fields, maxInvitees } = planner;
  return isInvited(planner, user) || fields.users.length + fields.emails.length < maxInvitees;
}

interface FoundInviteesProps {
  planner: Planner;
  query: string;
  search: UserSearch;
  listId: string;
  /** Marks the one that Enter would take. */
  optionProps: (user: FoundUser) => object;
}

function FoundInvitees({ planner, query, search, listId, optionProps }: FoundInviteesProps) {
  const { results, loading, error, retry } = search;
  if ([...query.trim()].length < 2) return null;
  if (loading || error || results.length === 0) {
    return (
      <div key="note" ref={showBelowField} className="inviteeResults inviteeResults-note" role="status">
        {loading && <Spinner />}
        <span>
          {loading ? "Ищем…" : error ? "Не удалось выполнить поиск." : "Пользователь не найден."}
          {!loading &&
            !error &&
            planner.reading.offers.capabilities.email_enabled &&
            " Можно ввести email и отправить приглашение."}
        </span>
        {error && <TextButton onClick={retry}>Повторить</TextButton>}
      </div>
    );
  }
  return (
    <div key="found" id={listId} ref={showBelowField} className="inviteeResults scrolls">
      {results.map((user) => {
        const isChosen = isInvited(planner, user);
        return (
          <ListRow
            key={user.user_id}
            {...optionProps(user)}
            aria-pressed={isChosen}
            disabled={!mayToggle(planner, user)}
            start={<InviteeAvatar user={user} />}
            title={participantName(user)}
            end={
              isChosen ? (
                <>
                  <CheckGlyph size="tiny" />
                  Выбран
                </>
              ) : (
                "Добавить"
              )
            }
            onClick={() => planner.toggleInvitee(user)}
          />
        );
      })}
    </div>
  );
}

function ChosenInvitees({ planner: { fields, change, toggleInvitee } }: { planner: Planner }) {
  if (fields.users.length + fields.emails.length === 0) return null;
  return (
    <ul className="personChips" aria-label="Приглашённые участники">
      {fields.users.map((user) => {
        const name = participantName(user);
        return (
          <li key={user.user_id} className="personChip" data-tone={avatarTone(name, "dm")}>
            <InviteeAvatar user={user} />
            <span>{name}</span>
            <IconButton icon={CloseGlyph} size="small" label={`Удалить ${name}`} onClick={() => toggleInvitee(user)} />
          </li>
        );
      })}
      {fields.emails.map((email) => (
        <li key={email} className="personChip">
          <span className="personChipMark">
            <EnvelopeGlyph size="small" label="Приглашение по email" />
          </span>
          <span>{email}</span>
          <IconButton
            icon={CloseGlyph}
            size="small"
            label={`Удалить ${email}`}
            onClick={() => change({ emails: fields.emails.filter((other) => other !== email) })}
          />
        </li>
      ))}
    </ul>
  );
}

function InviteeAvatar({ user }: { user: FoundUser }) {
  return <Avatar kind="dm" title={participantName(user)} src={personPhotoSrc(user, useToken())} />;
}

function useToken(): string | undefined {
  return useSlice(sessionState, ({ session }) => session?.accessToken);
}
