import { hasConferenceChat } from "../../calls/state/conferences/conferenceRules.ts";
import { conferences } from "../../calls/state/conferenceState.ts";
import { formatMeetingTime, occurrenceStatusLabel, withMissedOccurrences } from "../schedule/occurrenceRules.ts";
import { recurrenceSummary } from "../schedule/recurrenceRules.ts";
import { useClock } from "../../core/dates/useClock.ts";
import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { AdminPage } from "../../look/administration/AdminPage.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { CalendarGlyph, ClockGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { Conference } from "../../records/conference.ts";
import type { ConferenceOccurrence, ConferenceOccurrenceStatus } from "../../records/conferencePlan.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { PlanningControls } from "../invitations/PlanningControls.tsx";
import { BackToCalls, MeetingPage } from "./MeetingPage.tsx";
import { openCallChat } from "./openHistoryItem.ts";
import { clockTimeOf, plannedZoneText } from "./sessionTexts.ts";

const PAGE_LABEL = "Информация о встрече";
/** There was a call, or it goes on. */
const HELD: readonly ConferenceOccurrenceStatus[] = ["ringing", "ongoing", "completed"];
const REASONS: Readonly<Record<string, string>> = {
  start_timeout: "Встреча не началась в течение часа после запланированного времени.",
  room_busy: "В чате уже шёл другой звонок.",
  scheduler_late: "Автоматический запуск был недоступен в назначенное время.",
  permission_revoked: "У организатора больше нет прав на запуск.",
};

export function ConferenceOccurrencePage({ panel }: { panel: DetailsPanel<"conference-occurrence"> }) {
  const { closeDetailsPanel } = useApp().do.navigation;
  const { list, occurrenceHistory } = useSlice(conferences, (state) => state);
  const now = useClock(15_000);
  const plans = list.flatMap(({ planning }) => [planning?.current_occurrence, planning?.next_occurrence]);
  const occurrence = [...withMissedOccurrences(list, occurrenceHistory, now), ...plans].find(
    (each) => each?.id === panel.occurrenceId,
  );
  if (!occurrence) {
    return (
      <AdminPage label={PAGE_LABEL} onEscape={closeDetailsPanel}>
        <BackToCalls />
        <EmptyState icon={CalendarGlyph} title="Этой встречи больше нет в плане" text="Её перенесли или отменили." />
      </AdminPage>
    );
  }
  return (
    <ConferenceOccurrenceDetails
      occurrence={occurrence}
      conference={list.find(({ id }) => id === occurrence.conference_id)}
    />
  );
}

interface OccurrenceProps {
  occurrence: ConferenceOccurrence;
  conference: Conference | undefined;
}

function ConferenceOccurrenceDetails({ occurrence, conference }: OccurrenceProps) {
  const app = useApp();
  const { status, conference_id, series_id, planned_start_at, planned_end_at, time_zone, description } = occurrence;
  const chatId = conference?.chat_conversation_id;
  const canOpenChat = conference !== undefined && hasConferenceChat(conference);
  const isAhead = status === "scheduled";
  const isDue = useClock(1000) >= Date.parse(planned_start_at);
  const reason = REASONS[occurrence.reason ?? ""] ?? (status === "not_started" ? NOT_STARTED_TEXT : "");
  const end = clockTimeOf(planned_end_at);
  return (
    <MeetingPage
      label={PAGE_LABEL}
      title={occurrence.title || "Конференция"}
      status={occurrenceStatusLabel(status)}
      statusVariant={isAhead ? "accent" : status === "completed" ? undefined : "warning"}
      place={chatId && chatPlace(occurrence, conference)}
      onOpenChat={canOpenChat ? () => openCallChat(app, chatId) : undefined}
      chatHint={canOpenChat ? undefined : "Чат конференции сейчас недоступен"}
    >
      <section className="card meetingCard">
        <h3>
          {formatMeetingTime(planned_start_at)}
          {end && ` — ${end}`}
        </h3>
        {time_zone && <p>{plannedZoneText(planned_start_at, time_zone)}</p>}
        {reason && (
          <Banner variant="warning" icon={ClockGlyph}>
            {reason}
          </Banner>
        )}
        {description && <div className="meetingDescription">{description}</div>}
        {isAhead ? (
          <PlanFacts occurrence={occurrence} conference={conference} />
        ) : (
          !HELD.includes(status) && <p>Длительность и посещения не зафиксированы: звонок не начинался.</p>
        )}
      </section>
      {series_id && (!isAhead || isDue) && (
        <div>
          <Button onClick={() => void app.do.conferences.openConferenceById(conference_id)}>Открыть конференцию</Button>
        </div>
      )}
      {conference && (
        <PlanningControls conference={conference} manages={Boolean(conference.planning?.can_manage_series)} />
      )}
    </MeetingPage>
  );
}

const NOT_STARTED_TEXT = "Организатор не начал встречу до её планового окончания.";

function PlanFacts({ occurrence, conference }: OccurrenceProps) {
  const { recurrence, auto_start } = occurrence;
  const organiser = conference?.creator?.display_name;
  return (
    <dl className="facts">
      <div>
        <dt>Повтор</dt>
        <dd>{recurrenceSummary(recurrence, occurrence)}</dd>
      </div>
      {organiser && (
        <div>
          <dt>Организатор</dt>
          <dd>{organiser}</dd>
        </div>
      )}
      <div>
        <dt>Автоматический старт</dt>
        <dd>
          {auto_start ? "Включён" : "Выключен"}
          <small>{auto_start ? "В назначенное время позвоним участникам Велмо" : "Встречу начнёт организатор"}</small>
        </dd>
      </div>
    </dl>
  );
}

function chatPlace(occurrence: ConferenceOccurrence, conference: Conference | undefined): string {
  const chat = conference?.chat_conversation;
  return chat ? `В чате «${chat.title || occurrence.title}»` : "Чат конференции";
}
