import { useCallback } from "react";
import { formatMeetingTime } from "../schedule/occurrenceRules.ts";
import { recurrenceSummary, repeats } from "../schedule/recurrenceRules.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { apiGetConferenceSession } from "../../core/endpoints/conferenceSessions.ts";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { AdminPage } from "../../look/administration/AdminPage.tsx";
import { SectionStatus } from "../../look/administration/SectionStatus.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { CheckGlyph, EnvelopeGlyph, RepeatGlyph, RoomGlyph } from "../../look/icons/glyphs.ts";
import type { ConferenceSessionReport } from "../../records/conferenceSession.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { sessionState } from "../../session/sessionState.ts";
import { useServerData } from "../../session/useServerData.ts";
import { BackToCalls, MeetingPage } from "./MeetingPage.tsx";
import { openCallChat } from "./openHistoryItem.ts";
import {
  attendanceStateLabel,
  clockTimeOf,
  conferenceStarterName,
  formatDurationMinutes,
  formatLongDateTime,
  localTimeZoneName,
  sessionStart,
} from "./sessionTexts.ts";

const PAGE_LABEL = "Информация о завершённом звонке";

export function ConferenceSessionPage({ panel }: { panel: DetailsPanel<"conference-session"> }) {
  const { closeDetailsPanel } = useApp().do.navigation;
  const { sessionId } = panel;
  const read = useCallback(
    async (token: string) => (await apiGetConferenceSession(token, sessionId)).session,
    [sessionId],
  );
  const { data: report, error, retry } = useServerData(read, "Не удалось открыть историю конференции");
  if (report) return <ConferenceSessionDetails report={report} />;
  return (
    <AdminPage label={PAGE_LABEL} onEscape={closeDetailsPanel}>
      <BackToCalls />
      <SectionStatus waitingText="Загружаем сведения о встрече…" error={error} onRetry={retry} />
    </AdminPage>
  );
}

function ConferenceSessionDetails({ report }: { report: ConferenceSessionReport }) {
  const app = useApp();
  const { session } = report;
  const title = session.title || session.conversation_title || "Конференция";
  const wasMissed = Boolean(session.occurrence_id) && !session.first_joined_at;
  const rooms = report.room_participants?.filter(({ joined_at }) => joined_at) ?? [];
  return (
    <MeetingPage
      label={PAGE_LABEL}
      title={title}
      status={wasMissed ? "Не состоялась" : "Завершена"}
      statusVariant={wasMissed ? "warning" : undefined}
      place={`В чате «${session.conversation_title || title}»`}
      onOpenChat={() => openCallChat(app, session.chat_conversation_id)}
    >
      <SessionFacts report={report} />
      {rooms.length > 0 && (
        <section className="card meetingCard meetingCard-line" aria-label="Переговорные в звонке">
          <h3>Переговорные</h3>
          <ul>
            {rooms.map(({ room_id, name, joined_at }) => (
              <li key={room_id} className="attendee">
                <span className="listRowIcon">
                  <RoomGlyph />
                </span>
                <span>
                  <strong>{name}</strong> · подключилась {clockTimeOf(joined_at)}
                </span>
              </li>
            ))}
          </ul>
          <p>Количество людей в переговорных не определяется.</p>
        </section>
      )}
      <Attendance report={report} />
      <InvitedAddresses addresses={report.email_invitations ?? []} />
    </MeetingPage>
  );
}

function SessionFacts({ report }: { report: ConferenceSessionReport }) {
  const { session, participants = [] } = report;
  const start = sessionStart(session);
  const end = clockTimeOf(session.ended_at);
  return (
    <section className="card meetingCard meetingSummary">
      <header>
        <h3>{start ? [formatLongDateTime(start), end].filter(Boolean).join(" — ") : "Никто не подключился"}</h3>
        <p>{localTimeZoneName()}</p>
      </header>
      <dl className="facts">
        <div>
          <dt>Длительность</dt>
          <dd>{start ? formatDurationMinutes(start, session.ended_at) : "—"}</dd>
        </div>
        <div>
          <dt>Участвовали</dt>
          <dd>
            {session.participant_count ?? 0} из {session.invited_count ?? participants.length}
          </dd>
        </div>
        <div>
          <dt>Организатор</dt>
          <dd>{conferenceStarterName(report)}</dd>
        </div>
      </dl>
      <SeriesStrip report={report} />
    </section>
  );
}

function SeriesStrip({ report: { session } }: { report: ConferenceSessionReport }) {
  const app = useApp();
  const { planning, conference_id } = session;
  if (!repeats(planning?.recurrence)) return null;
  const next = planning?.next_occurrence;
  return (
    <div className="seriesStrip">
      <RepeatGlyph />
      <span className="listRowText">
        <strong>{recurrenceSummary(planning?.recurrence, next)}</strong>
        <small>{next ? `Следующая: ${formatMeetingTime(next.planned_start_at)}` : "Будущих встреч нет"}</small>
      </span>
      {planning?.can_manage_series && (
        <>
          <Button size="small" onClick={() => void app.do.conferenceManagement.openConferenceSettings(conference_id)}>
            Настройки серии
          </Button>
          <small>Изменения коснутся будущих встреч</small>
        </>
      )}
    </div>
  );
}

function Attendance({ report: { session, participants = [] } }: { report: ConferenceSessionReport }) {
  const token = useSlice(sessionState, (state) => state.session?.accessToken ?? "");
  return (
    <section className="card meetingCard">
      <h3>Участники</h3>
      {participants.length === 0 ? (
        <p>Нет данных об участниках.</p>
      ) : (
        <table className="attendance">
          <thead>
            <tr>
              <th>Участник</th>
              <th>Участие</th>
              <th>Первый вход</th>
              <th>Последний выход</th>
            </tr>
          </thead>
          <tbody>
            {participants.map(({ user_id, display_name, avatar_url, state, first_joined_at, last_left_at }) => (
              <tr key={user_id} className={first_joined_at ? undefined : "attendance-absent"}>
                <th scope="row">
                  <span className="attendee" data-tone={avatarTone(display_name, "dm")}>
                    <Avatar kind="dm" title={display_name || "Участник"} src={mediaUrl(avatar_url, token)} />
                    <span className="listRowText">
                      <strong>{display_name || "Участник"}</strong>
                      {user_id === session.started_by && <small>Организатор</small>}
                    </span>
                  </span>
                </th>
                <td>
                  {first_joined_at ? (
                    <span className="attended">
                      <CheckGlyph size="small" />
                      Участвовал
                    </span>
                  ) : (
                    attendanceStateLabel(state)
                  )}
                </td>
                <td>{clockTimeOf(first_joined_at) || "—"}</td>
                <td>{clockTimeOf(last_left_at) || "—"}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </section>
  );
}

function InvitedAddresses({ addresses }: { addresses: readonly string[] }) {
  if (addresses.length === 0) return null;
  return (
    <section className="card meetingCard">
      <h3>Приглашения по email</h3>
      <p>Адреса видны организаторам. Участие гостей учитывается по их аккаунтам, а не по email.</p>
      <ul>
        {addresses.map((address) => (
          <li key={address} className="attendee">
            <span className="listRowIcon">
              <EnvelopeGlyph size="small" />
            </span>
            {address}
          </li>
        ))}
      </ul>
    </section>
  );
}
